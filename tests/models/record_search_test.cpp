#include "models/customer_search.h"

#include <gtest/gtest.h>

namespace {

struct Named {
    QString id, name;
};

TEST(RecordSearch, findsTheSameHoweverItWasTyped) {
    Records<Named> people;
    for (const char* name : {"Anna Berg", "Bo Lund", "Øjvind Bergmann", "Anders"}) people.append({name, name});
    RecordSearch<Named> search([](const Named& person) { return QStringList{person.name}; });
    search.follow(people);
    const auto found = [&](const char* typed) {
        search.lookFor(typed);
        QStringList names;
        for (int i = 0; i < people.size(); ++i)
            if (search.matches(i)) names << people.at(i).id;
        return names.join(", ").toStdString();
    };
    EXPECT_EQ(found("b"), "Anna Berg, Bo Lund, Øjvind Bergmann");
    EXPECT_EQ(found("be"), "Anna Berg, Øjvind Bergmann");
    EXPECT_EQ(found("Berg  an"), "Anna Berg, Øjvind Bergmann") << "each word, in any order";
    EXPECT_EQ(found("Berg ana"), "");
    EXPECT_EQ(found("an"), "Anna Berg, Øjvind Bergmann, Anders") << "another text looks through all again";
    people.edit("Bo Lund")->name = "Ann";
    search.follow(people);
    EXPECT_EQ(found("an"), "Anna Berg, Bo Lund, Øjvind Bergmann, Anders");
    EXPECT_EQ(found(""), "Anna Berg, Bo Lund, Øjvind Bergmann, Anders");
}

TEST(CustomerSearch, findsDigitsOfAPhoneNumberHoweverItIsWritten) {
    Records<Customer> people;
    people.append({.name = "Anna", .phone = "+45 12 34-56 78"});
    people.append({.name = "12 Volt ApS", .phone = "98 76"});
    CustomerSearch search([](const Customer& customer) { return QStringList{customer.name}; });
    search.follow(people);
    const auto found = [&](const char* typed) {
        search.lookFor(typed);
        return std::pair(search.matches(0), search.matches(1));
    };
    EXPECT_EQ(found("12"), std::pair(false, true)) << "two digits are looked for in texts alone";
    EXPECT_EQ(found("12 3"), std::pair(true, false));
    EXPECT_EQ(found("12"), std::pair(false, true)) << "and stay so when a letter is taken back";
    EXPECT_EQ(found("1234 5"), std::pair(true, false));
    EXPECT_EQ(found("1245"), std::pair(false, false));
    EXPECT_EQ(found("34 56 Anna"), std::pair(true, false));
    EXPECT_EQ(found("34 56 Volt"), std::pair(false, false));
}

}  // namespace
