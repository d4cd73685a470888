#pragma once
#include "models/data_file.h"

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
