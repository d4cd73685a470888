#pragma once
#include "models/credit_note.h"
#include "models/job_parts.h"

/// The receipt of what was sold over the counter.
struct Sale {
    QString id = newId();
    QString number;
    DateTime at = DateTime::now();
    QList<LineItem> lines;  ///< credit lines refer to a line by its index
    QString method;
    QString customerId;    ///< empty for a walk-in sale
    QString customerName;  ///< of a customer who was deleted since
    QString seller;
    double taxRate = 0;
    bool pricesIncludeTax = true;
    std::optional<double> tendered;  ///< cash handed over
    double rounding = 0;
    std::optional<DateTime> voidedAt;
    QString voidReason;
    QString formerNumber;  ///< the temporary number it had on a member PC
    bool marginScheme = false;
    QList<CreditNote> creditNotes;

    double lineSum() const { return lineSumOf(lines); }
    Totals totals() const { return Totals::of(pricesIncludeTax, lineSum(), taxRate); }
    double amountPaid(const AppSettings& settings) const;  ///< as it went over the counter
    double credited(const AppSettings& settings) const;
    double creditable(const AppSettings& settings) const;  ///< what is left of the total
    bool fullyCredited(const AppSettings& settings) const { return voidedAt || creditable(settings) <= 0; }
    double creditedQty(int line, bool onlyRestocked = false) const;
    double creditableQty(int line) const;
    double qtyOut(int line) const { return lines[line].qty - creditedQty(line, true); }  ///< less what came back into stock
    double received(const AppSettings& settings) const;  ///< money that came in and was not given back

    TL_RECORD(Sale);
};

TL_RECORD_WRITER(Sale);
