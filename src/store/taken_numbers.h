#pragma once
#include "models/data_file.h"
#include "models/number_series.h"

/// Invoices, receipts and credit notes stand in the same books, where series without a prefix, or with the same one, would
/// meet: no two of them may have the same number.
inline NumberKind booksOf(NumberKind kind) {
    return kind == NumberKind::job || kind == NumberKind::order ? kind : NumberKind::invoice;
}

/// Calls visit(kind, number, owner) for each number of a document; the owner is the id of its record. A combined invoice comes
/// before its jobs, which share its number.
template <class Visit>
void eachNumber(const ShopData& data, Visit visit) {
    const auto records = [&](NumberKind kind, const auto& list) {
        for (const auto& record : list) visit(kind, record.number, record.id);
    };
    const auto parts = [&](NumberKind kind, const auto& list, const QString& owner) {
        for (const auto& part : list) visit(kind, part.number, owner);
    };
    records(NumberKind::invoice, data.invoices);
    records(NumberKind::order, data.orders);
    records(NumberKind::receipt, data.sales);
    records(NumberKind::job, data.jobs);
    for (const Sale& sale : data.sales) parts(NumberKind::creditNote, sale.creditNotes, sale.id);
    for (const Job& job : data.jobs) {
        visit(NumberKind::invoice, job.invoiceNumber, job.id);
        parts(NumberKind::invoice, job.creditedInvoices, job.id);
        parts(NumberKind::creditNote, job.creditNotes, job.id);
    }
}

/// Tells quickly that no document has a number, without a walk through those of all the years.
class TakenNumbers {
public:
    /// Whether a document has it, or had it in this run.
    bool mayHold(const QString& number, const ShopData& data) {
        const auto add = [this](const auto& record) { m_numbers << record.number; };
        follow(m_data.jobs, data.jobs, [this](const Job& job) {
            for (const QString& each : job.numbers()) m_numbers << each;
        });
        follow(m_data.sales, data.sales, [&](const Sale& sale) {
            add(sale);
            for (const CreditNote& note : sale.creditNotes) add(note);
        });
        follow(m_data.invoices, data.invoices, add);
        follow(m_data.orders, data.orders, add);
        return m_numbers.contains(number);
    }

private:
    template <class T, class Add>
    static void follow(Records<T>& known, const Records<T>& now, Add add) {
        known.follow(now, [&](int i) { add(now.at(i)); });
    }

    ShopData m_data;
    QSet<QString> m_numbers;
};
