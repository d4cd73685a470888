#include "diagnostics/pc_checks.h"

#include <cmath>

#include "diagnostics/scan_sentences.h"
#include "models/device.h"
#include "models/format.h"
#include "models/json_read.h"
#include "util/joined.h"
#include "util/numbers.h"

namespace {

using Object = boost::json::object;
using Value = boost::json::value;

// Facts of an unexpected kind count as missing; numbers may come as texts.

const Object* objectIn(const Object& facts, const char* key) {
    const Value* value = facts.if_contains(key);
    return value ? value->if_object() : nullptr;
}

QString textIn(const Object& facts, const char* key) { return models::text(facts.if_contains(key)).trimmed(); }

std::optional<double> numberIn(const Object& facts, const char* key) {
    const double number = toReal(textIn(facts, key), NAN);
    return std::isnan(number) ? std::nullopt : std::optional(number);
}

bool isTrue(const Object& facts, const char* key) {
    const Value* value = facts.if_contains(key);
    return value && value->is_bool() && value->get_bool();
}

/// A single object stands for a list of one.
std::vector<const Object*> objectsIn(const Object& facts, const char* key) {
    if (const Object* one = objectIn(facts, key)) return {one};
    return models::maps(facts.if_contains(key));
}

/// So does a single text.
QStringList textsIn(const Object& facts, const char* key) {
    const Value* value = facts.if_contains(key);
    QStringList found = value && value->is_array() ? models::texts(value) : QStringList{textIn(facts, key)};
    found.removeAll(QString());
    return found;
}

std::optional<int> daysSince(const QString& date, DateTime now) {
    const auto at = DateTime::parse(date);
    return at ? std::optional(int((now - *at).count() / 86'400'000'000LL)) : std::nullopt;
}

QString whole(double number) { return QString::number(std::llround(number)); }
QString sizeText(std::optional<double> bytes) { return bytes ? fmtBytes(toInt64(*bytes)) : said("unknown"); }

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
    void add(const QString& key, const char* category, const QString& label, CheckStatus status, const QString& detail,
             int weight = 2) {
        m_checks << automatedCheck(key, category, label, status, detail, weight);
    }
    static CheckStatus warnIf(bool bad) { return bad ? CheckStatus::warn : CheckStatus::pass; }

    void system() {
        const Object* os = objectIn(m_facts, "os");
        if (!os) return;
        add("os", TL_TEXT("System"), TL_TEXT("Operating system"), CheckStatus::info,
            joined({systemName(*os), said("version {version}", {{"version", textIn(*os, "version")}}),
                    said("build {build}", {{"build", orUnknown(textIn(*os, "build"))}})}));
        if (const auto days = daysSince(textIn(*os, "lastBoot"), m_now))
            add("uptime", TL_TEXT("System"), TL_TEXT("Uptime"), warnIf(*days > 14),
                *days > 14 ? joined({said("Up {n} days", {{"n", *days}}), said("restart recommended")})
                           : said("Up {n} day(s)", {{"n", *days}}),
                1);
    }

    void memory() {
        const Object* os = objectIn(m_facts, "os");
        const auto total = os ? numberIn(*os, "totalMemKB") : std::nullopt, free = os ? numberIn(*os, "freeMemKB") : std::nullopt;
        if (!total || !free || *total <= 0) return;
        const double gb = *total / 1024 / 1024, share = 100 * *free / *total;
        // The graphics may have taken their part of what is built in.
        const Object* system = objectIn(m_facts, "system");
        const double installed = system ? numberIn(*system, "ramBytes").value_or(0) / (1 << 30) : 0;
        const bool small = std::max(gb, installed) < 7.5;
        add("memory", TL_TEXT("Memory"), TL_TEXT("RAM"), warnIf(share < 10 || small),
            joined({said("{size} GB usable", {{"size", fixedText(gb, 1)}}), said("{n}% free", {{"n", fixedText(share, 0)}}),
                    small ? said("8 GB or more recommended") : QString()}));
    }

    void processor() {
        const Object* cpu = objectIn(m_facts, "cpu");
        if (!cpu) return;
        const auto load = numberIn(*cpu, "load");
        const QString name = textIn(*cpu, "name");
        const QString cores = said("{cores} cores / {threads} threads", {{"cores", orUnknown(textIn(*cpu, "cores"))},
                                                                         {"threads", orUnknown(textIn(*cpu, "threads"))}});
        add("cpu", TL_TEXT("System"), TL_TEXT("Processor"), warnIf(load && *load > 90),
            joined({name.isEmpty() ? "CPU" : name, cores, load ? said("load {n}%", {{"n", whole(*load)}}) : QString()}), 1);
    }

    void drives() {
        int place = 0;
        for (const Object* disk : objectsIn(m_facts, "disks")) {
            const QString health = textIn(*disk, "health").toLower(), name = textIn(*disk, "name");
            const CheckStatus status = health == "healthy"     ? CheckStatus::pass
                                       : health == "warning"   ? CheckStatus::warn
                                       : health == "unhealthy" ? CheckStatus::fail
                                                               : CheckStatus::info;
            const auto size = numberIn(*disk, "size");
            const QString kind = textIn(*disk, "media") + ' ' + (size ? sizeText(size) : QString());
            const QString told =
                status == CheckStatus::info ? said("unknown") : joined({textIn(*disk, "health"), textIn(*disk, "status")}, " / ");
            add("disk" + QString::number(place++), "Storage",
                said("Drive health: {name}", {{"name", name.isEmpty() ? "disk" : name}}), status, joined({kind, told}), 5);
        }
        for (const Object* volume : objectsIn(m_facts, "volumes")) {
            const QString letter = orUnknown(textIn(*volume, "letter"));
            const double size = numberIn(*volume, "size").value_or(0), free = numberIn(*volume, "free").value_or(0);
            const double share = size > 0 ? 100 * free / size : 0;
            const CheckStatus status = size <= 0    ? CheckStatus::info
                                       : share < 10 ? CheckStatus::fail
                                       : share < 20 ? CheckStatus::warn
                                                    : CheckStatus::pass;
            const QString detail = size <= 0
                                       ? said("Capacity unavailable")
                                       : said("{free} free of {size} ({n}%)",
                                              {{"free", sizeText(free)}, {"size", sizeText(size)}, {"n", fixedText(share, 0)}});
            // A drive on Windows is a letter; elsewhere it is a folder.
            add("vol_" + letter, "Storage",
                said("Free space {place}", {{"place", letter.startsWith('/') ? letter : letter + ':'}}), status, detail, 3);
        }
    }

    void battery() {
        const Object* battery = objectIn(m_facts, "battery");
        if (!battery) return;
        const auto design = numberIn(*battery, "design"), full = numberIn(*battery, "full");
        QStringList extras;
        if (const auto percent = numberIn(*battery, "percent")) extras << said("charge {n}%", {{"n", whole(*percent)}});
        if (const auto cycles = numberIn(*battery, "cycles"); cycles && *cycles > 0)
            extras << said("{n} cycles", {{"n", whole(*cycles)}});
        if (!design || !full || *design <= 0 || *full <= 0)
            return add("battery", TL_TEXT("Battery"), TL_TEXT("Battery health"), CheckStatus::info,
                       joined(QStringList{said("Battery present, capacity data unavailable")} + extras));
        const double health = std::clamp(100 * *full / *design, 0.0, 100.0);
        const CheckStatus status = health >= 80 ? CheckStatus::pass : health >= 70 ? CheckStatus::warn : CheckStatus::fail;
        if (status != CheckStatus::pass) extras << said("replacement recommended");
        add("battery", TL_TEXT("Battery"), TL_TEXT("Battery health"), status,
            joined(QStringList{said("{n}% of design capacity", {{"n", fixedText(health, 0)}})} + extras), 3);
    }

    void protection() {
        const bool isWindows = !m_facts.contains("system_kind");
        if (const Object* defender = objectIn(m_facts, "defender")) {
            const bool on = isTrue(*defender, "av") && isTrue(*defender, "rtp");
            add("av", TL_TEXT("Security"), TL_TEXT("Antivirus (Microsoft Defender)"), warnIf(!on),
                on ? said("Real-time protection on")
                   : joined({said("Defender real-time protection is off"), said("confirm another antivirus is active")}),
                3);
            if (const auto age = numberIn(*defender, "sigAgeDays"))
                add("av_sig", TL_TEXT("Security"), TL_TEXT("Antivirus definitions"), warnIf(*age > 7),
                    said("Updated {n} day(s) ago", {{"n", whole(*age)}}), 1);
        } else if (isWindows) {
            add("av", TL_TEXT("Security"), TL_TEXT("Antivirus"), CheckStatus::info,
                joined({said("Defender status unavailable"), said("check third-party antivirus manually")}));
        }
        const std::vector<const Object*> firewall = objectsIn(m_facts, "firewall");
        QStringList off;
        for (const Object* profile : firewall)
            if (!isTrue(*profile, "enabled")) off << textIn(*profile, "name");
        if (!firewall.empty())
            add("firewall", TL_TEXT("Security"), TL_TEXT("Firewall"), warnIf(!off.isEmpty()),
                off.isEmpty() ? said("All profiles enabled") : said("Disabled for: {names}", {{"names", off.join(", ")}}));
        const QString encryption = textIn(m_facts, "bitlocker");
        if (encryption.isEmpty() && isWindows)
            add("encryption", TL_TEXT("Security"), TL_TEXT("Disk encryption (BitLocker)"), CheckStatus::info,
                said("Status needs the app to run as administrator"));
        else if (!encryption.isEmpty())
            add("encryption", TL_TEXT("Security"),
                isWindows ? TL_TEXT("Disk encryption (BitLocker)") : TL_TEXT("Disk encryption"),
                warnIf(encryption.toLower() != "on"), "Protection " + encryption, 1);
    }

    void updates() {
        const QString last = textIn(m_facts, "lastHotfix");
        if (const auto days = daysSince(last, m_now))
            add("updates", TL_TEXT("Updates"),
                m_facts.contains("system_kind") ? TL_TEXT("System updates") : TL_TEXT("Windows Update"),
                *days <= 60    ? CheckStatus::pass
                : *days <= 120 ? CheckStatus::warn
                               : CheckStatus::fail,
                said("Last update installed {date} ({n} days ago)", {{"date", fmtDate(*DateTime::parse(last))}, {"n", *days}}));
        if (isTrue(m_facts, "pendingReboot"))
            add("reboot", TL_TEXT("Updates"), TL_TEXT("Pending restart"), CheckStatus::warn,
                said("Updates are waiting for a restart"), 1);
        if (m_facts.contains("problemDevices")) {
            const QStringList broken = textsIn(m_facts, "problemDevices");
            add("drivers", TL_TEXT("Drivers"), TL_TEXT("Device Manager"), warnIf(!broken.isEmpty()),
                broken.isEmpty()
                    ? said("No devices reporting errors")
                    : said("{n} device(s) with errors: {names}",
                           {{"n", broken.size()}, {"names", broken.mid(0, 3).join(", ") + (broken.size() > 3 ? "…" : "")}}));
        }
        if (const auto programs = numberIn(m_facts, "startupItems"))
            add("startup", TL_TEXT("Performance"), TL_TEXT("Startup programs"), warnIf(*programs > 15),
                said("{n} startup entries", {{"n", whole(*programs)}}), 1);
    }

    const Object& m_facts;
    const DateTime m_now;
    QList<CheckResult> m_checks;
};

}  // namespace

CheckResult automatedCheck(const QString& key, const QString& category, const QString& label, CheckStatus status,
                           const QString& detail, int weight) {
    return {.key = "a." + key,
            .category = category,
            .label = label,
            .status = status,
            .detail = detail,
            .weight = status == CheckStatus::info ? 0 : weight,
            .automated = true};
}

QList<CheckResult> pcChecks(const boost::json::object& facts, DateTime now) { return Checks(facts, now).all(); }

/// A name that the maker gave, not what stands in a board that was never given one, as in a self-built PC.
static QString givenName(const QString& told) {
    static const QRegularExpression fillers(
        R"(filled by|^(system (manufacturer|product name|model)|default string|not (applicable|specified)|)"
        R"(unknown|undefined|invalid|none|n/a|o\.?e\.?m\.?)$)",
        QRegularExpression::CaseInsensitiveOption);
    return told.trimmed().contains(fillers) ? QString() : told;
}

OrderedMap<QString> pcProfile(const boost::json::object& facts) {
    OrderedMap<QString> profile;
    const auto add = [&](const char* key, const QString& value) {
        if (!value.trimmed().isEmpty()) profile[key] = value.trimmed();
    };
    const QString kind = textIn(facts, "system_kind");
    add("os", kind.isEmpty() ? nameOf(DeviceOs::windows) : kind);
    const Object* system = objectIn(facts, "system");
    if (system) {
        add("brand", givenName(textIn(*system, "manufacturer")));
        add("model", givenName(textIn(*system, "model")));
    }
    if (const QString serial = textIn(facts, "serial"); !serialKey(serial).isEmpty()) add("serial", serial);
    if (const Object* os = objectIn(facts, "os"))
        add("osVersion", systemName(*os) + " (build " + orUnknown(textIn(*os, "build")) + ')');
    if (const Object* cpu = objectIn(facts, "cpu")) add("cpu", textIn(*cpu, "name"));
    if (const auto ram = system ? numberIn(*system, "ramBytes") : std::nullopt; ram && *ram > 0) add("ram", sizeText(ram));
    return profile;
}
