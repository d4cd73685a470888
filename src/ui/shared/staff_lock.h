#pragma once
#include "models/enums.h"
#include "ui/kit/kit.h"

/// What the staff lock asks and tells. The screen that it shows: ui/frame/lock_screen.h.
namespace ui {

/// Whether the person who works here may do something; if not, they are told.
/// if (!allowed(this, Permission::refunds)) co_return;
bool allowed(Caller from, Permission permission);
/// What the shop paid is for those who may see reports. Everybody can enter it where it isn't known yet.
bool mayShowCost(double cost);

/// Those of the team who can open the PIN lock.
QStringList ownersWithPin();

/// A new PIN of 4 to 8 digits, typed twice; none when the dialog was dismissed. The caller stores it.
Task<std::optional<QString>> askNewPin(Caller from, QString person);
/// Makes a new recovery code and shows it, this once.
Task<> showNewRecoveryCode(Caller from);
Task<> showActivityLog(Caller from);

}  // namespace ui
