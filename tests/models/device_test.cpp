/*
 * Checks when two devices count as the same one. serialKey turns a serial number into a comparable
 * form and gives nothing for placeholders, and isSameAs decides from serial number, model and
 * notes.
 */
#include "models/device.h"

namespace {

TEST(Devices, AreKnownAgainByRealSerialNumbers) {
    // Letters become capitals, and spaces and hyphens go, so different ways of typing a number
    // meet.
    EXPECT_EQ(serialKey("c02-xg 12"), "C02XG12");
    for (const char* none : {"1234", "System Serial Number", "Not Specified", "0123456789", "0123456789ABCDEF",
                             "To be filled by O.E.M.", "Default string", "00000000", "N/A", "keine Seriennummer", "missing"})
        EXPECT_TRUE(serialKey(none).isEmpty()) << none;
}

TEST(Devices, AreOnlyTheSameByANumberOfTheirOwn) {
    const QString imei = "356938035643809", serial = "5CD0193KQ7";
    // An IMEI is enough by itself, even if the models differ, and may also stand on a line of its
    // own in the notes, but not within a sentence. Other serial numbers need the same model too,
    // in capitals or not; without a model they prove nothing.
    const struct {
        Device one, other;
        bool isSame;
    } cases[] = {
        {{.model = "Galaxy A52", .serial = "35 693803 564380 9"}, {.model = "SM-A525F", .serial = imei}, true},
        {{.serial = "F2LXK1ABCD", .notes = "Blue\nIMEI 35 693803 564380 9\n128 GB"}, {.serial = imei}, true},
        {{.serial = "F2LXK1ABCD", .notes = "Replaces the old one, IMEI " + imei}, {.serial = imei}, false},
        {{.model = "Latitude", .serial = "5cd 0193 kq7"}, {.model = "latitude", .serial = serial}, true},
        {{.model = "Latitude", .serial = serial}, {.model = "ThinkPad", .serial = serial}, false},
        {{.serial = serial}, {.serial = serial}, false},
        // What people take for the serial number.
        {{.model = "Switch", .serial = "HAC-001"}, {.model = "Switch", .serial = "HAC-001"}, false},
        {{.model = "iPhone 7", .serial = "A1778"}, {.model = "iPhone 7", .serial = "A1778"}, false},
        {{.model = "Console", .serial = "CFI-1216A01Y"}, {.model = "Console", .serial = "CFI-1216A01Y"}, false},
        {{.model = "Switch", .serial = "4902370548495"}, {.model = "Switch", .serial = "4902370548495"}, false},
    };
    for (const auto& c : cases)
        for (const auto& [one, other] : {std::pair(c.one, c.other), std::pair(c.other, c.one)})
            EXPECT_EQ(one.isSameAs(other), c.isSame) << (one.serial + one.notes + " " + other.serial).toStdString();
}

}  // namespace
