#include "ui/billing/billing.h"

namespace ui {

View repairFormPanel(const QString&) { return {}; }

}  // namespace ui
