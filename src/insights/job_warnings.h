#pragma once
#include <QList>
#include <QString>
#include <optional>

class AppStore;
struct AppSettings;
struct Job;
struct LineItem;

enum class WarningKind { untold, belowCost, lowMargin, warrantyReturn, deposit };

/// Something about a job that the counter should see before going on.
struct JobWarning {
    WarningKind kind;
    QString text;   ///< translated
    QString jobId;  ///< the earlier job of a warranty return

    /// Costs and margins are only for those who may see reports.
    bool showsCosts() const { return kind == WarningKind::belowCost || kind == WarningKind::lowMargin; }
};

QList<JobWarning> jobWarnings(const Job& job, const AppStore& store);

/// Before tax.
bool isBelowCost(const LineItem& line, const Job& job, const AppSettings& settings);
struct Margin {
    double cost = 0, amount = 0;
    std::optional<double> percent = {};  ///< of the price; none without one
    bool isTooLow = false;               ///< for the shop's rule
};
Margin marginOf(const Job& job, const AppSettings& settings);

/// For a repair that became dearer than what the customer said yes to.
QString dearerText(const Job& job, const AppSettings& settings);
/// For one whose price changed since the quote was sent; empty: it is the same.
QString changedQuoteText(const Job& job, const AppSettings& settings);

/// The deposit to ask for, a whole amount; none when the shop's rule doesn't ask for one.
std::optional<double> depositFor(const Job& job, const AppSettings& settings);
