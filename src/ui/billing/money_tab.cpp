#include "ui/billing/billing.h"

namespace ui {

View moneyTab(const QString&) { return {}; }

}  // namespace ui
