#pragma once
#include "models/customer.h"

/// By what texts may name a customer: also by their phone and e-mail, and by what was so before.
QStringList namesOf(const Customer& customer);
