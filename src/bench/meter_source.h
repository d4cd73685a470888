#pragma once
#include <QTimer>
#include <memory>

#include "bench/meter_frames.h"

/// Something in reach that may be a meter.
struct FoundMeter {
    QString id, name;
};

/// The way to a device: a cable, or Bluetooth. It works in the background and tells what happens.
class MeterTransport : public QObject {
    Q_OBJECT
public:
    /// Ends with opened() or lost(). Of several cables it takes another one each time, until one is kept.
    virtual void open() = 0;
    virtual void close() = 0;
    virtual void write(const QByteArray& bytes) = 0;
    /// The device is the wanted meter. When it is lost it is waited for: what another one shows was measured elsewhere.
    void keep() { m_isKept = true; }
    const QList<FoundMeter>& found() const { return m_found; }  ///< all that were seen, where one has to choose

signals:
    void opened();
    void received(const QByteArray& bytes);
    void lost(const QString& why);  ///< translated; empty when it just went out of reach
    void foundAnother();

protected:
    QList<FoundMeter> m_found;
    bool m_isKept = false;
};

/// Where readings come from.
class MeterSource : public QObject {
    Q_OBJECT
public:
    MeterLink link() const { return m_link; }
    const QString& problem() const { return m_problem; }  ///< why there is no connection, translated
    virtual QList<FoundMeter> found() const { return {}; }  ///< that can be chosen, besides those known as meters
    virtual void start() = 0;
    virtual void stop() = 0;

signals:
    void reading(const MeterReading& reading);
    void heard(const QByteArray& bytes);  ///< as the meter sent them, before they are understood
    void changed();                       ///< the link, the problem or what was found

protected:
    void setLink(MeterLink link, const QString& problem = {});

private:
    MeterLink m_link = MeterLink::off;
    QString m_problem;
};

/// A meter that is connected. It is looked for again and again until it is there, also after it was lost.
class ConnectedMeter : public MeterSource {
public:
    ConnectedMeter(std::unique_ptr<MeterTransport> transport, std::unique_ptr<MeterProtocol> protocol);
    ~ConnectedMeter() override;
    QList<FoundMeter> found() const override { return m_transport->found(); }
    void start() override;
    void stop() override;

private:
    void ask();

    const std::unique_ptr<MeterTransport> m_transport;
    const std::unique_ptr<MeterProtocol> m_protocol;
    QTimer m_asking, m_trying;
    int m_unanswered = 0;
    bool m_wanted = false;
};

/// The technician reads the meter and types what it shows.
class ManualMeter : public MeterSource {
public:
    void start() override { setLink(MeterLink::connected); }
    void stop() override { setLink(MeterLink::off); }

    /// As people write values: "4.7k", "4k7", "120mV", "OL". None for what can't be read, or isn't in the mode's units. A diode's
    /// "0.6" is in volts, also when millivolts are chosen.
    static std::optional<MeterReading> read(const QString& text, MeterMode mode, QString unit);
    static QStringList unitsOf(MeterMode mode);  ///< the usual one first
};

std::unique_ptr<MeterTransport> usbMeterTransport();
/// Tries the one with this id first, else the first meter it finds; `remember` is told its id.
std::unique_ptr<MeterTransport> bluetoothMeterTransport(QString meterId, std::function<void(QString)> remember);
