#pragma once
#include "ui/kit/kit.h"

/// How the panels of the settings page look.
namespace ui {

/// A panel under its title; `trailing` stands at the title's right end.
View settingsCard(const QString& title, Views content, View trailing = {});

}  // namespace ui
