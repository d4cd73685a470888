#include "insights/attention.h"

#include <QSet>

#include "insights/today_jobs.h"

namespace {

bool isOverdue(const Job& job, const AppSettings& settings, DateTime now) {
    return job.status != JobStatus::cancelled && job.isOverdue(settings, now);
}

enum Standing : quint8 { Open = 1, Late = 2, DaysLate = 4, Quoted = 8, Ready = 16, Overdue = 32, OwedBack = 64 };

quint8 standingOf(const Job& job, const AppSettings& settings, DateTime now) {
    const bool late = job.isLate(now);
    return quint8((isOpen(job.status) ? Open : 0) | (late ? Late : 0) | (late && *job.promisedAt < now.startOfDay() ? DaysLate : 0) |
                  (job.waitsForCustomer() ? Quoted : 0) | (job.status == JobStatus::ready ? Ready : 0) |
                  (isOverdue(job, settings, now) ? Overdue : 0) | (keepsMoney(job, settings) ? OwedBack : 0));
}

/// Remembers how each job stands: a look at 100,000 of them takes longer than a frame.
class Standings {
public:
    const std::vector<quint8>& of(const AppStore& store, DateTime now) {
        const Records<Job>& jobs = store.jobs();
        const bool isOld = now < m_judged || now - m_judged >= std::chrono::minutes(1);
        const int known = isOld ? 0 : std::min(jobs.size(), m_jobs.size());
        bool isSame = !isOld && jobs.size() == m_jobs.size();
        if (isOld) m_judged = now;
        m_standings.resize(size_t(jobs.size()));
        for (int i = 0; i < jobs.size(); ++i) {
            if (i < known && &jobs.at(i) == &m_jobs.at(i)) continue;
            m_standings[size_t(i)] = standingOf(jobs.at(i), store.settings(), now);
            isSame = false;
        }
        if (!isSame) m_jobs = jobs;
        return m_standings;
    }

private:
    Records<Job> m_jobs;  // a record that a copy holds is never changed in place
    std::vector<quint8> m_standings;
    DateTime m_judged;
};

}  // namespace

Attention attentionIn(const AppStore& store, DateTime now) {
    static Standings standings;
    Attention all{.lowStock = int(store.lowStock().size())};
    QSet<QString> invoices;  // one may be for several jobs
    int place = 0;
    for (const quint8 standing : standings.of(store, now)) {
        all.open += bool(standing & Open);
        all.late += bool(standing & Late);
        all.daysLate += bool(standing & DaysLate);
        all.quotes += bool(standing & Quoted);
        all.ready += bool(standing & Ready);
        all.owedBack += bool(standing & OwedBack);
        if (standing & Overdue) invoices << store.jobs().at(place).invoiceNumber;
        ++place;
    }
    all.overdue = int(invoices.size());
    return all;
}

bool needsAttention(const Job& job, const AppSettings& settings, DateTime now) {
    return job.isLate(now) || job.daysWaiting(now) >= LongWait ||
           (job.waitsForCustomer() && job.quoteExpired(settings, now)) || isOverdue(job, settings, now) ||
           keepsMoney(job, settings);
}
