#include "store/member_client.h"
#include "support/store_fixture.h"
#include "util/json_writer.h"

namespace {

/// Gives out no numbers, so that whatever makes a document fails on its way.
class NoNumbers : public MemberClient {
public:
    QString nextTempNumber() override { throw ShopError("No number now."); }
    bool mainReachable() const override { return true; }
};

class StoreSteps : public StoreTest {
protected:
    StoreSteps() {
        store->upsertCustomer(anna);
        store->upsertDevice(phone);
        store->upsertDevice(tablet);
    }
    QString jobToCollect() {
        const QString id = store->createJob(anna.id, phone.id, "Battery").id;
        store->addLine(id, {.description = "Labour", .qty = 1, .unitPrice = 100});
        return id;
    }
    QByteArray contents() const {
        JsonWriter out;
        writeShopData(out, store->data());
        return out.take();
    }

    const Customer anna{.name = "Anna", .phone = "12345678", .credit = 40};
    const Device phone{.customerId = anna.id, .model = "Pocket 5"}, tablet{.customerId = anna.id, .model = "Slate"};
};

TEST_F(StoreSteps, LeaveNothingBehindWhenOneFails) {
    const QString visit = store->addAppointment(DateTime::now(), anna.id, phone.id, 30, "Screen").id;
    const SelfCheckIn atTablet{.name = "Carl", .phone = "5"};
    store->addSelfCheckIn(atTablet);
    const QString job = jobToCollect(), byPost = jobToCollect();
    const QString used = store->buyInDevice(tablet.id, "Passport", "Cash", anna.id, 0, 50).id;
    const Payment payment{.amount = 100, .method = "Card"};
    const Customer ben{.name = "Ben", .phone = "87654321"};
    const Device watch{.model = "Watch"};

    struct Case {
        const char* what;
        std::function<void()> operation;
        bool succeedsLater = true;
    };
    const Case cases[] = {
        {"check-in", [&] { store->checkIn(ben, watch, {.problem = "Wet", .byPost = true}, visit); }},
        {"self check-in", [&] { store->confirmSelfCheckIn(atTablet.id); }},
        {"visit", [&] { store->startJobFromAppointment(visit); }, false},
        {"buying in without an ID", [&] { store->buyInDevice(watch, " ", "Cash", ben, 0, 50); }, false},
        {"selling a used device", [&] { store->sellUsedDevice(used, "Cash", 80); }},
        {"hand-over", [&] { store->handOver(job, Payment{.amount = 60, .method = "Card"}, 40); }},
        {"sending back", [&] { store->shipBack(byPost, payment, "T1"); }},
    };
    NoNumbers main;
    store->setMemberClient(&main);
    int told = 0;
    const QObject listener;
    store->onChange(&listener, [&] { ++told; });
    const QByteArray before = contents();
    for (const auto& c : cases) {
        EXPECT_ANY_THROW(c.operation()) << c.what;
        EXPECT_EQ(contents(), before) << c.what;
    }
    EXPECT_EQ(told, 0);

    store->setMemberClient(nullptr);
    for (const auto& c : cases)
        if (c.succeedsLater) EXPECT_NO_THROW(c.operation()) << c.what;
    EXPECT_EQ(told, std::ranges::count(cases, true, &Case::succeedsLater)) << "each is one change";
}

TEST_F(StoreSteps, ListenersNeverSeeAJobBilledButNotPaid) {
    const QString id = jobToCollect();
    int told = 0;
    const QObject listener;
    store->onChange(&listener, [&] {
        ++told;
        const Job& job = *store->job(id);
        EXPECT_EQ(job.status, JobStatus::collected);
        EXPECT_EQ(job.payState(store->settings()), PayState::paid);
    });
    store->handOver(id, Payment{.amount = 100, .method = "Card"});
    EXPECT_EQ(told, 1);
}

}  // namespace
