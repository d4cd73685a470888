#include "boardview/board_names.h"

#include <gtest/gtest.h>

/// Large chips have balls that are called like the parts around them.
TEST(BoardNames, aBallStandsAmongTheOthersOfItsChip) {
    Board board;
    for (const char* part : {"U1", "C4", "C5", "R1"}) board.parts.push_back({.name = part});
    board.pinNames = {"1", "2", "A1", "A9", "C4", "C5"};
    const BoardNames names(board);
    const QStringList sheet = QString("A9 IO1 C4 IO2 C5 GND U1 MCU 1 2 C5 100n 1 2 C4 10u R1 C5").split(' ');
    EXPECT_TRUE(names.isAmbiguous("C5"));
    EXPECT_FALSE(names.isAmbiguous("U1") || names.isAmbiguous("A9"));
    for (const auto& [place, isBall] : {std::pair(2, true), {10, false}, {14, false}, {17, false}})
        EXPECT_EQ(names.isBall(sheet, place), isBall) << place;
}
