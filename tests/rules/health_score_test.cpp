#include "rules/health_score.h"

#include <gtest/gtest.h>

namespace {

QList<CheckResult> checks(std::initializer_list<std::pair<CheckStatus, int>> list) {
    QList<CheckResult> result;
    for (const auto& [status, weight] : list) {
        CheckResult check;
        check.status = status;
        check.weight = weight;
        result << check;
    }
    return result;
}

TEST(HealthScore, ScoresAndGrades) {
    using enum CheckStatus;
    const struct {
        QList<CheckResult> checks;
        std::optional<int> score;
        QString grade;
    } cases[] = {
        {checks({}), {}, "Not scored"},
        {checks({{info, 3}, {fail, 0}, {notTested, 5}}), {}, "Not scored"},
        {checks({{pass, 2}, {warn, 1}}), 83, "Good"},
        {checks({{pass, 1}, {warn, 2}}), 67, "Fair"},
        {checks({{pass, 95}, {fail, 5}}), 40, "Poor"},
        {checks({{pass, 95}, {fail, 4}}), 96, "Excellent"},
        {checks({{pass, 2}, {fail, 5}}), 29, "Poor"},
        {checks({{pass, 1}, {notTested, 1}, {notTested, 1}}), 100, "Provisional"},
        {checks({{pass, 1}, {warn, 1}, {notTested, 1}, {notTested, 1}}), 75, "Good"},
    };
    for (const auto& c : cases) {
        const HealthReport report = HealthScore::evaluate(c.checks);
        EXPECT_EQ(report.score, c.score);
        EXPECT_EQ(report.grade(), c.grade);
    }
}

}  // namespace
