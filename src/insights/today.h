#pragma once
#include <array>
#include <optional>
#include <variant>

#include "models/appointment.h"
#include "models/job.h"
#include "models/stock.h"
#include "models/time_entry.h"
#include "store/overdrawn.h"

class AppStore;

// What the first page shows: what needs attention now, a few figures, the benches
// and the day. It is made anew for every rebuild, and its pointers are good only
// until the store next changes.

enum class NeedKind { untold, late, readyLong, quoteExpired, owedBack, unpaid };
enum class BackupProblem { failed, copyMissed };
enum class DeltaTone { bad, warn, neutral };
enum class ReadyTone { due, paid, long_ };
enum class BenchAction { take, sendQuote, markReady, open };

/// A figure for the top of the page.
struct Headline {
    QString label;
    QString value;
    QString delta;  ///< the small line below; empty: none
    DeltaTone tone = DeltaTone::neutral;
    QString jobs = {};  ///< the list that tells more, such as "late"; none: the reports do
};

struct Need {
    NeedKind kind;
    const Job* job;
    QString customer;
    QString device;
    QString detail;
};

struct Stage {
    QString label;
    int count;
    JobStatus status;
};

/// A ready job waiting for its customer.
struct ReadyTile {
    const Job* job;
    QString customer;
    QString device;
    int days;
    double due;  ///< never negative
    ReadyTone tone;
};

struct BenchJob {
    const Job* job;
    QString device;
    QString title;
    int step;            ///< 1 to 4
    BenchAction action;  ///< the next thing to do with it
};

/// Something that happens today.
struct CheckItem {
    DateTime at;
    QString title;
    QString subtitle;
    bool done;
    std::variant<const Job*, const PurchaseOrder*, const TodayNote*> source;
};

using DayValues = std::array<double, 14>;  ///< one a day, oldest first

struct TodayModel {
    std::optional<BackupProblem> backupProblem;
    TodayView view = TodayView::owner;
    QList<Headline> headlines;
    QList<Overdrawn> overdrawn;
    QList<Need> needs;  ///< the first four
    int moreNeeds = 0;
    std::optional<DayValues> moneyIn;  ///< up to today; none without the right to see reports
    std::optional<DayValues> moneyInWeekBefore;
    QList<Stage> stages;
    std::optional<double> daysToReady;  ///< on average this month
    int lateThisMonth = 0;
    QList<ReadyTile> readyTiles;  ///< longest waiting first
    QList<BenchJob> benches;      ///< one for each technician
    std::optional<BenchJob> myBench;
    QList<BenchJob> myQueue;
    QList<BenchJob> unassigned;
    QList<const Job*> awaitingAnswer;  ///< longest waiting first
    int dueOrLate = 0;
    QList<CheckItem> dayList;
    QList<const ActivityEntry*> activity;  ///< newest first
};

/// `me` is the acting person's name.
TodayModel buildToday(const AppStore& store, const QString& me, DateTime now, TodayView view);
std::optional<BackupProblem> backupProblem(const AppStore& store);
/// Repairs made ready on each of the days that end `ago` days before now.
DayValues repairsByDay(const AppStore& store, DateTime now, int ago);
