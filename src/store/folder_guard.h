#pragma once
#include <QFile>

#include "models/number_series.h"

struct ShopData;

/// The next numbers that a run gives out. What it gave out already is on paper, so whoever goes on with the
/// data must not give it out again, also when that run's last save never came.
struct GivenNumbers {
    QString session;  ///< empty: none was ever given out
    int write = 0;    ///< the first save of that session that holds them
    Counters next{};

    bool areIn(const QString& writeId) const;
};

/// The id of one save of one run.
QString writeIdOf(const QString& session, int write);

/// While one lives, no other run of the program gets one for the same folder. What a run finds out
/// is still true when it acts on it. For moments only: the others wait.
class FolderGuard {
public:
    explicit FolderGuard(const QString& folder);  ///< throws FileError

    GivenNumbers givenNumbers();
    Counters nextAfterOthers(const QString& session);  ///< than this one; zeros where it has noted its own since
    void note(const GivenNumbers& numbers);  ///< throws FileError

private:
    QFile m_file;
};

/// After a load by the run that holds the lock: numbers that were given out without being saved count as used, whoever
/// gave them out. True when there were any: then the data file does not know them yet.
bool takeOverNumbers(FolderGuard& guard, ShopData& loaded, const QString& session, int write);
