#include "support/check_in_fixture.h"

using namespace ui;

namespace {

constexpr const char* annasPhone = "356938035643809";
constexpr const char* dorasPhone = "350000000000014";
constexpr const char* soldPhone = "350000000000022";
constexpr const char* newPhone = "490154203237518";
constexpr const char* parcel = "00340434161094042557";

struct Visit;
struct Course {
    bool isTypedAsNew = false;     // though the shop knows them
    bool isExpected = false;       // and checked in from their visit
    bool isAtTablet = false;       // where they typed what the counter would
    QString mistaken = {};         // for whom they were taken at first
    const Visit* begun = nullptr;  // whose check-in goes on afterwards
    bool isUnnamed = false;        // that one had begun with its words
};

/// Somebody who brings a device, and how the counter goes about it.
struct Visit {
    const char* what;
    QString said;                // who they are, as it is typed
    QString customer;            // whose the job is in truth
    QString model;               // as the counter calls the device
    QString device = {};         // the shop's own record of it; empty: a new one
    QString code = {};           // that is scanned: the device's, or the parcel's
    const char* asked = "0000";  // questions, if that is first, after the name, after the device, last
    Course course = {};

    friend void PrintTo(const Visit& visit, std::ostream* out) { *out << visit.what; }
};

const Visit bos{"", "Bo", "Bo Lund", "", "Pixel 7"};
const Visit doras{"", "Dora", "Dora Lund", "", "Tab S7"};

const Visit visits[] = {
    {"a new customer", "Nora", "Nora", "Pocket 5", "", newPhone},
    {"a new customer's laptop", "Nora", "Nora", "Latitude", "", "5CD0193KQ7"},
    {"a known phone", "Anna", "Anna Berg", "", "SM-A525F", annasPhone},
    {"the other of two", "Dora", "Dora Lund", "", "Galaxy", dorasPhone},
    {"a further phone", "Bo", "Bo Lund", "Pocket 5", "", newPhone},
    {"typed as new", "Anna Berg", "Anna Berg", "Samsung A52", "SM-A525F", annasPhone, "0001", {.isTypedAsNew = true}},
    {"by half the name", "Frau Berg", "Anna Berg", "Samsung A52", "SM-A525F", annasPhone, "0111", {.isTypedAsNew = true}},
    {"second-hand, of a new customer", "Cleo", "Cleo", "Samsung A52", "", annasPhone, "0111"},
    {"second-hand, of a known one", "Bo", "Bo Lund", "Samsung A52", "", annasPhone, "0111"},
    {"bought here", "Cleo", "Cleo", "Pixel", "", soldPhone},
    {"a new customer's parcel", "Nora", "Nora", "Pocket 5", "", parcel},
    {"a known customer's parcel", "Anna", "Anna Berg", "", "SM-A525F", parcel},
    {"a parcel of a company's branch", "Fixit", "Fixit ApS", "Latitude", "", parcel},
    {"expected today", "Anna", "Anna Berg", "", "SM-A525F", annasPhone, "0000", {.isExpected = true}},
    {"typed at the tablet", "Anna", "Anna Berg", "", "SM-A525F", annasPhone, "0000", {.isAtTablet = true}},
    {"put right by a scan", "Anna", "Anna Berg", "", "SM-A525F", annasPhone, "0111", {.mistaken = "Bo"}},
    {"put right by hand", "Anna", "Anna Berg", "Pocket 5", "", newPhone, "1111", {.mistaken = "Bo"}},
    {"the next customer", "Anna", "Anna Berg", "", "SM-A525F", annasPhone, "0111", {.begun = &bos}},
    {"next, after words alone", "Anna", "Anna Berg", "", "SM-A525F", annasPhone, "0111", {.begun = &bos, .isUnnamed = true}},
    {"a second device", "Dora", "Dora Lund", "", "Galaxy", dorasPhone, "0001", {.begun = &doras}},
};

class OrdinaryCheckIn : public CheckInTest, public testing::WithParamInterface<std::tuple<Visit, int>> {
protected:
    OrdinaryCheckIn() {
        for (const char* name : {"Anna Berg", "Bo Lund", "Dora Lund"})
            store->upsertCustomer({.id = name, .name = name, .phone = QString::number(20304000 + name[0])});
        store->upsertCustomer({.id = "Fixit ApS", .kind = CustomerKind::business, .name = "Fixit ApS"});
        const std::tuple<const char*, const char*, const char*> devices[] = {{"SM-A525F", "Anna Berg", annasPhone},
                                                                             {"Pixel 7", "Bo Lund", ""},
                                                                             {"Tab S7", "Dora Lund", ""},
                                                                             {"Galaxy", "Dora Lund", dorasPhone},
                                                                             {"Pixel", "Dora Lund", soldPhone}};
        for (const auto& [model, owner, serial] : devices)
            store->upsertDevice({.id = model, .customerId = owner, .model = model, .serial = serial});
        store->sellUsedDevice(store->buyInDevice("Pixel", "Passport", "Cash", "Dora Lund", 0, 100).id, "Card", 200);
    }

