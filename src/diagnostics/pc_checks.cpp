#include "diagnostics/pc_checks.h"

#include <cmath>

#include "l10n/l10n.h"
#include "models/format.h"
#include "util/numbers.h"

namespace {

using Object = boost::json::object;
using Value = boost::json::value;

// Facts of an unexpected kind count as missing; numbers may come as texts.

const Object* objectIn(const Object& facts, const char* key) {
    const Value* value = facts.if_contains(key);
    return value ? value->if_object() : nullptr;
}

QString textOf(const Value* value) {
    if (!value || value->is_null()) return {};
    if (const auto* text = value->if_string()) return QString::fromUtf8(text->data(), qsizetype(text->size())).trimmed();
    return QString::fromStdString(boost::json::serialize(*value));
}
QString textIn(const Object& facts, const char* key) { return textOf(facts.if_contains(key)); }

std::optional<double> numberIn(const Object& facts, const char* key) {
    const double number = toReal(textIn(facts, key), NAN);
    return std::isnan(number) ? std::nullopt : std::optional(number);
}

bool isTrue(const Object& facts, const char* key) {
    const Value* value = facts.if_contains(key);
    return value && value->is_bool() && value->get_bool();
}

/// A single object stands for a list of one.
std::vector<Object> objectsIn(const Object& facts, const char* key) {
    std::vector<Object> found;
    const Value* value = facts.if_contains(key);
    if (!value) return found;
    if (const Object* one = value->if_object()) found.push_back(*one);
    if (const auto* list = value->if_array())
        for (const Value& entry : *list)
            if (const Object* one = entry.if_object()) found.push_back(*one);
    return found;
}

QStringList textsIn(const Object& facts, const char* key) {
    QStringList found;
    const Value* value = facts.if_contains(key);
    if (!value) return found;
    if (const auto* list = value->if_array())
        for (const Value& entry : *list) found << textOf(&entry);
    else
        found << textOf(value);
    found.removeAll(QString());
    return found;
}

std::optional<int> daysSince(const QString& date, DateTime now) {
    const auto at = DateTime::parse(date);
    return at ? std::optional(int((now - *at).count() / 86'400'000'000LL)) : std::nullopt;
}

QString whole(double number) { return QString::number(std::llround(number)); }
QString sizeText(std::optional<double> bytes) { return bytes ? fmtBytes(toInt64(*bytes)) : "unknown"; }

QString systemName(const Object& os) {
    QString name = textIn(os, "caption");
    const auto maker = name.indexOf("Microsoft ");
    if (maker >= 0) name.remove(maker, 10);
    return name.isEmpty() ? "Windows" : name.trimmed();
}
QString orUnknown(const QString& text) { return text.isEmpty() ? "?" : text; }

// ---- one check each ----------------------------------------------------------------------------------

class Checks {
public:
    Checks(const Object& facts, DateTime now) : m_facts(facts), m_now(now) {}

    QList<CheckResult> all() {
        system();
        memory();
        processor();
        drives();
        battery();
        protection();
        updates();
        return m_checks;
    }

private:
    void add(const QString& key, const char* category, const QString& label, CheckStatus status, const QString& detail, int weight = 2) {
        m_checks << automatedCheck(key, category, label, status, detail, weight);
    }
    static CheckStatus warnIf(bool bad) { return bad ? CheckStatus::warn : CheckStatus::pass; }

    void system() {
        const Object* os = objectIn(m_facts, "os");
        if (!os) return;
        add("os", TL_TEXT("System"), TL_TEXT("Operating system"), CheckStatus::info,
            systemName(*os) + " · version " + textIn(*os, "version") + " · build " + orUnknown(textIn(*os, "build")));
        if (const auto days = daysSince(textIn(*os, "lastBoot"), m_now))
            add("uptime", TL_TEXT("System"), TL_TEXT("Uptime"), warnIf(*days > 14),
                *days > 14 ? QStringLiteral("Up %1 days · restart recommended").arg(*days) : QStringLiteral("Up %1 day(s)").arg(*days), 1);
    }

    void memory() {
        const Object* os = objectIn(m_facts, "os");
        const auto total = os ? numberIn(*os, "totalMemKB") : std::nullopt, free = os ? numberIn(*os, "freeMemKB") : std::nullopt;
        if (!total || !free || *total <= 0) return;
        const double gb = *total / 1024 / 1024, share = 100 * *free / *total;
        const bool small = gb < 7.5;
        add("memory", TL_TEXT("Memory"), TL_TEXT("RAM"), warnIf(share < 10 || small),
            QStringLiteral("%1 GB usable · %2% free").arg(fixedText(gb, 1), fixedText(share, 0)) + (small ? " · 8 GB or more recommended" : ""));
    }

    void processor() {
        const Object* cpu = objectIn(m_facts, "cpu");
        if (!cpu) return;
        const auto load = numberIn(*cpu, "load");
        const QString name = textIn(*cpu, "name");
        add("cpu", TL_TEXT("System"), TL_TEXT("Processor"), warnIf(load && *load > 90),
            (name.isEmpty() ? "CPU" : name) + " · " + orUnknown(textIn(*cpu, "cores")) + " cores / " + orUnknown(textIn(*cpu, "threads")) +
                " threads" + (load ? " · load " + whole(*load) + '%' : QString()),
            1);
    }

    void drives() {
        int place = 0;
        for (const Object& disk : objectsIn(m_facts, "disks")) {
            const QString health = textIn(disk, "health").toLower(), name = textIn(disk, "name");
            const CheckStatus status = health == "healthy"     ? CheckStatus::pass
                                       : health == "warning"   ? CheckStatus::warn
                                       : health == "unhealthy" ? CheckStatus::fail
                                                               : CheckStatus::info;
            QStringList told{textIn(disk, "health"), textIn(disk, "status")};
            told.removeAll(QString());
            const QString detail = textIn(disk, "media") + ' ' + sizeText(numberIn(disk, "size")) + " · " + told.join(" / ");
            add("disk" + QString::number(place++), "Storage", "Drive health: " + (name.isEmpty() ? "disk" : name), status, detail.trimmed(), 5);
        }
        for (const Object& volume : objectsIn(m_facts, "volumes")) {
            const QString letter = orUnknown(textIn(volume, "letter"));
            const double size = numberIn(volume, "size").value_or(0), free = numberIn(volume, "free").value_or(0);
            const double share = size > 0 ? 100 * free / size : 0;
            const CheckStatus status = size <= 0 ? CheckStatus::info : share < 10 ? CheckStatus::fail : share < 20 ? CheckStatus::warn : CheckStatus::pass;
            const QString detail = size <= 0 ? "Capacity unavailable"
                                             : QStringLiteral("%1 free of %2 (%3%)").arg(sizeText(free), sizeText(size), fixedText(share, 0));
            // A drive on Windows is a letter; elsewhere it is a folder.
            add("vol_" + letter, "Storage", "Free space " + letter + (letter.startsWith('/') ? "" : ":"), status, detail, 3);
        }
    }

    void battery() {
        const Object* battery = objectIn(m_facts, "battery");
        if (!battery) return;
        const auto design = numberIn(*battery, "design"), full = numberIn(*battery, "full");
        QStringList extras;
        if (const auto percent = numberIn(*battery, "percent")) extras << "charge " + whole(*percent) + '%';
        if (const auto cycles = numberIn(*battery, "cycles"); cycles && *cycles > 0) extras << whole(*cycles) + " cycles";
        if (!design || !full || *design <= 0 || *full <= 0)
            return add("battery", TL_TEXT("Battery"), TL_TEXT("Battery health"), CheckStatus::info,
                       (QStringList{"Battery present, capacity data unavailable"} + extras).join(" · "));
        const double health = std::clamp(100 * *full / *design, 0.0, 100.0);
        const CheckStatus status = health >= 80 ? CheckStatus::pass : health >= 70 ? CheckStatus::warn : CheckStatus::fail;
        if (status != CheckStatus::pass) extras << "replacement recommended";
        add("battery", TL_TEXT("Battery"), TL_TEXT("Battery health"), status, (QStringList{fixedText(health, 0) + "% of design capacity"} + extras).join(" · "), 3);
    }

    void protection() {
        const bool isWindows = !m_facts.contains("system_kind");
        if (const Object* defender = objectIn(m_facts, "defender")) {
            const bool on = isTrue(*defender, "av") && isTrue(*defender, "rtp");
            add("av", TL_TEXT("Security"), TL_TEXT("Antivirus (Microsoft Defender)"), warnIf(!on),
                on ? "Real-time protection on" : "Defender real-time protection is off · confirm another antivirus is active", 3);
            if (const auto age = numberIn(*defender, "sigAgeDays"))
                add("av_sig", TL_TEXT("Security"), TL_TEXT("Antivirus definitions"), warnIf(*age > 7), "Updated " + whole(*age) + " day(s) ago", 1);
        } else if (isWindows) {
            add("av", TL_TEXT("Security"), TL_TEXT("Antivirus"), CheckStatus::info, "Defender status unavailable · check third-party antivirus manually");
        }
        const std::vector<Object> firewall = objectsIn(m_facts, "firewall");
        QStringList off;
        for (const Object& profile : firewall)
            if (!isTrue(profile, "enabled")) off << textIn(profile, "name");
        if (!firewall.empty())
            add("firewall", TL_TEXT("Security"), TL_TEXT("Firewall"), warnIf(!off.isEmpty()), off.isEmpty() ? "All profiles enabled" : "Disabled for: " + off.join(", "));
        const QString encryption = textIn(m_facts, "bitlocker");
        if (encryption.isEmpty() && isWindows)
            add("encryption", TL_TEXT("Security"), TL_TEXT("Disk encryption (BitLocker)"), CheckStatus::info, "Status needs the app to run as administrator");
        else if (!encryption.isEmpty())
            add("encryption", TL_TEXT("Security"), isWindows ? TL_TEXT("Disk encryption (BitLocker)") : TL_TEXT("Disk encryption"), warnIf(encryption.toLower() != "on"),
                "Protection " + encryption, 1);
    }

    void updates() {
        const QString last = textIn(m_facts, "lastHotfix");
        if (const auto days = daysSince(last, m_now))
            add("updates", TL_TEXT("Updates"), m_facts.contains("system_kind") ? TL_TEXT("System updates") : TL_TEXT("Windows Update"),
                *days <= 60    ? CheckStatus::pass
                : *days <= 120 ? CheckStatus::warn
                               : CheckStatus::fail,
                QStringLiteral("Last update installed %1 (%2 days ago)").arg(fmtDate(*DateTime::parse(last))).arg(*days));
        if (isTrue(m_facts, "pendingReboot")) add("reboot", TL_TEXT("Updates"), TL_TEXT("Pending restart"), CheckStatus::warn, "Updates are waiting for a restart", 1);
        if (m_facts.contains("problemDevices")) {
            const QStringList broken = textsIn(m_facts, "problemDevices");
            add("drivers", TL_TEXT("Drivers"), TL_TEXT("Device Manager"), warnIf(!broken.isEmpty()),
                broken.isEmpty() ? "No devices reporting errors"
                                 : QStringLiteral("%1 device(s) with errors: ").arg(broken.size()) + broken.mid(0, 3).join(", ") + (broken.size() > 3 ? "…" : ""));
        }
        if (const auto programs = numberIn(m_facts, "startupItems"))
            add("startup", TL_TEXT("Performance"), TL_TEXT("Startup programs"), warnIf(*programs > 15), whole(*programs) + " startup entries", 1);
    }

    const Object& m_facts;
    const DateTime m_now;
    QList<CheckResult> m_checks;
};

}  // namespace

CheckResult automatedCheck(const QString& key, const QString& category, const QString& label, CheckStatus status, const QString& detail, int weight) {
    return {.key = "a." + key,
            .category = category,
            .label = label,
            .status = status,
            .detail = detail,
            .weight = status == CheckStatus::info ? 0 : weight,
            .automated = true};
}

QList<CheckResult> pcChecks(const boost::json::object& facts, DateTime now) { return Checks(facts, now).all(); }

OrderedMap<QString> pcProfile(const boost::json::object& facts) {
    OrderedMap<QString> profile;
    const auto add = [&](const char* key, const QString& value) {
        if (!value.trimmed().isEmpty()) profile[key] = value.trimmed();
    };
    const QString kind = textIn(facts, "system_kind");
    add("os", kind.isEmpty() ? nameOf(DeviceOs::windows) : kind);
    const Object* system = objectIn(facts, "system");
    if (system) {
        add("brand", textIn(*system, "manufacturer"));
        add("model", textIn(*system, "model"));
    }
    const QString serial = textIn(facts, "serial"), lower = serial.toLower();
    if (!lower.contains("o.e.m") && !lower.contains("default")) add("serial", serial);
    if (const Object* os = objectIn(facts, "os")) add("osVersion", systemName(*os) + " (build " + orUnknown(textIn(*os, "build")) + ')');
    if (const Object* cpu = objectIn(facts, "cpu")) add("cpu", textIn(*cpu, "name"));
    if (const auto ram = system ? numberIn(*system, "ramBytes") : std::nullopt; ram && *ram > 0) add("ram", sizeText(ram));
    return profile;
}
