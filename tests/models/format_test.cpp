/*
 * Checks how dates, times, numbers, money and sizes are written for a shop, and how typed numbers
 * are read back. The fixture puts its settings in force through Fmt::Scope, and the tests change
 * those settings between two calls, so the functions have to follow the present state of shop
 * rather than a copy. Most tests run a table of cases, each with the style it needs and the exact
 * text expected.
 */
#include "models/format.h"

#include <cmath>
#include <limits>
#include "l10n/l10n.h"
#include "models/settings.h"

namespace {

using enum NumberStyle;
using enum DateStyle;

// The order of the members matters: shop has to exist before the scope that refers to it, and the
// scope ends first.
struct FormatTest : testing::Test {
    AppSettings shop;
    Fmt::Scope scope{shop};
};

TEST_F(FormatTest, Dates) {
    const std::tuple<DateStyle, const char*, const char*> cases[] = {
        {dmyDot, "05.03.2026", "05.03"},   {dmySlash, "05/03/2026", "05/03"}, {dmyDash, "05-03-2026", "05-03"},
        {mdySlash, "03/05/2026", "03/05"}, {ymdDash, "2026-03-05", "03-05"},
    };
    for (const auto& [style, whole, brief] : cases) {
        shop.dateStyle = style;
        EXPECT_EQ(fmtDate(DateTime::local(2026, 3, 5)), whole);
        EXPECT_EQ(shortDay(DateTime::local(2026, 3, 5)), brief);
    }
    // The language has a say as well: the short day ends with a dot in German, but not in the
    // default language with the same style.
    const L10n::Scope german("de");
    shop.dateStyle = dmyDot;
    EXPECT_EQ(shortDay(DateTime::local(2026, 3, 5)), "05.03.");
}

TEST_F(FormatTest, Times) {
    // Midnight and noon are both 12 on the short clock, so hour 0 gives 12:07 AM and hour 12 gives
    // 12:07 PM.
    const std::tuple<int, int, const char*, const char*> cases[] = {
        {0, 7, "00:07", "12:07 AM"}, {9, 5, "09:05", "9:05 AM"}, {12, 7, "12:07", "12:07 PM"}, {23, 59, "23:59", "11:59 PM"}};
    for (const auto& [hour, minute, on24, on12] : cases) {
        const DateTime time = DateTime::local(2026, 3, 5, hour, minute);
        shop.clock24 = true;
        EXPECT_EQ(fmtTime(time), on24);
        shop.clock24 = false;
        EXPECT_EQ(fmtDateTime(time), QString("05.03.2026 ") + on12);
    }
}

TEST_F(FormatTest, Numbers) {
    // Halves are rounded away from zero, so -0.5 gives -1. What rounds to zero loses its minus:
    // -0.001 is 0.00. Rounding may carry into a new group, as 999.999 does, and a number too large
    // ends at the highest 64-bit integer.
    const std::tuple<NumberStyle, double, int, const char*> cases[] = {
        {commaDot, 1234567.891, 2, "1,234,567.89"},
        {dotComma, 1234567.891, 2, "1.234.567,89"},
        {spaceComma, 1234567.891, 2, "1\u00A0234\u00A0567,89"},
        {apostropheDot, 1234567.891, 2, "1'234'567.89"},
        {commaDot, 999.999, 2, "1,000.00"},
        {commaDot, 100, 0, "100"},
        {commaDot, -0.5, 0, "-1"},
        {commaDot, -0.001, 2, "0.00"},
        {commaDot, 1e300, 0, "9,223,372,036,854,775,807"},
    };
    for (const auto& [style, x, decimals, expected] : cases) {
        shop.numberStyle = style;
        EXPECT_EQ(fmtNumber(x, decimals), expected);
    }
    shop.numberStyle = commaDot;
    // Whole numbers get neither decimals nor separators, so 1500 stays as it is while 1234.5 is
    // grouped. A third decimal is kept if the number ends there, as in 8.875, but 1/3 is cut to
    // 0.33.
    const std::pair<double, const char*> quantities[] = {{25, "25"},       {1500, "1500"},    {-3, "-3"},
                                                         {12.5, "12.5"},   {2.1, "2.1"},      {8.25, "8.25"},
                                                         {8.875, "8.875"}, {1 / 3.0, "0.33"}, {1234.5, "1,234.5"}};
    for (const auto& [x, expected] : quantities) EXPECT_EQ(fmtNum(x), expected);
    shop.numberStyle = dotComma;
    EXPECT_EQ(fmtTax(8.1), "VAT 8,1%");
}

TEST_F(FormatTest, Money) {
    struct Case {
        NumberStyle style;
        QString symbol;
        int decimals;
        bool before;
        double amount;
        const char* expected;
    };
    // Used only by the case with an empty symbol, where the currency code takes its place.
    shop.currency = "JPY";
    // The minus stands before the symbol. A symbol of letters is set apart with a space, £ and $
    // are not. With no decimals, 1234.5 is rounded up to 1,235.
    const Case cases[] = {
        {commaDot, "£", 2, true, 1234.5, "£1,234.50"},
        {commaDot, "£", 2, true, -1234.5, "-£1,234.50"},
        {apostropheDot, "CHF", 2, true, -1234.5, "-CHF 1'234.50"},
        {dotComma, "kr.", 2, false, 1234.5, "1.234,50 kr."},
        {commaDot, "", 0, true, 1234.5, "JPY 1,235"},
        {commaDot, "$", 2, true, 0, "$0.00"},
        {commaDot, "$", 2, true, -0.001, "$0.00"},
    };
    for (const Case& c : cases) {
        shop.numberStyle = c.style;
        shop.currencySymbol = c.symbol;
        shop.currencyDecimals = c.decimals;
        shop.symbolBefore = c.before;
        EXPECT_EQ(fmtMoney(c.amount), c.expected);
    }
}

TEST_F(FormatTest, APriceKeepsItsFractionsOfACent) {
    shop.currencyDecimals = 2;
    shop.currencySymbol = "kr.";
    shop.symbolBefore = false;
    shop.numberStyle = dotComma;
    // Decimals beyond those of the currency are shown only if the price ends with them: 0.0125
    // keeps all four, while a third of 100 falls back to two.
    const std::pair<double, const char*> cases[] = {
        {79.95, "79,95 kr."}, {4.995, "4,995 kr."}, {0.0125, "0,0125 kr."}, {-1.125, "-1,125 kr."}, {100.0 / 3, "33,33 kr."}};
    for (const auto& [price, expected] : cases) EXPECT_EQ(fmtUnitPrice(price), expected);
}

TEST_F(FormatTest, ReadsNumbersInEveryNotation) {
    // What a shop with a decimal comma reads, and one with a decimal point.
    const std::tuple<const char*, double, double> cases[] = {
        {"1.234,56", 1234.56, 1234.56},
        {"1,234.56", 1234.56, 1234.56},
        {"1 234,56", 1234.56, 1234.56},
        {"1\u00A0234,56", 1234.56, 1234.56},
        {"1'234.56", 1234.56, 1234.56},
        {"1\u2019234.56", 1234.56, 1234.56},
        {"1.234", 1234, 1.234},
        {"1,234", 1.234, 1234},
        {"1,2345", 1.2345, 1.2345},
        {"12,5", 12.5, 12.5},
        {"12.50", 12.5, 12.5},
        {"1.234.567", 1234567, 1234567},
        {"1.234,56,7", 0, 0},
        {"19,15,50", 0, 0},
        {"1.23,45", 0, 0},
        {"12 50", 0, 0},
        {"1,50,000.50", 150000.5, 150000.5},  // as in India
        {"-5,5", -5.5, -5.5},
        {"0.746", 0.746, 0.746},
        {"-0,746", -0.746, -0.746},
        {".746", 0.746, 0.746},
        {"10.746", 10746, 10.746},
        {"", 0, 0},
        {"  ", 0, 0},
        {"abc", 0, 0},
        {"1e999", 0, 0},
        {"NaN", 0, 0},
        {"inf", 0, 0},
    };
    // The two shops differ only where a single separator has exactly three digits behind it: 1.234
    // is 1234 for one and 1.234 for the other. A leading zero settles it, so 0.746 is the same for
    // both, but 10.746 is not. Wrong groups, words and overflow give 0, which a caller cannot tell
    // from a typed 0.
    for (const auto& [text, withComma, withPoint] : cases) {
        shop.numberStyle = spaceComma;
        EXPECT_EQ(parseNum(text), withComma) << text;
        shop.numberStyle = apostropheDot;
        EXPECT_EQ(parseNum(text), withPoint) << text;
    }
}

TEST_F(FormatTest, HowLongAgo) {
    using namespace std::chrono;
    const DateTime noon = DateTime::local(2026, 3, 5, 12), early = DateTime::local(2026, 3, 5, 1);
    // A moment in the future counts as just now. Yesterday goes by the calendar: 90 minutes before
    // 1:00 is 23:30 of the day before, though the same span before noon is 1 h ago. From noon, 36
    // hours lead back to midnight, still yesterday, and 37 hours to the day before that.
    const std::tuple<DateTime, seconds, const char*> cases[] = {
        {noon, -hours(1), "just now"},   {noon, seconds(59), "just now"},   {noon, minutes(59) + seconds(59), "59 min ago"},
        {noon, minutes(90), "1 h ago"},  {early, minutes(90), "yesterday"}, {noon, hours(36), "yesterday"},
        {noon, hours(37), "03.03.2026"},
    };
    for (const auto& [now, ago, expected] : cases) EXPECT_EQ(relativeTime(now - ago, now), expected);
    EXPECT_EQ(fmtHours(minutes(125)), "2:05");
    // Hours do not turn into days, so 26 hours stay 26:00.
    EXPECT_EQ(fmtHours(hours(26)), "26:00");
}

TEST_F(FormatTest, Bytes) {
    // A negative size means unknown. Small amounts keep one decimal, as 1.5 KB, while 150.3 KB is
    // shown as 150 KB. PB is the largest unit, so 5 · 2^60 bytes become 5120 PB.
    const std::pair<qint64, const char*> cases[] = {{-1, "unknown"},         {512, "512 B"},
                                                    {1023, "1023 B"},        {1536, "1.5 KB"},
                                                    {100 * 1024, "100 KB"},  {150 * 1024 + 300, "150 KB"},
                                                    {1024 * 1024, "1.0 MB"}, {qint64(5) << 60, "5120 PB"}};
    for (const auto& [n, expected] : cases) EXPECT_EQ(fmtBytes(n), expected);
}

}  // namespace
