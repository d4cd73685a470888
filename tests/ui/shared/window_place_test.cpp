#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QScreen>

#include "ui/shared/window_place.h"

TEST(WindowPlace, liesOnAScreenThatIsThere) {
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    const QRect usual(0, 0, 300, 400);
    const std::pair<const char*, QRect> cases[] = {
        {"kept", {screen.topLeft() + QPoint(60, 70), usual.size()}},
        {"half outside", {screen.bottomRight() - QPoint(150, 100), usual.size()}},
        {"on a screen that is gone", {screen.topRight() + QPoint(700, 100), usual.size()}},
        {"above it, without a title to grip", {screen.topLeft() + QPoint(60, -20), usual.size()}},
        {"higher than a smaller screen", {screen.topLeft(), screen.size() * 2}},
    };
    for (const auto& [name, before] : cases) {
        QWidget old, window;
        old.setGeometry(before);
        ui::placeWindow(window, old.saveGeometry(), usual);
        EXPECT_TRUE(screen.adjusted(0, 30, 0, 0).contains(window.geometry())) << name;
        if (screen.adjusted(0, 40, 0, 0).contains(before)) EXPECT_EQ(window.geometry(), before) << name;
    }
    QWidget window;
    window.setMinimumSize(screen.size() * 2);  // of a screen where all is shown larger
    ui::placeWindow(window, {}, {{9999, 0}, screen.size() * 2});
    EXPECT_TRUE(screen.contains(window.geometry())) << "at the first start";
}
