#pragma once
#include "insights/today.h"
#include "store/app_store.h"

/// The jobs that the Today model is about, sorted out in one walk over those of the month and all that go on.
struct TodayJobs {
    TodayJobs(const AppStore& store, const QString& me, DateTime now);

    const AppStore& store;
    const QString me;
    const DateTime now, today, tomorrow;

    QList<const Job*> onTheGo;         ///< before ready, last updated first
    QList<const Job*> mine;            ///< those of them that are this person's
    QList<const Job*> ready;           ///< longest waiting first
    QList<const Job*> awaitingAnswer;  ///< longest waiting first
    QList<const Job*> expiredQuotes;
    QList<const Job*> untold;   ///< no message reached their customer
    QList<const Job*> overdue;  ///< invoices, earliest due first
    QList<const Job*> owedBack;
    QList<const Job*> promisedToday, pickupsToday;
    std::array<int, 5> stages{};  ///< open jobs by step
    std::optional<double> daysToReady;
    int lateThisMonth = 0;

    bool isToday(std::optional<DateTime> at) const { return at && *at >= today && *at < tomorrow; }
    bool isMine(const Job& job) const { return job.technician == me; }
    QString customerName(const Job& job) const;
    QString deviceTitle(const Job& job) const;
};

bool isOnTheGo(const Job& job);  ///< not ready yet
int benchStep(const Job& job);   ///< how far its repair has come, from 1 to 4
/// Its repair goes on, and its customer has nothing to answer.
bool awaitsReady(const Job& job);
/// Nobody looks at a closed job any more, and its customer still gets money back.
bool keepsMoney(const Job& job, const AppStore& store);
constexpr int LongWait = 30;  ///< days after which a ready job counts as forgotten

// The lists of the model (today_lists.cpp).
QList<ReadyTile> readyTiles(const TodayJobs& jobs);
BenchJob benchJob(const TodayJobs& jobs, const Job& job);
QList<BenchJob> benches(const TodayJobs& jobs);
QList<BenchJob> myQueue(const TodayJobs& jobs);
QList<BenchJob> unassigned(const TodayJobs& jobs);
QList<CheckItem> dayList(const TodayJobs& jobs);
QList<const ActivityEntry*> latestActivity(const TodayJobs& jobs);
