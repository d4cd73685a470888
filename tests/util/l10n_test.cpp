#include "l10n/l10n.h"

#include <thread>

namespace {

struct L10nTest : testing::Test {
    ~L10nTest() override { L10n::use("en"); }
};

TEST_F(L10nTest, FillsPlaceholdersAndMendsDoubleStops) {
    const std::tuple<const char*, TextValues, const char*> cases[] = {
        {"Backup saved: {path}", {}, "Backup saved: {path}"},
        {"Backup saved: {path}", {{"path", "C:\\b.zip"}}, "Backup saved: C:\\b.zip"},
        {"Backup saved: {path}", {{"other", 1}}, "Backup saved: {path}"},
        {"{a}{b} {a b} {", {{"a", "{b}"}, {"b", 2.0}}, "{b}2 {a b} {"},
        {"Sold by {name}. Next", {{"name", "Shop Ltd."}}, "Sold by Shop Ltd. Next"},
        {"By {name}.", {{"name", "Shop Ltd."}}, "By Shop Ltd."},
        {"Wait... {a}..b {a}....", {{"a", "x"}}, "Wait... x..b x...."},
        {"Stops.. stay", {}, "Stops.. stay"},
        {"{sum}", {{"sum", 1234567.5}}, "1234567.5"},
        {"Change{#money}", {}, "Change"},
    };
    for (const auto& [text, values, expected] : cases) EXPECT_EQ(tr(text, values), expected);
}

TEST_F(L10nTest, ChoosesByCount) {
    const std::pair<double, const char*> cases[] = {{1, "1 day"}, {0, "0 days"}, {2, "2 days"}, {1.5, "1.5 days"}};
    for (const auto& [count, expected] : cases) EXPECT_EQ(trn(count, "1 day", "{n} days"), expected);
    EXPECT_EQ(trn(3, "1 day", "{n} days of {m}", {{"n", "three"}, {"m", 5}}), "three days of 5");
}

TEST_F(L10nTest, LanguageOfADocumentIsApartFromThatOfTheScreens) {
    L10n::use("da");
    L10n::ensure("de");
    EXPECT_EQ(tr("Cancel"), "Annullér");
    EXPECT_EQ(tr("A text without translation"), "A text without translation");
    const QString german = L10n::inLanguage("de", [] {
        EXPECT_EQ(L10n::inLanguage("xx", [] { return tr("Cancel"); }), "Cancel") << "an unknown language is English";
        return tr("Cancel") + ", " + trLabel("Cash · Till 2 · Card");
    });
    EXPECT_EQ(german, "Abbrechen, Bar · Till 2 · Karte");
    EXPECT_EQ(tr("Cancel"), "Annullér");
    EXPECT_TRUE(L10n::translations("Cash").contains("Bar"));
}

// As a board file is refused while a document in the customer's language is made.
TEST_F(L10nTest, WorkersSpeakTheLanguageOfTheScreens) {
    L10n::use("da");
    L10n::ensure("de");
    std::atomic_bool over = false;
    QStringList heard;
    std::thread worker([&] {
        do
            if (const QString text = tr("Cancel"); !heard.contains(text)) heard << text;
        while (!over);
    });
    for (int i = 0; i < 20'000; ++i) EXPECT_EQ(L10n::inLanguage("de", [] { return tr("Cancel"); }), "Abbrechen");
    over = true;
    worker.join();
    EXPECT_EQ(heard, QStringList("Annullér"));
}

TEST_F(L10nTest, TheNameOfATaxIsWrittenAsAWordWithinASentence) {
    const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
        {"da", "Amount incl. {tax}", "Moms", "Beløb inkl. moms"},
        {"da", "{tax} to pay", "Moms", "Moms at betale"},
        {"fr", "Amount incl. {tax}", "TVA", "Montant TVA incl."},
        {"de", "Amount incl. {tax}", "Umsatzsteuer", "Betrag inkl. Umsatzsteuer"},
    };
    for (const auto& [language, text, tax, expected] : cases) {
        L10n::use(language);
        EXPECT_EQ(tr(text, {{"tax", tax}}), expected);
    }
}

TEST_F(L10nTest, RomanianCountsFromTwentyOnWithDe) {
    L10n::use("ro");
    const std::pair<int, const char*> cases[] = {{0, "0 zile"},        {1, "1 zi"},         {19, "19 zile"},
                                                 {20, "20 de zile"},   {90, "90 de zile"},  {101, "101 zile"},
                                                 {120, "120 de zile"}, {200, "200 de zile"}};
    for (const auto& [count, expected] : cases) EXPECT_EQ(trn(count, "1 day", "{n} days"), expected);
    for (const auto& [days, expected] :
         {std::pair("2,5", "2,5 zile"), {"1.234", "1.234 de zile"}, {"5,0", "5,0 zile"}, {"20,0", "20,0 de zile"}})
        EXPECT_EQ(tr("{n} days", {{"n", days}}), expected);
    EXPECT_EQ(tr("{amount} to pay", {{"amount", "15 lei"}}), "15 lei de plată");
}

TEST_F(L10nTest, TellsListenersOfEachChange) {
    QStringList heard;
    auto listener = L10n::onChange([&] { heard << L10n::language(); });
    for (const char* code : {"fr", "fr", "klingon", "", "sv"}) L10n::use(code);
    listener.reset();
    L10n::use("da");
    EXPECT_EQ(heard, QStringList({"fr", "en", "sv"}));
}

TEST_F(L10nTest, TablesKeepOnlyUsableTranslations) {
    const auto table = L10n::readTable(R"({"Save":" Gem ","Close":"  ","Back":"","Count":3})");
    ASSERT_TRUE(table);
    EXPECT_EQ(*table, (L10n::Table{{"Save", " Gem "}}));
    EXPECT_FALSE(L10n::readTable("[]"));
    EXPECT_FALSE(L10n::readTable("{"));
}

TEST_F(L10nTest, EveryLanguageHasItsTable) {
    for (const Language& language : appLanguages()) {
        L10n::use(language.code);
        EXPECT_EQ(tr("Close") == "Close", language.code == "en") << language.englishName.toStdString();
    }
    EXPECT_EQ(languageForCountry("dk"), "da");
    EXPECT_EQ(languageForCountry("US"), "en");
    EXPECT_EQ(languageOf("pl").nativeName, "Polski");
    EXPECT_EQ(languageOf("").code, "en");
}

}  // namespace
