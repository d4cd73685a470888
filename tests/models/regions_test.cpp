#include "models/regions.h"

#include "models/settings.h"

namespace {

TEST(Regions, LookupsAreExact) {
    ASSERT_TRUE(presetFor("DK"));
    EXPECT_EQ(presetFor("DK")->country, "Denmark");
    for (const char* code : {"dk", "", "BR"}) EXPECT_FALSE(presetFor(code)) << code;
    EXPECT_EQ(countryPresets().size(), 49);
    EXPECT_EQ(currencies().size(), 42);
    for (const CountryPreset& preset : countryPresets()) EXPECT_TRUE(currencyInfo(preset.currency)) << preset.code.toStdString();
}

TEST(Regions, PresetBringsWhatIsUsualInTheCountry) {
    AppSettings shop;
    shop.cashRounding = 5;
    shop.applyPreset(*presetFor("CH"));
    EXPECT_EQ(shop.countryName, "Switzerland");
    EXPECT_EQ(shop.currency + shop.currencySymbol, "CHFCHF");
    EXPECT_EQ(shop.numberStyle, NumberStyle::apostropheDot);
    EXPECT_EQ(shop.taxLabel(), "VAT");
    EXPECT_EQ(shop.taxRate, 8.1);
    EXPECT_EQ(shop.registrationLabel, "UID");
    EXPECT_EQ(shop.cashRounding, 0.05);
    EXPECT_EQ(shop.mobilePayName, "");

    shop.applyPreset(*presetFor("US"));
    EXPECT_EQ(shop.taxRate, 0);
    EXPECT_EQ(shop.dateStyle, DateStyle::mdySlash);
    EXPECT_EQ(shop.cashRounding, 0);
    EXPECT_TRUE(shop.miles && !shop.pricesIncludeTax && !shop.clock24);
}

TEST(Regions, CashIsRoundedToTheSmallestCoin) {
    for (const auto& [country, step] : {std::pair("HU", 5.0), std::pair("CZ", 1.0), std::pair("NZ", 0.1), std::pair("DE", 0.0)}) {
        AppSettings shop;
        shop.applyPreset(*presetFor(country));
        EXPECT_EQ(shop.cashRounding, step) << country;
    }
}

TEST(Regions, PresetKeepsTheNameOfTheMobilePaymentApp) {
    for (const auto& [before, after] : {std::pair("Vipps", "Vipps"), std::pair("", "MobilePay"), std::pair(" ", " ")}) {
        AppSettings shop;
        shop.mobilePayName = before;
        shop.applyPreset(*presetFor("DK"));
        EXPECT_EQ(shop.mobilePayName, after);
    }
}

TEST(Regions, UnknownCurrencyChangesItsCodeAlone) {
    AppSettings shop;
    shop.applyCurrency("JPY");
    shop.applyCurrency("XYZ");
    EXPECT_EQ(shop.currency, "XYZ");
    EXPECT_EQ(shop.currencySymbol, "¥");
    EXPECT_EQ(shop.currencyDecimals, 0);
}

}  // namespace
