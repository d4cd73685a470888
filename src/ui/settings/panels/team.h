#pragma once
#include "ui/settings/inputs.h"

/// Who may change what about the shop's people. Both are asked again at the moment of a change: others may have
/// changed the team while a question was open.
namespace ui {

/// The only owner with a PIN. Without that person the PIN lock would be open to everybody.
bool isLastOwner(const QString& person);
/// Whether this person is still of the team, and whoever works here may change them.
bool mayManage(const QString& person);

/// The PIN, the rights and the role of one person.
Task<> showStaffDialog(Caller from, QString person);

}  // namespace ui
