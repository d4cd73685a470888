#pragma once
#include "ui/kit/kit.h"

/// The panels of the settings page, by its groups. Each is a card with a state of its own that stores
/// what the user changes at once (inputs.h).
namespace ui {

// Your shop
View businessPanel();
View languagePanel();
View displayPanel();

// Money
View regionPanel();
View invoicesPanel();
View numberSeriesPanel();
View paymentDetailsPanel();
View counterSettingsPanel();

// Documents and messages
View warrantyPanel();
View intakeTermsPanel();
View messageTemplatesPanel();
View emailPanel();
View smsPanel();

// Team
View techniciansPanel();
View staffPanel();

// Repairs
View rulesPanel();

// Backup and data
View autoBackupPanel();
View dataPanel();

// Advanced
View aiPrivacyPanel();
View aiPanel();
View platformsPanel();  ///< what a check of a device can find out, by the system that the program runs on
View aboutPanel();

}  // namespace ui
