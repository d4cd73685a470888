#pragma once
#include <QCoroTask>

#include "models/data_file.h"

/// A PC was taken out of its shop. Of the copies of that shop in the data folder and among the backups only what `shop` lacks
/// stays, without secrets; one with nothing else is deleted. Copies of another shop stay as they are.
QCoro::Task<> thinOutCopies(ShopData shop, QString dataFolder);
