#pragma once
#include "models/money.h"
#include "ui/kit/kit.h"

/// Where cash is taken: what was received for an amount, and what goes back of it.
namespace ui {

CashTaken cashTaken(const TextValue& received, double due);
View cashField(TextValue* received, double due, const QString& label, Action onSubmit);

}  // namespace ui
