#include "support/store_fixture.h"

namespace {

class StoreAppointments : public StoreTest {
protected:
    StoreAppointments() { store->upsertCustomer(anna); }
    Customer anna{.name = "Anna", .phone = "+45 12 34 56 78"};
};

TEST_F(StoreAppointments, AVisitBecomesOneJob) {
    const auto at = [](int hour, int minute) { return DateTime::local(2026, 3, 2, hour, minute); };
    const QString late = store->addAppointment(at(9, 30), anna.id, {}, 30, "Over at ten").id;
    const QString later = store->addAppointment(at(10, 30), anna.id, {}, 30, " Screen ").id;
    const QString now = store->addAppointment(at(9, 45), anna.id, {}, 30, "Battery").id;
    store->cancelAppointment(store->addAppointment(at(11, 0), anna.id, {}, 30, {}).id);
    const auto upcoming = store->upcomingAppointments(at(10, 0));
    ASSERT_EQ(upcoming.size(), 3);
    EXPECT_EQ(upcoming[0]->id, late) << "who is late may still come";
    EXPECT_EQ(upcoming[1]->id, now);
    EXPECT_TRUE(store->upcomingAppointments(DateTime::local(2026, 3, 3)).isEmpty());

    EXPECT_THROW(store->startJobFromAppointment(later), std::invalid_argument);
    const Device phone{.customerId = anna.id};
    store->upsertDevice(phone);
    store->editAppointment(later, [&](Appointment& appointment) { appointment.deviceId = phone.id; });
    EXPECT_EQ(store->startJobFromAppointment(later).problem, "Screen");
    EXPECT_THROW(store->startJobFromAppointment(later), std::invalid_argument);
    ASSERT_EQ(store->jobs().size(), 1);
    store->deleteJob(store->jobs().at(0).id);
    EXPECT_EQ(store->startJobFromAppointment(later).problem, "Screen");
}

TEST_F(StoreAppointments, ASelfCheckInFindsTheCustomerByPhone) {
    const struct {
        const char* phone;
        int customers;
    } cases[] = {{"12345678", 1}, {"ask me", 2}, {"", 3}, {"0", 4}, {"0", 5}};
    for (const auto& c : cases) {
        const SelfCheckIn checkIn{.name = "Ann", .phone = c.phone, .problem = "Wet"};
        store->addSelfCheckIn(checkIn);
        const Job job = store->confirmSelfCheckIn(checkIn.id);
        EXPECT_EQ(store->device(job.deviceId)->customerId, job.customerId);
        EXPECT_EQ(job.notes.last().text == "Typed at the counter tablet: Ann", job.customerId == anna.id);
        EXPECT_EQ(store->customers().size(), c.customers);
        EXPECT_THROW(store->confirmSelfCheckIn(checkIn.id), std::invalid_argument);
    }
    const SelfCheckIn dismissed{.name = "Ann"};
    store->addSelfCheckIn(dismissed);
    EXPECT_EQ(store->waitingSelfCheckIns().size(), 1);
    store->dismissSelfCheckIn(dismissed.id);
    EXPECT_TRUE(store->waitingSelfCheckIns().isEmpty());
    EXPECT_THROW(store->confirmSelfCheckIn(dismissed.id), std::invalid_argument);
}

}  // namespace