    void act(const Visit& visit, int step);
    void name(const Visit& visit, const QString& said);
    void describe(const Visit& visit);
    void say(const Visit& visit);
    void answer(const Visit& visit);
    void finish(const Visit& visit);

    int asked = 0;
};

void OrdinaryCheckIn::act(const Visit& visit, int step) {
    if (step == 0) name(visit, visit.course.mistaken.isEmpty() ? visit.said : visit.course.mistaken);
    if (step == 1) describe(visit);
    if (step == 2) say(visit);
}

void OrdinaryCheckIn::name(const Visit& visit, const QString& said) {
    if (shows(visit.customer)) return;
    if (shows("Change")) click("Change");
    type("Name, phone or email", said);
    visit.course.isTypedAsNew ? click("New customer: " + said) : drive::press(counter, Qt::Key_Return);
    answer(visit);
}

void OrdinaryCheckIn::describe(const Visit& visit) {
    if (visit.course.isAtTablet) click("Use this");
    if (const QString bought = visit.customer + " has it now"; shows(bought)) return click(bought);
    if (!visit.device.isEmpty() && shows(visit.device)) return drive::isOn(counter, visit.device) ? void() : click(visit.device);
    if (shows("Another device") && !drive::isOn(counter, "Another device")) click("Another device");
    if (textOf("Model").isEmpty()) type("Model", visit.model);
}

void OrdinaryCheckIn::say(const Visit& visit) {
    if (!visit.course.isAtTablet) type("In the customer's words", visit.customer + " dropped it");
    click("Passcode");
    type("Passcode, PIN or password", visit.customer);
    type("Anything else (optional)", visit.customer + "'s case");
    if (visit.code != parcel) return;
    click("Received by post");
    type("Send it back to", visit.customer + "'s office");
}

/// As somebody does who sees the customer and the device.
void OrdinaryCheckIn::answer(const Visit& visit) {
    if (!shows("Is this the same check-in?")) return;
    ++asked;
    const QString bought = visit.customer + " has it now";
    const QString change = "Change to: ", theirs = change + visit.customer;
    const QString same = visit.device.isEmpty() && shows(bought) ? bought : shows(theirs) ? theirs : change + visit.device;
    click(visit.course.begun ? "New check-in" : same);
}

void OrdinaryCheckIn::finish(const Visit& visit) {
    click("Save without signature");
    const Job* job = finished();
    ASSERT_TRUE(job);
    const Device& device = *store->device(job->deviceId);
    EXPECT_EQ(store->customer(job->customerId)->name.toStdString(), visit.customer.toStdString());
    EXPECT_EQ(device.customerId, job->customerId);
    if (!visit.device.isEmpty()) EXPECT_EQ(device.id, visit.device);
    if (visit.device.isEmpty()) EXPECT_EQ(device.serial, visit.code == parcel ? "" : visit.code);
    EXPECT_EQ(job->problem, visit.customer + " dropped it");
    EXPECT_EQ(job->unlockCode, visit.customer);
    EXPECT_EQ(job->accessories, visit.customer + "'s case");
    EXPECT_EQ(job->inboundTracking, visit.code == parcel ? parcel : "");
    EXPECT_EQ(job->returnAddress, visit.code == parcel ? visit.customer + "'s office" : "");
}

TEST_P(OrdinaryCheckIn, holdsExactlyWhatWasSaid) {
    const auto& [visit, when] = GetParam();
    const QString appointment =
        visit.course.isExpected ? store->addAppointment(DateTime::now(), "Anna Berg", "SM-A525F", 30, {}).id : QString();
    if (visit.course.isAtTablet)
        store->addSelfCheckIn({.name = "Anna", .phone = "20304065", .model = "A52", .problem = "Anna Berg dropped it"});
    open({}, {}, {}, appointment);
    const QList<int> steps = visit.course.isUnnamed ? QList{2, 0, 1} : QList{0, 1, 2};
    const Visit& first = visit.course.begun ? *visit.course.begun : visit;
    for (int i = 0; i < when; ++i) act(first, steps[i]);
    drive::scan(counter, visit.code);
    answer(visit);
    for (int i = visit.course.begun ? 0 : when; i < 3; ++i) act(visit, i);
    if (!visit.course.mistaken.isEmpty()) name(visit, visit.said), describe(visit);
    finish(visit);
    if (visit.course.begun && when) {
        open();
        const bool goesOn = shows("Continue");  // else it had only been chosen
        if (goesOn) click("Continue");
        for (int i = goesOn ? when : 0; i < 3; ++i) act(first, steps[i]);
        finish(first);
    }
    EXPECT_EQ(asked, visit.asked[when] - '0');
    EXPECT_TRUE(store->settings().checkInDraft.isEmpty()) << "nothing is left behind";
    for (const Appointment& expected : store->appointments()) EXPECT_EQ(expected.jobId, store->jobs().last().id);
    EXPECT_TRUE(store->waitingSelfCheckIns().isEmpty());
}
INSTANTIATE_TEST_SUITE_P(Scanned, OrdinaryCheckIn, testing::Combine(testing::ValuesIn(visits), testing::Range(0, 4)));

}  // namespace
