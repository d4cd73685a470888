#include "store/timeline.h"

#include <algorithm>

#include "store/app_store.h"

namespace {

const DateTime kEver = DateTime::fromMicros(std::numeric_limits<qint64>::max());

class SpanBuilder {
public:
    explicit SpanBuilder(DateTime at) : m_span{at.micros(), at.micros()} {}
    SpanBuilder& operator<<(DateTime at) {
        m_span = {std::min(m_span.first, at.micros()), std::max(m_span.last, at.micros())};
        return *this;
    }
    SpanBuilder& operator<<(std::optional<DateTime> at) { return at ? *this << *at : *this; }
    Span span() const { return m_span; }

private:
    Span m_span;
};

}  // namespace

Span timesOf(const Job& job) {
    SpanBuilder dates(job.createdAt);
    dates << job.updatedAt << job.readyAt << job.completedAt << job.cancelledAt << job.invoiceDate << job.promisedAt
          << job.pickupAt;
    for (const Payment& payment : job.payments) dates << payment.at;
    for (const CreditNote& note : job.creditNotes) dates << note.date;
    for (const CreditedInvoice& invoice : job.creditedInvoices) dates << invoice.date;
    return dates.span();
}

Span timesOf(const Sale& sale) {
    SpanBuilder dates(sale.at);
    dates << sale.voidedAt;
    for (const CreditNote& note : sale.creditNotes) dates << note.date;
    return dates.span();
}

Span spanOf(const Job& job, const AppSettings& settings) {
    const bool isSettled = !job.isUnpaid(settings) && job.owedBack(settings) <= 0;
    if (isOpen(job.status) || !isSettled) return {std::numeric_limits<qint64>::min(), kEver.micros()};
    return timesOf(job);
}

Span spanOf(const Sale& sale, const AppSettings&) { return timesOf(sale); }

QList<const Job*> AppStore::jobsIn(DateTime from, DateTime to) const {
    // What a job without terms of its own owes goes by these.
    const std::tuple terms(settings().taxRate, settings().pricesIncludeTax, settings().currencyDecimals);
    if (std::exchange(m_jobTerms, terms) != terms) m_jobTimes.forget();
    return m_jobTimes.in(jobs(), from, to, settings());
}

QList<const Job*> AppStore::currentJobs() const { return jobsIn(kEver, kEver); }

QList<const Sale*> AppStore::salesIn(DateTime from, DateTime to) const { return m_saleTimes.in(sales(), from, to, settings()); }
