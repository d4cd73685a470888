/*
 * Checks the two pads a customer draws on, for the unlock pattern and for the signature. The rules
 * for dots and the ink are tested first as plain values, then through real mouse and touch events
 * on a screen. Coordinates are those of the pad, while the signature's picture has two pixels for
 * each unit.
 */
#include <QScrollArea>
#include <QScrollBar>

#include "support/check_in_fixture.h"
#include "ui/shared/pattern_pad.h"
#include "ui/shared/signature_pad.h"

using namespace ui;

namespace {

// The dots are numbered 1 to 9 in rows of three. From 1 to 3 the line crosses 2, which is added
// first. A dot already used is not added again, as with {5, 1} and 9, and from 1 to 6 no dot lies
// on the way.
TEST(UnlockPattern, takesTheDotsThatALinePassesOver) {
    struct Case {
        Dots before;
        int dot;
        Dots after;
    };
    for (const Case& c : {Case{{}, 1, {1}}, Case{{1}, 3, {1, 2, 3}}, Case{{1}, 9, {1, 5, 9}}, Case{{3}, 7, {3, 5, 7}},
                          Case{{4}, 6, {4, 5, 6}}, Case{{5, 1}, 9, {5, 1, 9}}, Case{{1}, 6, {1, 6}}, Case{{1, 2}, 1, {1, 2}}})
        EXPECT_EQ(withDot(c.before, c.dot), c.after);
}

TEST(UnlockPattern, isReadLeniently) {
    // Each part between the dashes is read as a whole: 10 is no dot and is dropped, not split into
    // 1 and 0.
    EXPECT_EQ(parsePattern("1- 5 -x-10-0-9"), (Dots{1, 5, 9}));
    EXPECT_EQ(parsePattern(""), Dots());
}

class PatternScreen : public Screen {
public:
    Dots dots;
    View build() override {
        return Column{{PatternPad{"Pad", dots, [this](const Dots& now) { dots = now; }}.width(300).height(300)}};
    }
};

TEST(UnlockPattern, isTappedOrDrawnAnew) {
    PatternScreen screen;
    drive::show(screen, {300, 300});
    QWidget& pad = *drive::find(screen, "Pad");
    // At 300 by 300 the dots are centred at 50, 150 and 250. These taps hit 1, 5, 5 again and 6,
    // and the last falls between the dots and counts for nothing.
    for (const QPoint dot : {QPoint(50, 50), QPoint(150, 150), QPoint(150, 150), QPoint(250, 150), QPoint(100, 100)})
        QTest::mouseClick(&pad, Qt::LeftButton, {}, dot);
    EXPECT_EQ(screen.dots, (Dots{1, 5, 6}));
    // A drag begins a new pattern instead of adding to the tapped one. Its last point is near no
    // dot.
    drag(pad, {{50, 250}, {150, 250}, {250, 250}, {290, 200}});
    EXPECT_EQ(screen.dots, (Dots{7, 8, 9}));
}

TEST(UnlockPattern, isSeenWholeInLowWindowsInEveryLanguage) {
    class Desk : public Screen {
        View build() override { return Column{}; }
    } desk;
    setTextScale(1.3);
    drive::show(desk, {800, 600});
    for (const Language& language : appLanguages()) {
        L10n::use(language.code);
        capturePattern(&desk);
        drive::settle();
        int hidden = 0;
        // A scroll bar's maximum is the length that does not fit. Summed over all areas it must be
        // 0 for the pattern to be seen whole.
        for (const auto* area : desk.findChildren<QScrollArea*>()) hidden += area->verticalScrollBar()->maximum();
        EXPECT_EQ(hidden, 0) << language.code.toStdString();
        drive::grab(desk, "pattern-" + language.code);
        // The pattern is closed before the next language, or its scroll areas would be counted
        // again.
        Navigator::of(&desk).closeAll();
        drive::settle();
    }
    L10n::use("en");
    setTextScale(1);
}

TEST(Signature, isInkOnNothing) {
    Ink ink;
    // A single touch leaves a dot but does not yet count as a signature. It is still drawn once
    // there is a stroke, as the pixel at 20, 20 shows.
    ink.press({10, 10});
    EXPECT_TRUE(ink.isEmpty());
    ink.press({100, 50});
    ink.move({300, 50});
    EXPECT_FALSE(ink.isEmpty());
    const QImage picture = QImage::fromData(ink.png({600.3, 250}));
    // The size is doubled and brought to whole pixels: 600.3 gives 1200.6 and so 1201.
    EXPECT_EQ(picture.size(), QSize(1201, 500));
    EXPECT_EQ(picture.pixelColor(400, 100), QColor(0x19, 0x1C, 0x1F));
    EXPECT_EQ(picture.pixelColor(20, 20).alpha(), 255);
    EXPECT_EQ(picture.pixelColor(400, 360).alpha(), 0);  // where the pad shows its line
}

// The same strokes are given on a small and on a very large pad and must look alike on paper. The
// empty space around them may not shrink the signature.
TEST(Signature, isShownAsLargeWhateverPadItWasGivenOn) {
    const auto shownFrom = [](QSizeF pad) {
        Ink ink;
        ink.press({20, 20});
        for (const QPointF to : {QPointF(60, 80), QPointF(120, 20), QPointF(260, 80)}) ink.move(to);
        class Desk : public Screen {
        public:
            QByteArray png;
            View build() override { return signedPaper({.bytes = png}).height(110); }
        } desk;
        desk.png = ink.png(pad);
        drive::show(desk, {400, 110});
        return desk.grab().toImage();
    };
    EXPECT_EQ(shownFrom({300, 100}), shownFrom({1900, 900}));
}

TEST(Signature, isWholeWhenTheWindowGetsSmallerAmidIt) {
    Counter desk;
    drive::show(desk);
    QByteArray png;
    // The coroutine gets the task and the pointer as parameters, which live on in its frame.
    // Captures would be lost with the temporary lambda at the first wait.
    [](Task<QByteArray> signing, QByteArray* png) -> Flow { *png = co_await signing; }(captureSignature(&desk, "Mine", "Sign"),
                                                                                       &png);
    drive::settle();
    QWidget& pad = *drive::findAll(desk, "Sign").constFirst();
    // The width is taken before the window shrinks. The first stroke ends near the old right edge,
    // so a picture of the new width would cut it off.
    const int width = pad.width();
    drag(pad, {{width - 200.0, 50}, {width - 50.0, 50}});
    desk.resize(700, 800);
    drive::settle();
    drag(pad, {{50, 90}, {200, 90}});
    drive::click(desk, "Done");
    EXPECT_EQ(QImage::fromData(png).width(), 2 * width);
}

/// It lies on the pad from before the first stroke until after the last, and never quite still.
TEST(Signature, isWrittenBesideAHandThatRests) {
    Counter desk;
    drive::show(desk);
    QByteArray png;
    [](Task<QByteArray> signing, QByteArray* png) -> Flow { *png = co_await signing; }(captureSignature(&desk, "Mine", "Sign"),
                                                                                       &png);
    drive::settle();
    const QPoint corner = drive::findAll(desk, "Sign").constFirst()->mapTo(&desk, QPoint()), hand = corner + QPoint(500, 250);
    // Point 0 is the resting hand and point 1 the one that writes. Both belong to one touch
    // sequence, so the pad has to keep them apart by their numbers.
    auto fingers = drive::Finger(desk).touch();
    fingers.press(0, hand).commit();
    for (const int line : {60, 120}) {
        fingers.stationary(0).press(1, corner + QPoint(100, line)).commit();
        for (int x = 110; x <= 400; x += 10)
            fingers.move(0, hand + QPoint(x % 3, 0)).move(1, corner + QPoint(x, line)).commit();
        fingers.stationary(0).release(1, corner + QPoint(400, line)).commit();
    }
    QTest::qWait(500);
    fingers.release(0, hand).commit();
    drive::click(desk, "Done");
    const QImage picture = QImage::fromData(png);
    // Takes places on the pad and doubles them for the picture.
    const auto inkAt = [&](int x, int y) { return picture.pixelColor(2 * x, 2 * y).alpha(); };
    // 105 lies between the touch at 100 and the first move to 110, so the start of the stroke is
    // kept.
    EXPECT_EQ(inkAt(105, 60), 255) << "from where it began";
    EXPECT_EQ(inkAt(390, 120), 255);
    // Halfway between the lines at 60 and 120 there must be no ink, or the end of one stroke was
    // joined to the start of the next.
    EXPECT_EQ(inkAt(250, 90), 0) << "two lines";
    EXPECT_EQ(inkAt(500, 250), 0) << "the hand";
}

}  // namespace
