#include "insights/job_warnings.h"

#include "support/store_fixture.h"

namespace {

using JobWarnings = StoreTest;

TEST_F(JobWarnings, JobsWarnBeforeTheyLoseMoney) {
    store->updateSettings([](AppSettings& settings) {
        settings.taxRate = 25;
        settings.minMarginPercent = 30;
        settings.depositAbove = 200;
        settings.depositPercent = 20;
    });
    const auto warnings = [&](double price, double cost) {
        const QString id = store->createJob({}, {}, "Broken").id;
        store->addLine(id, {.description = "Screen", .qty = 1, .unitPrice = price, .unitCost = cost});
        QList<WarningKind> kinds;
        for (const JobWarning& warning : jobWarnings(*store->job(id), *store)) kinds << warning.kind;
        return kinds;
    };
    using enum WarningKind;
    EXPECT_EQ(warnings(125, 70), QList<WarningKind>{});
    EXPECT_EQ(warnings(125, 75), QList{lowMargin});
    EXPECT_EQ(warnings(125, 100.01), (QList{belowCost, lowMargin}));
    EXPECT_EQ(warnings(200, 0), QList{deposit});

    const QString id = store->createJob({}, {}, "Broken").id;
    store->addLine(id, {.description = "Screen", .qty = 1, .unitPrice = 512.5});
    EXPECT_EQ(depositFor(*store->job(id), store->settings()), 103);
    store->addPayment(id, {.amount = 0.01, .method = "Card"});
    EXPECT_FALSE(depositFor(*store->job(id), store->settings()));
}

}  // namespace
