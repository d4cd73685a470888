#include "models/customer.h"

namespace {

TEST(Customers, AreGreetedByName) {
    const struct {
        const char *name, *greeted;
        CustomerKind kind = CustomerKind::private_;
    } cases[] = {
        {" Anna  Berg ", "Anna"},
        {"Hansen, Bo", "Bo"},
        {"Hansen,", "Hansen"},
        {"Dr. Anna Berg", "Anna"},
        {"Dr. Berg", "Dr. Berg"},
        {"Frau Schmidt", "Frau Schmidt"},
        {"Mme Dupont", "Mme Dupont"},
        {"Sig.ra Anna Rossi", "Anna"},
        {"De heer Jansen", "De heer Jansen"},
        {"von Berg", "von Berg"},
        {"anna berg", "anna"},
        {"The Wheel", "The Wheel"},
        {"Berg Ltd", "Berg Ltd", CustomerKind::business},
        {"", ""},
    };
    for (const auto& c : cases) EXPECT_EQ((Customer{.kind = c.kind, .name = c.name}.firstName()), c.greeted) << c.name;
    const Customer business{.kind = CustomerKind::business, .name = "Berg Ltd", .contactPerson = "Prof. Dr. Bo Berg"};
    EXPECT_EQ(business.firstName(), "Bo");
}

TEST(Devices, AreKnownAgainByRealSerialNumbers) {
    EXPECT_EQ(serialKey("c02-xg 12"), "C02XG12");
    for (const char* none : {"1234", "System Serial Number", "Not Specified", "0123456789", "0123456789ABCDEF",
                             "To be filled by O.E.M.", "Default string", "00000000", "N/A", "keine Seriennummer", "missing"})
        EXPECT_TRUE(serialKey(none).isEmpty()) << none;
}

}  // namespace
