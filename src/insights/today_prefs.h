#pragma once
#include <optional>

#include "models/enums.h"

class AppStore;
struct AppSettings;

/// What this PC remembers for the Today page, beside the data file: the counter PC
/// and the workshop PC of one shop may show different pages.
class TodayPrefs {
public:
    static TodayPrefs& current(const AppStore& store);
    static QString fileFor(const QString& folder, const QString& pcId);

    std::optional<TodayView> view;  ///< none until someone chose
    QString seenVersion;            ///< whose release notes were last seen here

    void save() const;

private:
    QString m_file;
};

/// The page to show now: the signed-in person's while the staff lock is in force, else this PC's.
TodayView resolveTodayView(const AppStore& store);
void setTodayView(AppStore& store, TodayView view);

enum class StartStep { shop, device, printed, backup, customers };

struct GettingStarted {
    StartStep step;
    QString label;
    QString hint;
    bool done;
};

/// The first steps of a new shop, in their order.
QList<GettingStarted> gettingStarted(const AppStore& store);
bool gettingStartedVisible(const AppStore& store);
void showGettingStartedAgain(AppSettings& settings);
