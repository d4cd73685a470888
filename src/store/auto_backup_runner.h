#pragma once
#include <QCoroTask>
#include <QTimer>
#include <functional>

#include "util/date_time.h"

class AppStore;

enum class AutoBackupResult { notDue, done, doneWithoutCopy, failed };

/// Backs the shop up once a day or a week, when something has changed: into the
/// backups folder, where the newest seven stay, and into a second folder if the
/// user chose one. Later backups never push out one that held far more, nor the last one of another shop.
/// A copy that was missed is made once its folder is there.
class AutoBackupRunner {
public:
    using Folder = std::function<QString()>;
    explicit AutoBackupRunner(AppStore& store);  ///< with the folders of store/folders.h
    AutoBackupRunner(AppStore& store, Folder backups, Folder copies);

    void start();  ///< looks after 20 seconds, then every hour
    void stop();   ///< a backup that is being written goes on
    QCoro::Task<AutoBackupResult> runIfDue();
    /// The day's work is done: it shall be in a backup, too, where there is one every day.
    QCoro::Task<AutoBackupResult> endDay();
    QCoro::Task<> completeCopy();
    bool isDue(DateTime now) const;

private:
    std::optional<DateTime> lastAt(DateTime now) const;
    bool hasNews(DateTime now) const;
    QCoro::Task<AutoBackupResult> run(DateTime now);

    AppStore& m_store;
    const Folder m_backups, m_copies;
    QTimer m_first, m_hourly;
    bool m_running = false;
};
