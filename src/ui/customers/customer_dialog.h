#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// The one form for a customer: a new one, or the stored one with this id. Gives the id
/// of the customer that was saved, or chosen as the one who is a customer already.
Task<std::optional<QString>> showCustomerDialog(QWidget* from, QString customerId = {});

}  // namespace ui
