#pragma once
#include "models/money.h"
#include "ui/kit/kit.h"

/// Where money is typed, and for cash what goes back of it.
namespace ui {

/// The money in a field, as it can be paid.
double typedAmount(const TextValue& field);

CashTaken cashTaken(const TextValue& received, double due);
View cashField(TextValue* received, double due, const QString& label, Action onSubmit);

}  // namespace ui
