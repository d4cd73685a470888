/*
 * Checks two small shared functions without opening a window: the sentence shown for an exception,
 * and the colour for a score.
 */
#include "ui/shared/common.h"

#include "messaging/http_client.h"
#include "store/shop_errors.h"
#include "support/kit_driver.h"
#include "ui/shared/score_ring.h"
#include "util/files.h"

using namespace ui;

namespace {

// The shop's own errors are already worded for people and pass unchanged. For the others the type
// decides and the inner text, such as "late" or "denied", is dropped. Even a thrown int gets a
// sentence.
TEST(Common, errorsAreWordedForPeople) {
    const QString locked = "The data is open on another computer. Nothing can be changed here.";
    EXPECT_EQ(friendlyError(ShopError(locked)), locked);
    EXPECT_EQ(friendlyError(ShopFormatError(locked)), locked);
    EXPECT_EQ(friendlyError(HttpError(HttpError::timeout, "late")), "No connection. Check the internet and try again.");
    EXPECT_EQ(friendlyError(FileError("a.json", "denied")),
              "The file could not be read or saved. Check that the folder exists and is not read-only.");
    EXPECT_EQ(friendlyError(MainUnavailable()), "Something went wrong. Try again.");
    EXPECT_EQ(friendlyError(std::make_exception_ptr(5)), "Something went wrong. Try again.");
}

TEST(Common, aScoreIsColouredByItsGrade) {
    // Each limit is tested from both sides: 85 and 84, 70 and 69, 50 and 49. No score at all is
    // dim, not the error colour of a low one.
    const std::pair<std::optional<int>, QColor> cases[] = {{{}, color::dim},        {85, color::good}, {84, color::accentSoft},
                                                           {70, color::accentSoft}, {69, color::warn}, {50, color::warn},
                                                           {49, color::error}};
    for (const auto& [score, expected] : cases) EXPECT_EQ(scoreColor(score), expected) << score.value_or(-1);
}

}  // namespace
