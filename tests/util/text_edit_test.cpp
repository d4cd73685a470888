#include "util/text_edit.h"

#include <gtest/gtest.h>

TEST(TextEdits, AreMadeInWhatSomebodyElseWroteMeanwhile) {
    struct Case {
        const char *before, *after, *other, *both;
    };
    const Case cases[] = {{"It costs 100.", "Hello! It costs 100.", "It costs 120.", "Hello! It costs 120."},
                          {"It costs 100.", "It costs 100. Bye", "It costs 120.", "It costs 120. Bye"},
                          {"Brok", "Brok, wet", "Broken", "Broken, wet"},
                          {"Charger", "Charger, case", "Charger and c", "Charger and c, case"},
                          {"Charger", "Charger ", "Charger, case", "Charger , case"},
                          {"Broken", "(wet)", "Broken, urgent", "(wet), urgent"}};
    for (const auto& [before, after, other, both] : cases)
        EXPECT_EQ(TextEdit(before, after).madeIn(other).value_or("none").toStdString(), both) << after;
    EXPECT_FALSE(TextEdit("It costs 100.", "My own words").madeIn("It costs 120."));
}
