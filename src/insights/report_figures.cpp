#include "insights/report_figures.h"

#include <QSet>

#include "rules/health_score.h"
#include "store/app_store.h"

namespace {

bool hasReport(const Job& job) {
    const auto isTested = [](const CheckResult& check) { return check.status != CheckStatus::notTested; };
    return job.status != JobStatus::cancelled && (!job.lineItems.isEmpty() || std::ranges::any_of(job.checks, isTested));
}

std::optional<int> averageScore(const AppStore& store) {
    int sum = 0, count = 0;
    for (const Job& job : store.jobs()) {
        if (job.checks.isEmpty()) continue;
        const std::optional<int> score = HealthScore::evaluate(job.checks).score;
        if (!score) continue;
        sum += *score;
        ++count;
    }
    return count ? std::optional(qRound(double(sum) / count)) : std::nullopt;
}

ShopStanding standingOf(const AppStore& store) {
    QSet<QString> invoices;  // one may be for several jobs
    for (const Job* job : store.unpaidJobs()) invoices << job->invoiceNumber;
    ShopStanding standing{.unpaidInvoices = int(invoices.size()),
                          .outstanding = store.outstanding(),
                          .owedToCustomers = store.owedToCustomers(),
                          .healthScore = averageScore(store)};
    for (const Job* job : store.jobsByUpdated())
        if (hasReport(*job)) standing.reportedJobs << job->id;
    return standing;
}

}  // namespace

void Figures::forget() { m_made = {}; }

const BusinessReport& Figures::report(const Period& period) {
    return m_made.report.of({period.from, period.to}, [&] { return BusinessReport::build(m_store, period.from, period.to); });
}

const QList<BusinessReport>& Figures::months(const Period& period) {
    const DateTime lastDay = period.to.dayAfter(-1);
    const DateTime month = DateTime::local(lastDay.year(), lastDay.month());
    return m_made.months.of(month, [&] { return BusinessReport::monthly(m_store, month, 12); });
}

const QList<RankedRow>& Figures::ranking(const Period& period, BreakdownBy by, Measure measure) {
    return m_made.ranking.of({{period.from, period.to}, by, measure},
                             [&] { return breakdown(m_store, period.from, period.to, by, measure); });
}

const ShopStanding& Figures::standing() {
    if (!m_made.standing) m_made.standing = standingOf(m_store);
    return *m_made.standing;
}
