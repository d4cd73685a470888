#pragma once
#include "insights/breakdown.h"
#include "insights/monthly_reports.h"
#include "models/record_search.h"

/// What was last made, for as long as it is asked for with the same key.
template <class Key, class Value>
class Latest {
public:
    template <class Make>
    const Value& of(Key key, Make make) {
        if (!m_value || m_key != key) {
            m_value = make();
            m_key = std::move(key);
        }
        return *m_value;
    }

private:
    Key m_key{};
    std::optional<Value> m_value;
};

/// How the shop stands at this moment, whatever period is looked at.
struct ShopStanding {
    int unpaidInvoices = 0;
    double outstanding = 0;
    double owedToCustomers = 0;
    std::optional<int> healthScore;  ///< the average of all jobs
    QStringList reportedJobs;        ///< the latest with something for a service report, last changed first
};
constexpr int ListedReports = 50;  ///< one more tells that there are others

/// The figures of the Reports page. Each is made when it is first shown and kept until the data or the
/// question changes: in a large shop they take longer than a page may take to be rebuilt. What is made of all the jobs or
/// of a whole year is only brought up to date.
class Figures {
public:
    explicit Figures(const AppStore& store) { follow(store); }
    void follow(const AppStore& store);  ///< its data changed
    void follow(const ShopData& shop);   ///< has a worker look at all jobs and sales, before they are asked for

    const BusinessReport& report(const Period& period);
    /// The twelve months that end with the period's last day, oldest first.
    QList<BusinessReport> months(const Period& period);
    const QList<RankedRow>& ranking(const Period& period, BreakdownBy by, Measure measure);
    const ShopStanding& standing();

private:
    struct Made {
        Latest<Period, BusinessReport> report;
        Latest<std::tuple<Period, BreakdownBy, Measure>, QList<RankedRow>> ranking;
        std::optional<ShopStanding> standing;
    };

    /// Of a job, for as long as it doesn't change.
    struct JobFacts {
        std::optional<int> score;
        bool hasReport = false;
    };
    void follow(const Records<Job>& jobs);
    std::optional<int> averageScore() const;
    QStringList latestReported();

    const AppStore* m_store;
    Made m_made;
    MonthlyReports m_months;
    Records<Job> m_jobs;
    std::vector<JobFacts> m_facts;  ///< by the job's place
    SortedPlaces<Job, DateTime, std::greater<>> m_byUpdated{&Job::updatedAt};
};
