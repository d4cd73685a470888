#include "insights/monthly_reports.h"

#include "models/number_series.h"
#include "store/app_store.h"

namespace {

/// All that a report is made of beside what has a time of its own, without what each check-in, each backup and whoever chooses
/// or saves a view changes.
ShopData restOf(const AppStore& store) {
    ShopData rest;
    rest.settings = store.settings();
    for (const NumberSeries& series : numberSeries) rest.settings.*series.next = 0;
    rest.settings.checkInDraft.clear();
    rest.settings.reportViews.clear();
    rest.settings.staff.clear();
    rest.settings.lastBackupAt = rest.settings.lastAutoBackupAt = {};
    rest.usedDevices = store.usedDevices();
    return rest;
}

bool isSame(const ShopData& a, const ShopData& b) {
    return a.settings == b.settings && a.usedDevices.isSameAs(b.usedDevices);
}

Span timesOf(const Purchase& purchase) { return {purchase.date.micros(), purchase.date.micros()}; }
Span timesOf(const GiftCard& card) { return {card.issuedAt.micros(), card.issuedAt.micros()}; }

}  // namespace

void MonthlyReports::forget(Span times) {
    std::erase_if(m_reports, [&](const auto& month) {
        const BusinessReport& report = month.second;
        return times.first < report.to.micros() && times.last >= report.from.micros();
    });
}

template <class T>
void MonthlyReports::follow(Dated<T>& known, const Records<T>& now) {
    for (size_t gone = size_t(now.size()); gone < known.times.size(); ++gone) forget(known.times[gone]);
    known.times.resize(size_t(now.size()), noTime);
    known.records.follow(now, [&](int place) {
        Span& times = known.times[size_t(place)];
        forget(times);
        forget(times = timesOf(now.at(place)));
    });
}

void MonthlyReports::follow(const ShopData& shop) {
    follow(m_jobs, shop.jobs);
    follow(m_sales, shop.sales);
    follow(m_purchases, shop.purchases);
    follow(m_giftCards, shop.giftCards);
}

QList<BusinessReport> MonthlyReports::of(const AppStore& store, DateTime date, int n) {
    store.require(Permission::reports);
    if (ShopData rest = restOf(store); !isSame(m_rest, rest)) {
        m_reports.clear();
        m_rest = std::move(rest);
    }
    follow(store.data());

    QList<BusinessReport> months;
    for (int ago = n - 1; ago >= 0; --ago) {
        const DateTime from = DateTime::local(date.year(), date.month() - ago);
        auto month = m_reports.find(from);
        if (month == m_reports.end()) {
            const DateTime to = DateTime::local(date.year(), date.month() - ago + 1);
            month = m_reports.emplace(from, BusinessReport::build(store, from, to)).first;
        }
        months << month->second;
    }
    return months;
}
