#include "support/chance.h"
#include "support/store_fixture.h"
#include "util/numbers.h"

namespace {

class Lookups : public StoreTest, protected Chance {};

/// However the lists change, they find what a walk over all records would.
TEST_F(Lookups, FindWhatBelongsToARecordAndToATime) {
    const DateTime start = DateTime::local(2026, 3, 2, 9);
    const QStringList people{"anna", "bo", "clara"};
    for (int step = 0; step < 400; ++step) {
        setNow(start + std::chrono::hours(step * 7));
        const QString job = oneOf(store->jobs()).id, person = people[below(3)];
        const int what = below(10);
        if (what < 4)
            store->createJob(person, {}, "Broken");
        else if (what < 6)
            store->deleteJob(job);
        else if (what < 8)
            store->editJob(job, [&](Job& edited) { edited.customerId = person; });
        else
            store->setStatus(job, oneOf({JobStatus::ready, JobStatus::collected, JobStatus::cancelled}));
        const QString phone = oneOf({"20 30 40 50", "+45 20304050", "60 70 80 90", ""});
        if (maybe(30)) store->upsertCustomer({.id = people[below(3)], .phone = phone});

        const DateTime from = start + days(below(100)), to = from + days(1 + below(30));
        const QList<const Job*> inTime = store->jobsIn(from, to), current = store->currentJobs();
        QMap<QString, int> jobsOf;
        for (const Job& each : store->jobs()) {
            ++jobsOf[each.customerId];
            const auto isIn = [&](std::optional<DateTime> at) { return at && *at >= from && *at < to; };
            if (isIn(each.createdAt) || isIn(each.completedAt) || isIn(each.cancelledAt))
                ASSERT_TRUE(inTime.contains(&each)) << step;
            ASSERT_EQ(current.contains(&each), isOpen(each.status)) << step;
        }
        const auto hasPhone = [&](const Customer& who) {
            return !phone.isEmpty() && digitsOf(who.phone).endsWith(digitsOf(phone).right(8));
        };
        const Customer* theirs = store->similarCustomers({.phone = phone}).value(0);
        ASSERT_EQ(theirs != nullptr, std::ranges::any_of(store->customers(), hasPhone)) << step;
        ASSERT_TRUE(!theirs || hasPhone(*theirs)) << step;
        ASSERT_TRUE(store->jobsOfCustomer({}).isEmpty()) << step;
        for (const QString& each : people) ASSERT_EQ(store->jobsOfCustomer(each).size(), jobsOf.value(each)) << step;
    }
}

}  // namespace
