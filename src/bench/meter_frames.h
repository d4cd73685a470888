#pragma once
#include <QByteArray>

#include "bench/meter_reading.h"

// What multimeters send, byte by byte. Each function reads one whole frame; none for a frame that is damaged, or that
// came while the dial was being turned. A value that the meter only keeps (HOLD, MIN, MAX, peak) counts as held.

std::optional<MeterReading> readUsbFrame(const QByteArray& frame);   ///< 19 bytes, begins AB CD
std::optional<MeterReading> readTextFrame(const QByteArray& frame);  ///< 14 bytes, ends CR LF
std::optional<MeterReading> readWordFrame(const QByteArray& frame);  ///< 6 bytes: three words

/// Tells how the bytes from a meter become readings.
class MeterProtocol {
public:
    virtual ~MeterProtocol() = default;
    /// Takes what arrived, in whatever pieces, and gives the readings that are whole.
    virtual QList<MeterReading> take(const QByteArray& bytes) = 0;
    /// What asks for the next reading; empty for a meter that sends by itself.
    virtual QByteArray request() const { return {}; }
    /// Why nothing can be read although bytes come; empty: all is well.
    virtual QString trouble() const { return {}; }
    virtual void reset() {}
};

/// The meters that are asked over a cable: one request, one reading.
class UsbMeterProtocol : public MeterProtocol {
public:
    QList<MeterReading> take(const QByteArray& bytes) override;
    QByteArray request() const override;
    void reset() override { m_buffer.clear(); }

private:
    QByteArray m_buffer;
};

/// The meters that send over Bluetooth; older and newer ones under one name.
class BluetoothMeterProtocol : public MeterProtocol {
public:
    QList<MeterReading> take(const QByteArray& bytes) override;
    QString trouble() const override;

private:
    bool m_isForeign = false;
};
