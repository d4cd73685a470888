#include "ui/settings/panels.h"

/// Panels that don't exist yet take no place.
namespace ui {

View businessPanel() { return {}; }
View languagePanel() { return {}; }
View displayPanel() { return {}; }
View regionPanel() { return {}; }
View invoicesPanel() { return {}; }
View numberSeriesPanel() { return {}; }
View paymentDetailsPanel() { return {}; }
View counterSettingsPanel() { return {}; }
View warrantyPanel() { return {}; }
View intakeTermsPanel() { return {}; }
View messageTemplatesPanel() { return {}; }
View emailPanel() { return {}; }
View smsPanel() { return {}; }
View techniciansPanel() { return {}; }
View staffPanel() { return {}; }
View rulesPanel() { return {}; }
View autoBackupPanel() { return {}; }
View dataPanel() { return {}; }
View aiPanel() { return {}; }
View aboutPanel() { return {}; }

}  // namespace ui
