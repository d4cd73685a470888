#pragma once
#include "models/job_parts.h"
#include "models/totals.h"

/// A service or part of the price list.
struct PriceItem {
    QString id = newId();
    ItemKind kind = ItemKind::part;
    QString name;
    QString sku;
    std::optional<DeviceType> deviceType;  ///< none: for any device
    double price = 0;                      ///< in the shop's own price mode
    double cost = 0;                       ///< net of tax
    bool trackStock = true;
    int stock = 0;
    int counted = 0;  ///< how much of the stock came or went by counting it, not by documents
    std::optional<DateTime> stocktake;  ///< when the one began in which it was counted last
    int minStock = 1;
    QString supplier;
    QString notes;
    QString barcode;
    QString location;

    bool stocked() const { return kind == ItemKind::part && trackStock; }
    bool lowStock() const { return stocked() && stock <= minStock; }
    qint64 byDocuments() const { return qint64(stock) - counted; }
    /// What is there when somebody counted `units` while documents alone made it `then`: they may have moved some since.
    int sinceCount(int units, qint64 then) const;
    void recount(int units);            ///< so many are there now
    LineItem asLine(double qty) const;  ///< of a document, at the shop's price

    TL_RECORD(PriceItem);
};

/// A purchase or expense, in the receipt's own currency.
struct Purchase {
    QString id = newId();
    DateTime date = DateTime::now();
    QString supplier;
    QString reference;
    ExpenseCategory category = ExpenseCategory::stock;
    QList<LineItem> lines;
    QString currency;  ///< empty: the shop's
    double rate = 1;   ///< one unit of the currency in the shop's; 0 counts as 1
    double taxRate = 0;
    bool amountsIncludeTax = true;
    QString method;
    QString photo;  ///< media file name of the receipt
    QString notes;
    QString by;
    DateTime createdAt = DateTime::now();
    std::optional<DateTime> paidAt;  ///< when the cash left the drawer, if not on its date

    DateTime paidOn() const { return paidAt.value_or(date); }
    double lineSum() const { return lineSumOf(lines); }
    Totals totals() const { return Totals::of(amountsIncludeTax, lineSum(), taxRate); }
    double inShopCurrency(double amount) const { return amount * (rate > 0 ? rate : 1); }
    Totals local() const;  ///< the totals in the shop's currency
    bool isForeign(const QString& shopCurrency) const { return !currency.isEmpty() && currency != shopCurrency; }

    TL_RECORD(Purchase);
};

struct OrderLine {
    QString itemId;
    QString description;
    QString sku;
    int qty = 1;
    int received = 0;  ///< may exceed qty
    double unitCost = 0;

    TL_RECORD(OrderLine);
};

/// An order to a supplier.
struct PurchaseOrder {
    QString id = newId();
    QString number;
    QString supplier;
    QString supplierEmail;
    OrderStatus status = OrderStatus::draft;
    QList<OrderLine> lines;
    QString notes;
    QString by;
    DateTime createdAt = DateTime::now();
    std::optional<DateTime> sentAt;
    std::optional<DateTime> expectedAt;
    QStringList purchaseIds;  ///< the purchases that booked its deliveries

    double total() const { return sumOf(lines, [](const OrderLine& line) { return line.qty * line.unitCost; }); }
    int outstanding() const;  ///< units still to come

    TL_RECORD(PurchaseOrder);
};

TL_RECORD_WRITER(PriceItem);
TL_RECORD_WRITER(Purchase);
TL_RECORD_WRITER(OrderLine);
TL_RECORD_WRITER(PurchaseOrder);
