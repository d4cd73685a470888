#include "rules/health_score.h"

#include <algorithm>
#include <cmath>

#include "l10n/l10n.h"

namespace {
constexpr int criticalWeight = 5;
}  // namespace

HealthLevel HealthScore::levelOf(int score) {
    if (score >= 85) return HealthLevel::excellent;
    if (score >= 70) return HealthLevel::good;
    return score >= 50 ? HealthLevel::fair : HealthLevel::poor;
}

HealthReport HealthScore::evaluate(const QList<CheckResult>& checks) {
    HealthReport report;
    double earned = 0, total = 0;
    const auto count = [&](int& counter, const CheckResult& check, double share) {
        ++counter;
        total += check.weight;
        earned += check.weight * share;
    };
    for (const CheckResult& check : checks) {
        if (check.weight < 1) continue;
        switch (check.status) {
            case CheckStatus::pass:
                count(report.passed, check, 1);
                break;
            case CheckStatus::warn:
                count(report.warned, check, 0.5);
                break;
            case CheckStatus::fail:
                count(report.failed, check, 0);
                report.critical |= check.weight >= criticalWeight;
                break;
            case CheckStatus::notTested:
                ++report.untested;
                break;
            case CheckStatus::info:
                break;
        }
    }
    if (total > 0) report.score = int(std::round(100 * earned / total));
    if (report.critical) report.score = std::min(*report.score, bestCriticalScore);
    return report;
}

QString HealthReport::grade() const {
    if (!score) return TL_TEXT("Not scored");
    if (provisional()) return TL_TEXT("Provisional");
    switch (HealthScore::levelOf(*score)) {
        case HealthLevel::excellent:
            return TL_TEXT("Excellent");
        case HealthLevel::good:
            return TL_TEXT("Good");
        case HealthLevel::fair:
            return TL_TEXT("Fair");
        case HealthLevel::poor:
            break;
    }
    return TL_TEXT("Poor");
}
