#pragma once
#include "ui/kit/kit.h"

/// What only needs reading in the group "Advanced".
namespace ui {

View aiPrivacyPanel();
View platformsPanel();  ///< what a check of a device can find out, by the system that the program runs on

}  // namespace ui
