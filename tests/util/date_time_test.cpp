#include "util/date_time.h"

#include <QTimeZone>
#include "util/ids.h"
#include "util/json_writer.h"

namespace {

struct DateTimeTest : testing::Test {
    DateTimeTest() { useZone("Europe/Copenhagen"); }
    ~DateTimeTest() override {
        m_before.isNull() ? qunsetenv("TZ") : qputenv("TZ", m_before);
        resetTimeZone();
        setClock(nullptr);
    }
    static void useZone(const char* name) {
        qputenv("TZ", name);
        resetTimeZone();
    }

private:
    QByteArray m_before = qgetenv("TZ");
};

QString reread(const char* text) {
    const auto moment = DateTime::parse(std::string_view(text));
    return moment ? moment->toIso() : "none";
}

TEST_F(DateTimeTest, ReadsEveryIsoFormAndWritesOne) {
    const std::pair<const char*, const char*> cases[] = {
        {"2026-12-31T09:05:00.000", "2026-12-31T09:05:00.000"},
        {"2026-12-31T09:05:07.123456", "2026-12-31T09:05:07.123456"},
        {"2026-12-31T09:05:07.12", "2026-12-31T09:05:07.120"},
        {"2026-12-31T09:05:07,123456789", "2026-12-31T09:05:07.123456"},
        {"2026-12-31", "2026-12-31T00:00:00.000"},
        {"20261231T090507", "2026-12-31T09:05:07.000"},
        {" 2026-12-31 09:05 ", "2026-12-31T09:05:00.000"},
        {"2026-12-31T24:00", "2027-01-01T00:00:00.000"},
        {"2026-12-31T09:05:00Z", "2026-12-31T09:05:00.000Z"},
        {"2026-12-31T09:05:00.5+02:00", "2026-12-31T07:05:00.500Z"},
        {"2026-12-31 09:05:00 -0330", "2026-12-31T12:35:00.000Z"},
        {"0001-01-01T00:00:00.000", "0001-01-01T00:00:00.000"},
        {"+012026-01-02", "+012026-01-02T00:00:00.000"},
    };
    for (const auto& [text, written] : cases) {
        EXPECT_EQ(reread(text), written) << text;
        EXPECT_EQ(DateTime::parse(QString(text)), DateTime::parse(std::string_view(text))) << text;
    }
    for (const char* text :
         {"", "soon", "2026", "2026-13-01", "2026-12-32", "2026-12-31T", "2026-12-31T25:00", "2026-12-31T09:60",
          "2026-12-31T09:05:07.", "2026-12-31T09:05x", "31-12-2026", "2026-12-31T09:05+", "999999-01-01"})
        EXPECT_EQ(reread(text), "none") << text;
}

TEST_F(DateTimeTest, LocalTextStaysTheSameOnTheDaysWhenClocksChange) {
    for (const char* zone : {"Europe/Copenhagen", "America/New_York", "Australia/Lord_Howe", "Asia/Kolkata", "UTC"}) {
        useZone(zone);
        for (DateTime day = DateTime::local(2026, 1, 1); day.year() == 2026; day = day.dayAfter(1)) {
            for (int minutes = 0; minutes < 1440; minutes += 15) {
                const QString text = (day + std::chrono::minutes(minutes)).toIso();
                ASSERT_EQ(DateTime::parse(text)->toIso(), text) << zone;
            }
        }
    }
}

TEST_F(DateTimeTest, AFileTellsTheHourThatClocksShowTwice) {
    for (const char* zone : {"Europe/Copenhagen", "Africa/Cairo", "Australia/Lord_Howe"}) {
        useZone(zone);
        for (DateTime moment = DateTime::local(2026, 1, 1); moment.year() == 2026; moment = moment + std::chrono::minutes(30)) {
            JsonWriter file;
            file.value(moment);
            ASSERT_EQ(DateTime::parse(QString(file.take()).remove('"')), moment) << zone << moment.toIso().toStdString();
        }
    }
}

#ifndef _WIN32  // whose C library knows only the zone that the computer is set to
TEST_F(DateTimeTest, AgreesWithTheZoneDatabase) {
    const QTimeZone zone("Europe/Copenhagen");
    for (qint64 seconds = -3'000'000'000; seconds < 5'000'000'000; seconds += 7'654'321) {
        const QDateTime expected = QDateTime::fromSecsSinceEpoch(seconds, zone);
        const DateTime moment = DateTime::fromMicros(seconds * 1'000'000);
        ASSERT_EQ(moment.toIso(), expected.toString("yyyy-MM-ddTHH:mm:ss.zzz"));
    }
}

TEST_F(DateTimeTest, CountsDaysOnTheCalendar) {
    const DateTime before = DateTime::local(2026, 3, 28, 15, 30);
    EXPECT_EQ(before.startOfDay().toIso(), "2026-03-28T00:00:00.000");
    EXPECT_EQ(before.dayAfter(2).toIso(), "2026-03-30T00:00:00.000");
    EXPECT_EQ(before.dayAfter(2) - before.dayAfter(1), std::chrono::hours(23)) << "the clocks go forward on the 29th";
    EXPECT_EQ(lastMomentOf(before.dayAfter(1)).toIso(), "2026-03-29T23:59:59.999999");
    EXPECT_EQ(daysBetween(before, DateTime::local(2026, 3, 30, 0, 5)), 2);
    EXPECT_EQ(daysBetween(before, DateTime::local(2026, 3, 27, 23, 59)), -1);
    EXPECT_EQ(DateTime::local(2026, 14, 0), DateTime::local(2027, 1, 31)) << "months and days run on";
    EXPECT_EQ(DateTime::local(2026, 3, 29, 2, 30).toIso(), "2026-03-29T03:30:00.000") << "an hour that does not exist";
}
#endif

TEST_F(DateTimeTest, IdsBeginWithTheTimeAndDiffer) {
    setClock([] { return DateTime::utc(2026, 12, 31); });
    const QString time = QString::number(DateTime::now().micros(), 36);
    QSet<QString> ids;
    for (int i = 0; i < 100; ++i) ids << newId();  // of 1000, two are the same in one run of 4000
    EXPECT_EQ(ids.size(), 100);
    for (const QString& id : ids) {
        EXPECT_TRUE(id.startsWith(time));
        EXPECT_TRUE(id.size() > 10 && id.size() <= 16) << id.toStdString();
        EXPECT_EQ(id, id.toLower());
    }
}

}  // namespace
