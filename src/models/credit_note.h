#pragma once
#include <QHash>
#include <QList>
#include <QSet>
#include <optional>

#include "models/enums.h"
#include "models/job_parts.h"
#include "models/record_json.h"
#include "models/totals.h"
#include "util/date_time.h"
#include "util/ids.h"

struct AppSettings;

struct CreditLine {
    QString description;
    double qty = 0;
    double unitPrice = 0;
    bool isPart = false;
    QString itemId;
    double unitCost = 0;
    std::optional<int> source;  ///< index of the credited line; none for a goodwill line
    bool restock = false;       ///< the parts went back into stock

    LineItem asLine() const {
        return {.description = description,
                .qty = qty,
                .unitPrice = unitPrice,
                .isPart = isPart,
                .itemId = itemId,
                .unitCost = unitCost};
    }

    TL_RECORD(CreditLine);
};

/// Takes back all or part of an invoice or a counter sale, and tells how the money went back.
struct CreditNote {
    QString id = newId();
    QString number;
    DateTime date = DateTime::now();
    QString by;
    QString originalNumber;  ///< of the credited invoice or receipt
    std::optional<DateTime> originalDate;
    QList<CreditLine> lines;
    double taxRate = 0;
    bool pricesIncludeTax = true;
    QString reason;
    Settlement settlement = Settlement::none;
    QString refundMethod;
    double refundAmount = 0;
    double refundRounding = 0;  ///< refundAmount + refundRounding is what was settled
    double movedToCredit = 0;
    bool storno = false;  ///< numbered in the invoice series

    double lineSum() const { return lineSumOf(lines); }
    Totals totals() const { return Totals::of(pricesIncludeTax, lineSum(), taxRate); }
    double total(const AppSettings& settings) const;  ///< in whole cents, as it counts
    /// What it credits of a line of the document; or only what went back into stock.
    double creditedQty(int line, bool onlyRestocked) const;
    double moneyBack() const { return refundAmount + movedToCredit; }  ///< what the customer got

    // What its reason means for a repair.
    bool isGoodwill() const;  ///< the customer keeps it, for nothing
    bool isNotDone() const;
    bool isOfLines() const;  ///< not only of an amount
    bool takesBack() const;  ///< what was repaired, not only money for it

    TL_RECORD(CreditNote);
};

/// An invoice of a job that was credited in full and so withdrawn, as it stood. See Job::asBilledOn.
struct CreditedInvoice {
    QString number;
    DateTime date = DateTime::now();
    QString creditNoteId;
    int dueDays = 14;
    QList<LineItem> lines;  ///< none in files of earlier versions
    double taxRate = 0;
    bool pricesIncludeTax = true;
    QString combinedInvoiceId;
    std::optional<DateTime> correctedAt, shopCorrectedAt;  ///< as those of Job
    std::optional<DateTime> doneAt;                        ///< the work; the job may be done anew

    TL_RECORD(CreditedInvoice);
};

/// What a credit note belongs to: one of these two.
struct Credited {
    QString jobId = {}, saleId = {};
};

/// What one credit note is to credit; never stored.
struct CreditRequest {
    QString id = newId();           ///< of the note to be; a second request with it credits nothing more
    /// By line index; 0 and less are ignored. All that is left of every line credits whatever is left of the sum.
    QHash<int, double> quantities;
    QSet<int> restock;
    double amount = 0;  ///< a sum including tax to credit as one goodwill line
    QString reason;
    Settlement settlement = Settlement::none;
    QString refundMethod;  ///< empty: as the document was paid
};

TL_RECORD_WRITER(CreditLine);
TL_RECORD_WRITER(CreditNote);
TL_RECORD_WRITER(CreditedInvoice);
