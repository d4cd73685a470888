#include "diagnostics/pc_checks.h"

#include <gtest/gtest.h>

#include "diagnostics/pc_facts.h"
#include "diagnostics/scan_texts.h"
#include "l10n/l10n.h"
#include "store/shop_errors.h"
#include "support/await.h"

namespace {

const DateTime now = DateTime::local(2026, 12, 25, 12);

/// "pass 5: SSD 476.9 GB · Healthy / OK" for the check with this key.
std::string check(const char* facts, const char* key) {
    for (const CheckResult& check : pcChecks(factsIn(facts, {}), now))
        if (check.key == QLatin1String("a.") + key)
            return (nameOf(check.status) + ' ' + QString::number(check.weight) + ": " + check.detail).toStdString();
    return "none";
}

const struct {
    const char *facts, *key, *expected;
} cases[] = {
    {R"({"os":{"lastBoot":"2026-12-11T11:00:00"}})", "uptime", "pass 1: Up 14 day(s)"},
    {R"({"os":{"lastBoot":"2026-12-10T11:00:00"}})", "uptime", "warn 1: Up 15 days · restart recommended"},
    {R"({"os":{"totalMemKB":8000000,"freeMemKB":"4000000"}})", "memory", "pass 2: 7.6 GB usable · 50% free"},
    {R"({"os":{"totalMemKB":7000000,"freeMemKB":4000000}})", "memory",
     "warn 2: 6.7 GB usable · 57% free · 8 GB or more recommended"},
    {R"({"disks":{"name":"D","media":"SSD","health":"Unhealthy","status":"OK","size":1000}})", "disk0",
     "fail 5: SSD 1000 B · Unhealthy / OK"},
    {R"({"volumes":[{"letter":"C","size":1000,"free":99}]})", "vol_C", "fail 3: 99 B free of 1000 B (10%)"},
    {R"({"volumes":[{"letter":"C","size":1000,"free":199}]})", "vol_C", "warn 3: 199 B free of 1000 B (20%)"},
    {R"({"volumes":[{"letter":"C"}]})", "vol_C", "info 0: Capacity unavailable"},
    {R"({"battery":{"design":50000,"full":40000,"cycles":312}})", "battery", "pass 3: 80% of design capacity · 312 cycles"},
    {R"({"battery":{"design":50000,"full":39000}})", "battery", "warn 3: 78% of design capacity · replacement recommended"},
    {R"({"battery":{"percent":61,"design":null}})", "battery", "info 0: Battery present, capacity data unavailable · charge 61%"},
    {R"({"defender":{"av":true,"rtp":false}})", "av",
     "warn 3: Defender real-time protection is off · confirm another antivirus is active"},
    {R"({"firewall":[{"name":"Domain","enabled":true},{"name":"Public","enabled":false}]})", "firewall",
     "warn 2: Disabled for: Public"},
    {R"({"bitlocker":"On"})", "encryption", "pass 1: Protection On"},
    {R"({"lastHotfix":"2026-10-24T00:00:00"})", "updates", "warn 2: Last update installed 24.10.2026 (62 days ago)"},
    {R"({"problemDevices":["A","B","C","D"]})", "drivers", "warn 2: 4 device(s) with errors: A, B, C…"},
    {R"({"startupItems":16})", "startup", "warn 1: 16 startup entries"},
};

TEST(PcChecks, factsAreJudgedAtTheirLimits) {
    for (const auto& one : cases) EXPECT_EQ(check(one.facts, one.key), one.expected) << one.facts;
}

TEST(PcChecks, whatAScanFoundIsReadInTheActiveLanguage) {
    L10n::ensure("de");
    const L10n::Scope german("de");
    for (const auto& one : cases)
        for (const CheckResult& check : pcChecks(factsIn(one.facts, {}), now)) {
            if (check.key != QLatin1String("a.") + one.key) continue;
            const QStringList shown = (labelOf(check) + " · " + detailOf(check)).split(" · ");
            for (const QString& english : (check.label + " · " + check.detail).split(" · "))
                EXPECT_TRUE(!shown.contains(english) ||
                            QStringList({"RAM", "Firewall", "Windows Update", "SSD 1000 B"}).contains(english))
                    << english.toStdString();
        }
    EXPECT_EQ(detailOf({.detail = "3 cycles"}), "3 cycles");  // somebody's own words
}

TEST(PcChecks, onlyTheObjectInTheOutputCounts) {
    const auto facts = factsIn(
        "warning: x\r\n{\"serial\":\"To be filled by O.E.M.\",\"os\":{\"caption\":\"Microsoft Windows 11 "
        "Pro\",\"build\":\"26100\"}}\r\n",
        {});
    const OrderedMap<QString> profile = pcProfile(facts);
    EXPECT_EQ(profile.value("osVersion"), "Windows 11 Pro (build 26100)");
    EXPECT_FALSE(profile.contains("serial"));
    EXPECT_THROW(factsIn("access denied", "denied"), ShopError);
    EXPECT_THROW(factsIn("{\"a\":}", {}), ShopError);
}

TEST(PcFacts, thisComputerTellsOfItself) {
    const auto facts = await(readPcFacts());
    EXPECT_GT(facts.at("system").as_object().at("ramBytes").as_int64(), 100'000'000);
    EXPECT_NE(pcProfile(facts).value("osVersion"), "");
    EXPECT_GE(pcChecks(facts).size(), 4);
}

}  // namespace
