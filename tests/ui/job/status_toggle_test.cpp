#include "support/kit_driver.h"
#include "ui/job/status_toggle.h"

using namespace ui;

namespace {

class Check : public Screen {
public:
    CheckStatus status = CheckStatus::info;
    int taps = 0;
    View build() override {
        return Column{{StatusToggle{status, [this](CheckStatus chosen) {
                                        status = chosen;
                                        ++taps;
                                        rebuild();
                                    }}}};
    }
};

TEST(StatusToggle, isChosenAndMayBeChosenAgain) {
    Check check;
    drive::show(check, {500, 200});
    for (const char* name : {"Pass", "Warn", "Fail", "N/T"}) EXPECT_FALSE(drive::isOn(check, name));
    drive::click(check, "Warn");
    drive::click(check, "Warn");
    EXPECT_EQ(check.status, CheckStatus::warn);
    EXPECT_EQ(check.taps, 2);
    EXPECT_TRUE(drive::isOn(check, "Warn"));
}

}  // namespace
