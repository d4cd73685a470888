#pragma once
#include <optional>

#include "models/record_json.h"
#include "util/date_time.h"
#include "util/ids.h"

/// A second-hand device that the shop bought in to sell again.
struct UsedDevice {
    QString id = newId();
    QString sellerId;  ///< the customer who sold it
    QString deviceId;
    double price = 0;
    QString method;
    QString idDocument;
    QString signature;  ///< media file name
    QString purchaseId;
    double askingPrice = 0;  ///< 0: none
    QString saleId;          ///< empty while in stock
    double soldPrice = 0;
    std::optional<DateTime> soldAt;
    std::optional<double> soldTaxRate;  ///< percent, of the tax on the margin; none in older files
    QString by;
    DateTime boughtAt = DateTime::now();
    std::optional<DateTime> undoneAt;  ///< its purchase was deleted, which a sale on another PC overrules

    bool inStock() const { return saleId.isEmpty() && !undoneAt; }
    bool isUndone() const { return saleId.isEmpty() && undoneAt; }  ///< who sold it stays known

    TL_RECORD(UsedDevice);
};

TL_RECORD_WRITER(UsedDevice);
