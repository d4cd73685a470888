#pragma once
#include "link/shop_records.h"

// Whom and what records name, such as a job's customer and device. Somebody may delete it while another PC uses it.

/// What the records of `users` name and `all` lacks. Visits that are over or cancelled need nobody.
QList<RecordKey> lackingFor(const ShopData& users, const ShopData& all);
QList<RecordKey> lackingFor(QList<RecordEdit> users, const ShopData& all);

/// Puts these records back into the store, and what they name. `lastOf` tells what they were; null: nobody knows.
QList<RecordEdit> putBack(AppStore& store, QList<RecordKey> lacking, const std::function<QByteArray(const RecordKey&)>& lastOf);
