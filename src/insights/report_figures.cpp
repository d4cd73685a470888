#include "insights/report_figures.h"

#include <QSet>

#include "rules/health_score.h"
#include "store/app_store.h"

namespace {

bool hasReport(const Job& job) {
    const auto isTested = [](const CheckResult& check) { return check.status != CheckStatus::notTested; };
    return job.status != JobStatus::cancelled && (!job.lineItems.isEmpty() || std::ranges::any_of(job.checks, isTested));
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

void Figures::followJobs() {
    m_facts.resize(size_t(m_store.jobs().size()));
    m_jobs.follow(m_store.jobs(), [this](int i) {
        const Job& job = m_jobs.at(i);
        m_facts[size_t(i)] = {job.updatedAt, HealthScore::evaluate(job.checks).score, hasReport(job)};
    });
}

std::optional<int> Figures::averageScore() const {
    int sum = 0, count = 0;
    for (const JobFacts& job : m_facts) {
        sum += job.score.value_or(0);
        count += job.score.has_value();
    }
    return count ? std::optional(qRound(double(sum) / count)) : std::nullopt;
}

QStringList Figures::latestReported() const {
    std::vector<std::pair<DateTime, int>> reported;
    for (int i = 0; i < m_jobs.size(); ++i)
        if (const JobFacts& job = m_facts[size_t(i)]; job.hasReport) reported.emplace_back(job.updatedAt, -i);
    const auto end = reported.begin() + std::min<std::ptrdiff_t>(ListedReports + 1, std::ssize(reported));
    std::ranges::partial_sort(reported, end, std::greater());
    QStringList ids;
    for (auto job = reported.begin(); job != end; ++job) ids << m_jobs.at(-job->second).id;
    return ids;
}

const ShopStanding& Figures::standing() {
    if (m_made.standing) return *m_made.standing;
    followJobs();
    QSet<QString> invoices;  // one may be for several jobs
    for (const Job* job : m_store.unpaidJobs()) invoices << job->invoiceNumber;
    return m_made.standing.emplace(ShopStanding{.unpaidInvoices = int(invoices.size()),
                                                .outstanding = m_store.outstanding(),
                                                .owedToCustomers = m_store.owedToCustomers(),
                                                .healthScore = averageScore(),
                                                .reportedJobs = latestReported()});
}
