#pragma once
#include "link/shop_records.h"

/// Whom and what the records of `users` name, such as a job's customer and device, though `all` lacks it. Visits that are over
/// or cancelled need nobody.
QList<RecordKey> lackingFor(const ShopData& users, const ShopData& all);
