#pragma once
#include <QList>
#include <QString>
#include <optional>

#include "models/job_parts.h"

/// What the checks of a device say about its health.
struct HealthReport {
    std::optional<int> score;  ///< 0 to 100; none when no tested check has a weight
    int passed = 0, warned = 0, failed = 0, untested = 0;
    bool critical = false;  ///< a check of the highest weight failed

    /// More was left untested than tested.
    bool provisional() const { return score && untested > passed + warned + failed; }
    QString grade() const;  ///< an English source text
};

enum class HealthLevel { poor, fair, good, excellent };

class HealthScore {
public:
    /// What a score comes to; its colours go by this too.
    static HealthLevel levelOf(int score);
    /// No device with a failed critical check scores higher.
    static constexpr int bestCriticalScore = 40;
    static HealthReport evaluate(const QList<CheckResult>& checks);
};
