#include "ui/settings/panels.h"

/// Panels that don't exist yet take no place.
namespace ui {

View paymentDetailsPanel() { return {}; }
View counterSettingsPanel() { return {}; }
View messageTemplatesPanel() { return {}; }
View emailPanel() { return {}; }
View smsPanel() { return {}; }
View rulesPanel() { return {}; }
View aiPanel() { return {}; }
View aboutPanel() { return {}; }

}  // namespace ui
