#include "insights/report_figures.h"

#include "insights/attention.h"
#include "rules/health_score.h"
#include "store/app_store.h"

namespace {

bool hasReport(const Job& job) {
    const auto isTested = [](const CheckResult& check) { return check.status != CheckStatus::notTested; };
    return job.status != JobStatus::cancelled && (!job.lineItems.isEmpty() || std::ranges::any_of(job.checks, isTested));
}

}  // namespace

void Figures::follow(const AppStore& store) {
    m_store = &store;
    m_made = {};
}

const BusinessReport& Figures::report(const Period& period) {
    return m_made.report.of(period, [&] { return BusinessReport::build(*m_store, period.from, period.to); });
}

QList<BusinessReport> Figures::months(const Period& period) {
    const DateTime lastDay = period.to.dayAfter(-1);
    return m_months.of(*m_store, lastDay, 12);
}

const QList<RankedRow>& Figures::ranking(const Period& period, BreakdownBy by, Measure measure) {
    return m_made.ranking.of({period, by, measure}, [&] { return breakdown(*m_store, period.from, period.to, by, measure); });
}

void Figures::follow(const ShopData& shop) {
    follow(shop.jobs);
    m_byUpdated.of(m_jobs);
    m_months.follow(shop);
}

void Figures::follow(const Records<Job>& jobs) {
    m_facts.resize(size_t(jobs.size()));
    m_jobs.follow(jobs, [this](int i) {
        const Job& job = m_jobs.at(i);
        m_facts[size_t(i)] = {HealthScore::evaluate(job.checks).score, hasReport(job)};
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

QStringList Figures::latestReported() {
    QStringList ids;
    for (const int place : m_byUpdated.of(m_jobs)) {
        if (ids.size() > ListedReports) break;
        if (m_facts[size_t(place)].hasReport) ids << m_jobs.at(place).id;
    }
    return ids;
}

const ShopStanding& Figures::standing() {
    if (m_made.standing) return *m_made.standing;
    follow(m_store->jobs());
    return m_made.standing.emplace(ShopStanding{.unpaidInvoices = int(unpaidInvoices(*m_store).size()),
                                                .outstanding = m_store->outstanding(),
                                                .owedToCustomers = m_store->owedToCustomers(),
                                                .healthScore = averageScore(),
                                                .reportedJobs = latestReported()});
}
