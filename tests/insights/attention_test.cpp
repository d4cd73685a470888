#include "insights/attention.h"

#include "support/store_fixture.h"

namespace {

struct AttentionTest : StoreTest {};

TEST_F(AttentionTest, followsEveryJobAndTheClock) {
    const DateTime monday = DateTime::local(2026, 3, 2, 12);
    setNow(monday);
    const auto now = [this] { return attentionIn(*store, DateTime::now()); };
    const QString first = store->createJob({}, {}, "Broken").id, second = store->createJob({}, {}, "Broken").id;
    store->editJob(first, [&](Job& job) { job.promisedAt = monday + std::chrono::hours(1); });
    EXPECT_EQ(now().open, 2);
    store->setStatus(second, JobStatus::awaitingApproval);
    EXPECT_EQ(now().quotes, 1);
    store->deleteJob(second);
    EXPECT_EQ(now().open, 1);
    EXPECT_EQ(now().late, 0);
    passTime(std::chrono::hours(2));
    EXPECT_EQ(now().late, 1);
    EXPECT_EQ(now().daysLate, 0);
    passTime(days(1));
    EXPECT_EQ(now().daysLate, 1);
    store->setStatus(first, JobStatus::ready);
    EXPECT_EQ(now().ready, 1);
    EXPECT_EQ(now().late, 0);

    store->addLine(first, {.description = "Labour", .qty = 1, .unitPrice = 10});
    store->issueInvoice(first);
    passTime(days(15));
    EXPECT_EQ(now().overdue, 1);
    store->addPayment(first, {.amount = store->job(first)->balance(store->settings()), .method = "Card"});
    EXPECT_EQ(now().overdue, 0);
}

}  // namespace
