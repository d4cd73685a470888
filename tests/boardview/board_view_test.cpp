#include <gtest/gtest.h>

#include "boardview/board_file.h"
#include "boardview/board_lens.h"
#include "boardview/board_map.h"

namespace {

constexpr QSizeF view(800, 600);

TEST(BoardLens, thePointUnderThePointerStaysWhenZoomingAndTheMiddleWhenTheSideChanges) {
    BoardLens lens = BoardLens::fitting(QRectF(0, 0, 2000, 1200), view);
    for (const bool fromBelow : {false, true}) {
        for (int turns = 0; turns < 4; ++turns) {
            lens.fromBelow = fromBelow;
            lens.turns = turns;
            const QPointF pointer(123, 456), before = lens.toBoard(pointer, view);
            const BoardLens closer = lens.zoomed(3, pointer, view);
            EXPECT_LT(QLineF(closer.toBoard(pointer, view), before).length(), 1e-6);
            const BoardLens moved = lens.moved({30, -40}, view);
            EXPECT_LT(QLineF(moved.toBoard(pointer + QPointF(30, -40), view), before).length(), 1e-6);
            EXPECT_LT(QLineF(lens.toBoard({400, 300}, view), QPointF(1000, 600)).length(), 1e-6);
        }
    }
}

TEST(BoardMap, findsWhatLiesUnderThePointerOnTheSideThatIsSeen) {
    const BoardMap map(std::make_shared<Board>(readBoard(
        "str_length:\nFormat:\n0 0\n2000 0\n2000 1200\nParts:\nU1 5 2\nC1 10 3\nJ1 1 4\nPins:\n500 600 0 1 A\n700 700 0 1 B\n"
        "510 600 0 2 C\n900 900 0 3 D\n",
        "a.brd")));
    const auto net = [&](QPointF at, BoardSide side) {
        const int pin = map.pinAt(at, side, 30);
        return pin < 0 ? QString() : map.board().netName(map.board().pins[pin].net);
    };
    EXPECT_EQ(net({508, 601}, BoardSide::top), "A");
    EXPECT_EQ(net({508, 601}, BoardSide::bottom), "C");
    EXPECT_EQ(net({905, 905}, BoardSide::bottom), "D");  // a through-hole is seen from both
    EXPECT_EQ(net({600, 650}, BoardSide::top), "");
    EXPECT_EQ(map.partAt({600, 650}, BoardSide::top), 0);
    EXPECT_EQ(map.partAt({600, 650}, BoardSide::bottom), -1);
}

}  // namespace
