#include "rules/payment_details.h"

#include "models/settings.h"

namespace {

const QString iban = "GB82 WEST 1234 5698 7654 32";

TEST(PaymentDetails, IbansAreGroupedAndChecked) {
    EXPECT_EQ(formatIban(" dk50 0040\t04401162 43"), "DK50 0040 0440 1162 43");
    EXPECT_EQ(formatIban("dk50"), "DK50");
    EXPECT_TRUE(validIban("gb82west 12345698765432"));
    for (const char* wrong :
         {"GB82 WEST 1234 5698 7654 33", "GB28 WEST 1234 5698 7654 32", "1282 WEST 1234 5698 7654 32", "GB82", ""})
        EXPECT_FALSE(validIban(wrong)) << wrong;
}

TEST(PaymentDetails, BicsHaveEightOrElevenCharacters) {
    for (const char* right : {"DABADKKK", "daba dk kk xxx"}) EXPECT_TRUE(validBic(right)) << right;
    for (const char* wrong : {"DABADKKKX", "DABADKKKXX", "1ABADKKK", ""}) EXPECT_FALSE(validBic(wrong)) << wrong;
}

TEST(PaymentDetails, TheQrCodeHoldsElevenLinesWhateverTheTextsHold) {
    EXPECT_EQ(epcQrPayload("bad", iban, " Fix\nit ", "INV-7", 12.5),
              "BCD\n002\n1\nSCT\n\nFix it\nGB82WEST12345698765432\nEUR12.50\n\n\nINV-7");
    const QStringList lines = epcQrPayload("DABADKKK", iban, QString(80, 'n'), QString(200, 't'), 999999999.99).split('\n');
    EXPECT_EQ(lines[4], "DABADKKK");
    EXPECT_EQ(lines[5].size(), 70);
    EXPECT_EQ(lines[7], "EUR999999999.99");
    EXPECT_EQ(lines[10].size(), 140);

    for (const double amount : {0.0, -1.0, 1e9, qQNaN()}) EXPECT_EQ(epcQrPayload("", iban, "Fixit", "", amount), "") << amount;
    EXPECT_EQ(epcQrPayload("", iban, " ", "", 1), "");
    EXPECT_EQ(epcQrPayload("", "GB00", "Fixit", "", 1), "");
}

TEST(PaymentDetails, AnIbanCountsWhereverTheShopWroteIt) {
    const std::pair<const char*, const char*> cases[] = {{"Bank: IBAN "
                                                          "DE89 3704 0044 0532 0130 00 BIC COBADEFF",
                                                          "DE89 3704 0044 0532 0130 00"},
                                                         {"at61 1904 3002 3457 3201 bic bkauatww", "AT61 1904 3002 3457 3201"},
                                                         {"GB82WEST12345698765432.", "GB82WEST12345698765432"},
                                                         {"Account 1234 5678, order AB12 3456 7890 1234", ""}};
    for (const auto& [text, found] : cases) EXPECT_EQ(ibanOf({.paymentInfo = text}), found) << text;
    EXPECT_EQ(ibanOf({.paymentInfo = "DE89 3704 0044 0532 0130 00", .iban = iban}), iban);
}

TEST(PaymentDetails, ThePaymentLinkNamesAmountAndInvoice) {
    AppSettings settings;
    EXPECT_EQ(paymentLinkFor(settings, "INV-7", 10), "");
    settings.paymentLink = " https://pay.example/{amount}?for={invoice} ";
    EXPECT_EQ(paymentLinkFor(settings, "INV 7&x", 12.5), "https://pay.example/12.50?for=INV%207%26x");
    EXPECT_EQ(paymentLinkFor(settings, "INV-7", 0.004), "");
    EXPECT_NE(paymentLinkFor(settings, "INV-7", 0.005), "");
    settings.currencyDecimals = 0;
    EXPECT_TRUE(paymentLinkFor(settings, "INV-7", 21690).contains("/21690?")) << "yen have no hundredths";
}

}  // namespace
