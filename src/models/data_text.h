#pragma once
#include "models/data_file.h"

/// The data file's text, as writeShopData() writes it, but in parts and by several threads: whoever waits at another PC
/// sees a change once the main computer has saved it.
QList<QByteArray> shopDataText(const ShopData& data);
