#include "messaging/message_links.h"

namespace {

TEST(MessageLinks, DialsAsOtherCountriesDo) {
    const struct {
        const char *country, *typed, *digits;
    } numbers[] = {
        {"DK", "12 34 56 78", "4512345678"},
        {"DK", " +44 (0)20 7946 0000", "442079460000"},
        {"DK", "+44 ( 0 ) 20 7946 0000", "442079460000"},
        {"DK", "(+45) 12 34 56 78", "4512345678"},
        {"DK", "0044 20 7946 0000", "442079460000"},
        {"gb", "020 7946 0000", "442079460000"},
        {"IT", "06 1234567", "39061234567"},
        {"HU", "06 1 234 5678", "3612345678"},
        {"US", "(212) 555-0100", "12125550100"},
        {"US", "1 212 555 0100", "12125550100"},
        {"BR", "011 5555", "0115555"},
        {"DK", "none", ""},
    };
    for (const auto& [country, typed, digits] : numbers) EXPECT_EQ(internationalDigits(typed, country), digits) << typed;
}

TEST(MessageLinks, CarryTheirTextWhole) {
    const QString text = "Hi & bye? 50%\n(é)";
    EXPECT_EQ(smsNumber("20 30 40 50, 86 11 22 33"), "20304050");
    EXPECT_EQ(smsUri("+45 12-34", text).toEncoded(), "sms:+451234?body=Hi%20%26%20bye%3F%2050%25%0A(%C3%A9)");
    EXPECT_EQ(whatsAppUri("12 34", "DK", text).toEncoded(), "https://wa.me/451234?text=Hi%20%26%20bye%3F%2050%25%0A(%C3%A9)");
    EXPECT_EQ(emailUri(" a@example.com?bcc=b@example.com&x ", "1 + 1", "#2").toEncoded(),
              "mailto:a@example.com%3Fbcc%3Db@example.com%26x?subject=1%20%2B%201&body=%232");
}

}  // namespace
