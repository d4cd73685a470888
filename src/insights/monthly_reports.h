#pragma once
#include <map>

#include "insights/business_report.h"
#include "models/data_file.h"
#include "store/timeline.h"

/// The reports of calendar months. Each is kept until something changes that counts in its month, also from one look at them
/// to the next: those of a year are made of twenty thousand records.
class MonthlyReports {
public:
    /// One report for each of n months, oldest first; the last is that of `date`.
    QList<BusinessReport> of(const AppStore& store, DateTime date, int n);
    void follow(const ShopData& shop);  ///< looks at what changed now rather than with the next call

private:
    /// Records that count at moments of their own.
    template <class T>
    struct Dated {
        Records<T> records;
        std::vector<Span> times;  ///< by place
    };
    template <class T>
    void follow(Dated<T>& known, const Records<T>& now);
    void forget(Span times);

    std::map<DateTime, BusinessReport> m_reports;  ///< by the first moment of the month
    Dated<Job> m_jobs;
    Dated<Sale> m_sales;
    Dated<Purchase> m_purchases;
    Dated<GiftCard> m_giftCards;
    ShopData m_rest;  ///< what counts in any month
};
