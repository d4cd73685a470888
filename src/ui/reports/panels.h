#pragma once
#include "insights/business_report.h"
#include "ui/kit/kit.h"

/// The parts of the Reports page that only show figures.
namespace ui {

namespace color {
inline constexpr QColor moneyIn = good;
inline constexpr QColor moneyOut = color::gold;  // and tax
inline constexpr QColor sales = accentSoft;
}  // namespace color

View taxPanel(const BusinessReport& report);
View receivedPanel(const BusinessReport& report);
View costsPanel(const BusinessReport& report);
View workshopPanel(const BusinessReport& report);
View topPanel(const BusinessReport& report);

}  // namespace ui
