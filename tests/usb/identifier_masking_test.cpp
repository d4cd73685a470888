#include "usb/identifier_masking.h"

#include <gtest/gtest.h>

namespace {

TEST(IdentifierMasking, whatNamesAPhoneOrItsOwnerIsMaskedAndTheRestStays) {
    const std::pair<const char*, const char*> cases[] = {
        {"[ro.serialno]: [R58N000AAAA]", "[ro.serialno]: [XXXXXXXXXXX]"},
        {"[ro.boot.chipid]: [0x00aa11bb]", "[ro.boot.chipid]: [XXXXXXXXXX]"},
        {"[ro.build.display.id]: [BKL-L09 8.0.0.130(C432)]", "[ro.build.display.id]: [BKL-L09 8.0.0.130(C432)]"},
        {"[gsm.version.baseband]: [20230814120501]", "[gsm.version.baseband]: [20230814120501]"},
        {"[ro.product.model]: [SM-A525F]", "[ro.product.model]: [SM-A525F]"},
        {"<key>DeviceName</key>\n\t<string>Anna &amp; Bo</string>", "<key>DeviceName</key>\n\t<string>XXXX &amp; XX</string>"},
        {"joined network Cafe Nord on channel 6", "joined network XXXX XXXX on channel 6"},
        {"imei is 356938035643809, level 80", "imei is XXXXXXXXXXXXXXX, level 80"},
        {"wlan0 192.168.1.20 and 127.0.0.1, version 1.2.3.4", "wlan0 XXX.XXX.X.XX and 127.0.0.1, version 1.2.3.4"},
        {"{\"ssid\": \"Home \\\" 5\", \"rssi\": -40}", "{\"ssid\": \"XXXX \\\" X\", \"rssi\": -40}"},
        {"Call from +45 20 30 40 50 by Anna's iPhone", "Call from +XX XX XX XX XX by XXXX'X iPhone"},
        {"temperature: 275", "temperature: 275"},
        {"[ro.build.fingerprint]: [samsung/a52q:14/UP1A.231005.007:user/release-keys]",
         "[ro.build.fingerprint]: [samsung/a52q:14/UP1A.231005.007:user/release-keys]"},
        {"watch S/N: H4XQ7, serial number H4XQ7", "watch S/N: XXXXX, serial number XXXXX"},
        {"{\\\"serial\\\":\\\"H4XQ7\\\"} \"serial\" = \"H4XQ7\"", "{\\\"serial\\\":\\\"XXXXX\\\"} \"serial\" = \"XXXXX\""},
        {"<serial>H4XQ7</serial>\nSerial Number:\n  H4XQ7\n  80", "<serial>XXXXX</serial>\nSerial Number:\n  XXXXX\n  80"},
        {"mac=00aa11bb22cc \"phone\":\"0993123456\"", "mac=XXXXXXXXXXXX \"phone\":\"XXXXXXXXXX\""},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(maskIdentifiers(text, {}).toStdString(), expected);
}

TEST(IdentifierMasking, aKnownIdentifierIsFoundInItsOtherForms) {
    const QStringList known = findIdentifiers(
        "<key>UniqueChipID</key>\n<integer>5522212345678901</integer>\n[net.hostname]: [annas-phone]\n"
        "<key>BoardId</key><integer>123456789</integer>");
    EXPECT_EQ(known, QStringList({"5522212345678901", "annas-phone"}));
    EXPECT_EQ(maskIdentifiers("chip 0x139e6c413d0c35 at ANNAS-PHONE", known), "chip XXXXXXXXXXXXXXXX at XXXXX-XXXXX");
}

TEST(IdentifierMasking, anOwnersNameIsFoundHoweverItIsWritten) {
    const QStringList known{"iPhone von Jürgen", "Tom & Lea", "00008110-000A11112222802E"};
    EXPECT_EQ(
        maskIdentifiers("iPhone-von-Jurgen, Juergen and JÜRGEN; Tom &amp; Lea, Lea; iPhone 13; 00008110000A11112222802E", known),
        "XXXXXX-XXX-XXXXXX, XXXXXXX and XXXXXX; XXX &XXX; XXX, XXX; iPhone 13; XXXXXXXXXXXXXXXXXXXXXXXX");
}

TEST(IdentifierMasking, nothingStaysReadableBecauseItIsLong) {
    const QString filler = QString("a\\\"b ").repeated(40000);
    const QString masked = maskIdentifiers("{\"email\": \"" + filler + "anna@example.com\"} serial R58N000AAAA", {"R58N000AAAA"});
    EXPECT_FALSE(masked.contains("anna"));
    EXPECT_FALSE(masked.contains("R58N000AAAA"));
}

}  // namespace
