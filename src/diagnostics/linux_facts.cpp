#include <QtGlobal>

#ifdef Q_OS_LINUX
#include <mntent.h>

#include <QDir>
#include <QRegularExpression>
#include <QThread>
#include <filesystem>
#include <future>
#include <memory>
#include <thread>

#include "diagnostics/pc_facts.h"
#include "util/date_time.h"
#include "util/json.h"
#include "util/worker.h"

namespace {

using Object = boost::json::object;

QString textOf(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.read(1 << 20)).trimmed() : QString();
}
boost::json::string json(const QString& text) { return boost::json::string(text.toStdString()); }

/// "MemTotal:  16299 kB" and its like, one a line.
std::optional<qint64> numberIn(const QString& text, const char* key) {
    const QRegularExpression line(QStringLiteral("^%1\\s*[:=]\\s*\"?(\\d+)").arg(key), QRegularExpression::MultilineOption);
    const auto match = line.match(text);
    return match.hasMatch() ? std::optional(match.captured(1).toLongLong()) : std::nullopt;
}

Object systemFacts() {
    const QString release = textOf("/etc/os-release"), memory = textOf("/proc/meminfo");
    static const QRegularExpression pretty("^PRETTY_NAME=\"?([^\"\\n]*)", QRegularExpression::MultilineOption);
    static const QRegularExpression version("^VERSION_ID=\"?([^\"\\n]*)", QRegularExpression::MultilineOption);
    const double upSeconds = textOf("/proc/uptime").section(' ', 0, 0).toDouble();
    const DateTime boot = DateTime::now() - std::chrono::microseconds(qint64(upSeconds * 1e6));
    return {{"caption", json(pretty.match(release).captured(1))},
            {"version", json(version.match(release).captured(1))},
            {"build", json(QSysInfo::kernelVersion())},
            {"lastBoot", json(boot.toIso())},
            {"totalMemKB", numberIn(memory, "MemTotal").value_or(0)},
            {"freeMemKB", numberIn(memory, "MemAvailable").value_or(0)}};
}

Object processorFacts() {
    const QString info = textOf("/proc/cpuinfo");
    static const QRegularExpression model("^model name\\s*:\\s*(.*)$", QRegularExpression::MultilineOption);
    const int threads = QThread::idealThreadCount();
    const double load = textOf("/proc/loadavg").section(' ', 0, 0).toDouble();
    return {{"name", json(model.match(info).captured(1))},
            {"cores", numberIn(info, "cpu cores").value_or(threads)},
            {"threads", threads},
            {"load", std::min(100.0, 100 * load / threads)}};
}

/// What the kernel tells of each drive; whether it is healthy only its own self-test knows.
boost::json::array drives() {
    boost::json::array found;
    const QDir blocks("/sys/block");
    for (const QString& name : blocks.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString path = blocks.filePath(name) + '/';
        const qint64 sectors = textOf(path + "size").toLongLong();
        if (!QFile::exists(path + "device") || sectors == 0 || textOf(path + "removable") == "1") continue;
        const QString model = textOf(path + "device/model");
        found.push_back(Object{{"name", json(model.isEmpty() ? name : model)},
                               {"media", textOf(path + "queue/rotational") == "1" ? "HDD" : "SSD"},
                               {"health", "unknown"},
                               {"status", json(textOf(path + "device/state"))},
                               {"size", sectors * 512}});
    }
    return found;
}

/// None when the drive is dead: whoever asks it waits for ever.
std::optional<std::filesystem::space_info> spaceOf(const std::string& folder) {
    std::promise<std::filesystem::space_info> answer;
    std::future<std::filesystem::space_info> told = answer.get_future();
    std::thread([folder, answer = std::move(answer)]() mutable {
        std::error_code error;
        answer.set_value(std::filesystem::space(folder, error));
    }).detach();
    if (told.wait_for(std::chrono::seconds(5)) != std::future_status::ready) return {};
    return told.get();
}

/// The PC's own drives; what lies on a server is never asked.
boost::json::array volumes() {
    boost::json::array found;
    QList<QByteArray> seen;  // one disk may be mounted in several places
    const std::unique_ptr<FILE, int (*)(FILE*)> mounts(setmntent("/proc/self/mounts", "r"), endmntent);
    while (const mntent* mount = mounts ? getmntent(mounts.get()) : nullptr) {
        const QByteArray device = mount->mnt_fsname, folder = mount->mnt_dir;
        if (!device.startsWith("/dev/") || device.startsWith("/dev/loop") || seen.contains(device)) continue;
        if (hasmntopt(mount, "ro")) continue;  // a disc is always full
        seen << device;
        const auto space = spaceOf(folder.toStdString());
        if (space && qint64(space->capacity) <= 0) continue;  // no drive, or none that this user may see
        Object volume{{"letter", folder.toStdString()}};
        if (space) volume.insert({{"size", qint64(space->capacity)}, {"free", qint64(space->available)}});
        found.push_back(volume);
    }
    return found;
}

std::optional<Object> batteryFacts() {
    const QDir supplies("/sys/class/power_supply");
    for (const QString& name : supplies.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString path = supplies.filePath(name) + '/';
        if (textOf(path + "type") != "Battery" || textOf(path + "scope") == "Device") continue;  // a mouse has one too
        Object battery{{"status", json(textOf(path + "status"))}};
        const auto add = [&](const char* key, std::initializer_list<const char*> files) {
            for (const char* file : files)
                if (const qint64 value = textOf(path + file).toLongLong(); value > 0) {
                    battery[key] = value;
                    return;
                }
        };
        add("percent", {"capacity"});
        add("design", {"energy_full_design", "charge_full_design"});
        add("full", {"energy_full", "charge_full"});
        add("cycles", {"cycle_count"});
        return battery;
    }
    return {};
}

Object read() {
    const QString board = "/sys/class/dmi/id/";
    const Object os = systemFacts();
    Object facts{{"system_kind", "linux"},
                 {"os", os},
                 {"system", Object{{"manufacturer", json(textOf(board + "sys_vendor"))},
                                   {"model", json(textOf(board + "product_name"))},
                                   {"ramBytes", os.at("totalMemKB").as_int64() * 1024}}},
                 {"cpu", processorFacts()},
                 {"disks", drives()},
                 {"volumes", volumes()}};
    if (const QString serial = textOf(board + "product_serial"); !serial.isEmpty()) facts["serial"] = json(serial);
    if (const auto battery = batteryFacts()) facts["battery"] = *battery;
    // The package manager touches this file whenever it has installed something.
    if (const QFileInfo updates("/var/lib/dpkg/status"); updates.exists())
        facts["lastHotfix"] = json(DateTime::fromMicros(updates.lastModified().toMSecsSinceEpoch() * 1000).toIso());
    facts["pendingReboot"] = QFile::exists("/run/reboot-required");
    return facts;
}

}  // namespace

QCoro::Task<boost::json::object> readPcFacts() {
    co_return co_await onWorker([] { return read(); });
}
#endif
