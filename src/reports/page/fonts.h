#pragma once
#include <QFont>

#include "reports/page/style.h"

namespace page {

/// Text is measured in twentieths of a point: QFont sizes are whole numbers, and this
/// way they do not depend on any screen.
constexpr double kTextUnits = 20;

/// The documents' font in this style, sized in text units.
QFont fontFor(const TextStyle& style);

}  // namespace page
