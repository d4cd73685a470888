/*
 * Checks that the SMS, WhatsApp and e-mail links carry a text whole: spaces, ampersands, line
 * breaks and accented letters arrive percent-encoded, and the number gets its country code.
 */
#include "messaging/message_links.h"

namespace {

TEST(MessageLinks, CarryTheirTextWhole) {
    const QString text = "Hi & bye? 50%\n(é)";
    EXPECT_EQ(smsUri("+45 12-34", "DK", text).toEncoded(), "sms:+451234?body=Hi%20%26%20bye%3F%2050%25%0A(%C3%A9)");
    EXPECT_EQ(whatsAppUri("12 34", "DK", text).toEncoded(), "https://wa.me/451234?text=Hi%20%26%20bye%3F%2050%25%0A(%C3%A9)");
    EXPECT_EQ(emailUri(" a@example.com?bcc=b@example.com&x ", "1 + 1", "#2").toEncoded(),
              "mailto:a@example.com%3Fbcc%3Db@example.com%26x?subject=1%20%2B%201&body=%232");
}

}  // namespace
