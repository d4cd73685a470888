#pragma once
#include "models/data_file.h"
#include "models/number_series.h"

/// Invoices, receipts and credit notes stand in the same books, where series without a prefix, or with the same one, would
/// meet: no two of them may have the same number.
inline NumberKind booksOf(NumberKind kind) {
    return kind == NumberKind::job || kind == NumberKind::order ? kind : NumberKind::invoice;
}

/// Calls visit(kind, number) for each number that stands on a document.
void eachNumber(const Job& job, auto visit) {
    visit(NumberKind::job, job.number);
    visit(NumberKind::invoice, job.invoiceNumber);
    for (const CreditedInvoice& invoice : job.creditedInvoices) visit(NumberKind::invoice, invoice.number);
    for (const CreditNote& note : job.creditNotes) visit(NumberKind::creditNote, note.number);
}
void eachNumber(const Sale& sale, auto visit) {
    visit(NumberKind::receipt, sale.number);
    for (const CreditNote& note : sale.creditNotes) visit(NumberKind::creditNote, note.number);
}
void eachNumber(const CombinedInvoice& invoice, auto visit) { visit(NumberKind::invoice, invoice.number); }
void eachNumber(const PurchaseOrder& order, auto visit) { visit(NumberKind::order, order.number); }

/// Calls visit(kind, number, owner) for those of all documents; the owner is the id of its record. A combined invoice comes
/// before its jobs, which share its number.
void eachNumber(const ShopData& data, auto visit) {
    const auto of = [&](const auto& documents) {
        for (const auto& document : documents)
            eachNumber(document, [&](NumberKind kind, const QString& number) { visit(kind, number, document.id); });
    };
    of(data.invoices);
    of(data.orders);
    of(data.sales);
    of(data.jobs);
}

/// Tells quickly that no document has a number, without a walk through those of all the years.
class TakenNumbers {
public:
    /// Whether a document has it, or had it in this run.
    bool mayHold(const QString& number, const ShopData& data) {
        follow(data);
        return m_numbers.contains(number);
    }
    void follow(const ShopData& data) {
        follow(m_data.jobs, data.jobs);
        follow(m_data.sales, data.sales);
        follow(m_data.invoices, data.invoices);
        follow(m_data.orders, data.orders);
    }

private:
    template <class T>
    void follow(Records<T>& known, const Records<T>& now) {
        known.follow(now,
                     [&](int i) { eachNumber(now.at(i), [this](NumberKind, const QString& number) { m_numbers << number; }); });
    }

    ShopData m_data;
    QSet<QString> m_numbers;
};
