#include <hidapi/hidapi.h>

#include <QMutex>
#include <QPointer>
#include <algorithm>
#include <set>

#include "bench/meter_source.h"
#include "l10n/l10n.h"
#include "util/worker.h"

namespace {

/// The two chips that such cables are built with. They carry the same bytes in different reports.
struct Cable {
    unsigned short vendor, product;
    bool needsSetUp;      // the older one is told the speed first
    bool startsWithZero;  // of each report that is written
};
constexpr Cable cables[] = {{0x10C4, 0xEA80, true, false}, {0x1A86, 0xE429, false, true}};

/// What a look for the cable came to. Whoever drops the device closes it.
struct FoundCable {
    std::shared_ptr<hid_device> device;
    const Cable* cable = nullptr;
    std::string place;             // where it is plugged in
    std::set<std::string> places;  // where any is
    QString problem;               // translated
};

/// 9600 baud, eight bits, no parity; what lies in the cable's memory is thrown away.
bool setUp(hid_device* device) {
    for (const QByteArray& report :
         {QByteArray::fromHex("4101"), QByteArray::fromHex("500000258000000300"), QByteArray::fromHex("4302")})
        if (hid_send_feature_report(device, reinterpret_cast<const uchar*>(report.constData()), size_t(report.size())) < 0)
            return false;
    return true;
}

/// Goes through all that is plugged in, which takes a moment. The library does that for one at a time. Other instruments
/// have such a cable, too: the one that was tried `last` comes last, and those known as `others` are left alone.
FoundCable findCable(const std::string& last, const std::set<std::string>& others) {
    static QMutex one;
    const QMutexLocker lock(&one);
    std::vector<std::pair<std::string, const Cable*>> pluggedIn;
    std::set<std::string> places;
    for (const Cable& cable : cables) {
        hid_device_info* const devices = hid_enumerate(cable.vendor, cable.product);
        for (const hid_device_info* device = devices; device; device = device->next) {
            pluggedIn.emplace_back(device->path, &cable);
            places.insert(device->path);
        }
        hid_free_enumeration(devices);
    }
    const auto tried = std::ranges::find(pluggedIn, last, &std::pair<std::string, const Cable*>::first);
    if (tried != pluggedIn.end()) std::ranges::rotate(pluggedIn, tried + 1);

    QString problem = ::tr("Plug in the meter's USB cable.");
    for (const auto& [place, cable] : pluggedIn) {
        if (others.contains(place)) continue;
        const std::shared_ptr<hid_device> device(hid_open_path(place.c_str()), hid_close);
        if (!device)
            problem = ::tr("The meter's cable cannot be opened. Another program may use it, or this user may not.");
        else if (cable->needsSetUp && !setUp(device.get()))
            problem = ::tr("The meter's cable could not be set up. Plug it in again.");
        else
            return {device, cable, place, places, {}};
    }
    return {.places = places, .problem = problem};
}

class UsbTransport : public MeterTransport {
public:
    UsbTransport() {
        m_reading.callOnTimeout([this] { read(); });
    }

    void open() override {
        close();
        find();
    }

    void close() override {
        ++m_search;
        m_reading.stop();
        m_device.reset();
    }

    void write(const QByteArray& bytes) override {
        if (!m_device) return;
        QByteArray report;
        if (m_cable->startsWithZero) report += '\0';
        report += char(bytes.size());
        report += bytes;
        if (m_cable->startsWithZero) report = report.leftJustified(65, '\0');
        if (hid_write(m_device.get(), reinterpret_cast<const uchar*>(report.constData()), size_t(report.size())) < 0) fail();
    }

private:
    QCoro::Task<> find() {
        const QPointer<UsbTransport> here(this);
        const int search = m_search;
        const auto others = m_isKept ? m_others : std::set<std::string>();
        const FoundCable found = co_await onWorker([last = m_place, others] { return findCable(last, others); });
        if (!here || search != m_search) co_return;
        // The meter's own cable may come back in another place, but not where one was plugged in all the time.
        if (!m_isKept) m_others = found.places;
        std::erase_if(m_others, [&](const std::string& place) { return place == found.place || !found.places.contains(place); });
        if (!found.device) co_return emit lost(found.problem);
        m_device = found.device;
        m_cable = found.cable;
        m_place = found.place;
        m_reading.start(std::chrono::milliseconds(20));
        emit opened();
    }
    /// Each report begins with the number of bytes that count; some systems put a zero in front.
    void read() {
        uchar report[65];
        QByteArray bytes;
        for (int reports = 0; m_device && reports < 64; ++reports) {
            const int size = hid_read_timeout(m_device.get(), report, sizeof report, 0);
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

    std::shared_ptr<hid_device> m_device;
    const Cable* m_cable = nullptr;
    std::string m_place;
    std::set<std::string> m_others;
    int m_search = 0;  // an answer to an earlier one comes too late
    QTimer m_reading;
};

}  // namespace

std::unique_ptr<MeterTransport> usbMeterTransport() { return std::make_unique<UsbTransport>(); }
