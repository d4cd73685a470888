#include "ui/boards/lens_canvas.h"
#include "support/kit_driver.h"

namespace {

TEST(LensCanvas, isEnlargedByTwoFingersThatComeOneByOne) {
    struct Sheet : ui::Screen {
        ui::Look look;
        int picked = 0;
        ui::View build() override {
            const auto paint = [](const BoardLens&, QSize size, double) { return QImage(size, QImage::Format_RGB32); };
            return ui::LensCanvas{&look, std::make_shared<const ui::LensPainter>(paint), [this](QPointF) { ++picked; }}.name(
                "Sheet");
        }
    } sheet;
    sheet.look.bounds = {0, 0, 600, 400};
    drive::show(sheet, {600, 400});
    const double before = sheet.look.lens().scale;
    auto fingers = drive::Finger(sheet).touch();
    fingers.press(0, {250, 200}).commit();
    fingers.stationary(0).press(1, {350, 200}).commit();
    for (int way = 10; way <= 50; way += 10) fingers.move(0, {250 - way, 200}).move(1, {350 + way, 200}).commit();
    fingers.release(0, {200, 200}).release(1, {400, 200}).commit();
    EXPECT_NEAR(sheet.look.lens().scale / before, 2, 0.01);
    EXPECT_EQ(sheet.picked, 0);
    drive::Finger(sheet).swipe({200, 200}, {3, 3});
    EXPECT_EQ(sheet.picked, 1) << "a tap that slides";
    const QPointF middle = sheet.look.lens().center;
    drive::Finger(sheet).swipe({200, 200}, {100, 0});
    EXPECT_LT(sheet.look.lens().center.x(), middle.x() - 30) << "one finger moves it";
    EXPECT_EQ(sheet.picked, 1);
}

}  // namespace
