#include <hidapi/hidapi.h>

#include "bench/meter_source.h"
#include "l10n/l10n.h"

namespace {

/// The two chips that such cables are built with. They carry the same bytes in different reports.
struct Cable {
    unsigned short vendor, product;
    bool needsSetUp;      // the older one is told the speed first
    bool startsWithZero;  // of each report that is written
};
constexpr Cable cables[] = {{0x10C4, 0xEA80, true, false}, {0x1A86, 0xE429, false, true}};

class UsbTransport : public MeterTransport {
public:
    UsbTransport() {
        m_reading.callOnTimeout([this] { read(); });
    }
    ~UsbTransport() override { close(); }

    void open() override {
        close();
        for (const Cable& cable : cables) {
            m_device = hid_open(cable.vendor, cable.product, nullptr);
            if (!m_device) continue;
            m_cable = &cable;
            if (cable.needsSetUp && !setUp()) {
                close();
                emit lost(::tr("The meter's cable could not be set up. Plug it in again."));
                return;
            }
            m_reading.start(std::chrono::milliseconds(20));
            emit opened();
            return;
        }
        emit lost(isPluggedIn() ? ::tr("The meter's cable cannot be opened. Another program may use it, or this user may not.")
                                : ::tr("Plug in the meter's USB cable."));
    }

    void close() override {
        m_reading.stop();
        if (m_device) hid_close(m_device);
        m_device = nullptr;
    }

    void write(const QByteArray& bytes) override {
        if (!m_device) return;
        QByteArray report;
        if (m_cable->startsWithZero) report += '\0';
        report += char(bytes.size());
        report += bytes;
        if (m_cable->startsWithZero) report = report.leftJustified(65, '\0');
        if (hid_write(m_device, reinterpret_cast<const uchar*>(report.constData()), size_t(report.size())) < 0) fail();
    }

private:
    /// 9600 baud, eight bits, no parity; what lies in the cable's memory is thrown away.
    bool setUp() {
        for (const QByteArray& report :
             {QByteArray::fromHex("4101"), QByteArray::fromHex("500000258000000300"), QByteArray::fromHex("4302")})
            if (hid_send_feature_report(m_device, reinterpret_cast<const uchar*>(report.constData()), size_t(report.size())) < 0)
                return false;
        return true;
    }
    static bool isPluggedIn() {
        bool found = false;
        for (const Cable& cable : cables) {
            hid_device_info* devices = hid_enumerate(cable.vendor, cable.product);
            found = found || devices;
            hid_free_enumeration(devices);
        }
        return found;
    }
    /// Each report begins with the number of bytes that count; some systems put a zero in front.
    void read() {
        uchar report[65];
        QByteArray bytes;
        for (int reports = 0; m_device && reports < 64; ++reports) {
            const int size = hid_read_timeout(m_device, report, sizeof report, 0);
            if (size < 0) return fail();
            if (size == 0) break;
            const int start = report[0] == 0 && size > 1 ? 1 : 0;
            bytes.append(reinterpret_cast<const char*>(report) + start + 1, std::min<int>(report[start], size - start - 1));
        }
        if (!bytes.isEmpty()) emit received(bytes);
    }
    void fail() {
        close();
        emit lost({});
    }

    hid_device* m_device = nullptr;
    const Cable* m_cable = nullptr;
    QTimer m_reading;
};

}  // namespace

std::unique_ptr<MeterTransport> usbMeterTransport() { return std::make_unique<UsbTransport>(); }
