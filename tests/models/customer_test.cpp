/*
 * Checks which part of a customer's name serves as the greeting. Where only a title, particle or
 * article stands before a single name, the whole name is kept.
 */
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
    // The extra parentheses keep the commas within the braces from splitting the macro's
    // arguments.
    for (const auto& c : cases) EXPECT_EQ((Customer{.kind = c.kind, .name = c.name}.firstName()), c.greeted) << c.name;
    // A business is greeted by its contact person, titles removed, if it has one.
    const Customer business{.kind = CustomerKind::business, .name = "Berg Ltd", .contactPerson = "Prof. Dr. Bo Berg"};
    EXPECT_EQ(business.firstName(), "Bo");
}

}  // namespace
