#include <QClipboard>

#include "insights/message_templates.h"
#include "models/format.h"
#include "support/message_fixture.h"
#include "ui/pages.h"

using namespace ui;

namespace {

class Visits : public MessageTest {
protected:
    Visits() {
        setNow(DateTime::local(2026, 3, 5, 9));
        anna = {.name = "Anna Berg", .email = "anna@example.com", .phone = "20 30 40 50"};
        store->upsertCustomer(anna);
        phone = {.customerId = anna.id, .type = DeviceType::phone, .brand = "Fairwind", .model = "Pocket 5"};
        store->upsertDevice(phone);
    }
    ~Visits() override {
        Navigator::of(&page).closeAll();
        drive::settle();
    }
    QString book(DateTime at, const QString& deviceId = {}, const QString& reason = {}) {
        return store->addAppointment(at, anna.id, deviceId, 30, reason).id;
    }
    const Appointment& stored(const QString& id) { return *store->appointments().find(id); }

    class Page : public Screen {
        View build() override { return Column{{appointmentsCard()}}.pad(20); }
    } page;
    Customer anna;
    Device phone;
};

TEST_F(Visits, theCardShowsTheWeek) {
    drive::show(page);
    EXPECT_FALSE(drive::shows(page, "Appointments"));
    book(DateTime::local(2026, 3, 4, 18));  // over
    book(DateTime::local(2026, 3, 13, 8));  // in more than a week
    book(DateTime::local(2026, 3, 12, 18), phone.id, "Screen");
    drive::settle();
    EXPECT_TRUE(drive::shows(page, "No appointments today."));
    EXPECT_TRUE(drive::shows(page, "0"));
    EXPECT_TRUE(drive::shows(page, "12.03.2026\n18:00"));
    EXPECT_FALSE(drive::shows(page, "13.03.2026\n08:00"));
    book(DateTime::local(2026, 3, 5, 8, 45), {}, "Battery, and a new protective glass for the front");
    book(DateTime::local(2026, 3, 5, 14, 30), phone.id);
    drive::settle();
    EXPECT_TRUE(drive::shows(page, "2"));
    for (const int width : {1280, 800, 600}) {
        page.resize(width, 600);
        drive::grab(page, QString("appointments_%1").arg(width));
    }
}

TEST_F(Visits, areBookedAndMoved) {
    showDesk();
    start(showAppointmentDialog(&desk, anna.id));
    EXPECT_TRUE(shows("Anna Berg"));
    drive::grab(desk, "appointment_dialog");
    drive::choose(desk, "Length", "45 min");
    drive::choose(desk, "Device", "Fairwind Pocket 5");
    type("Reason", " Screen ");
    click("Save");
    const Appointment booked = *store->appointments().begin();
    EXPECT_EQ(booked.at, DateTime::local(2026, 3, 6, 10));
    EXPECT_EQ(booked.minutes, 45);
    EXPECT_EQ(booked.deviceId, phone.id);
    EXPECT_EQ(booked.reason, "Screen");

    start(showAppointmentDialog(&desk, anna.id, booked.id));
    click("Time");
    type("Hour", "16");
    click("OK");
    store->editAppointment(booked.id, [](Appointment& visit) {  // elsewhere
        visit.reason = "Screen and battery";
        visit.remindedAt = DateTime::now();
    });
    click("Save");
    EXPECT_FALSE(stored(booked.id).remindedAt) << "of another time";
    EXPECT_EQ(stored(booked.id).at, DateTime::local(2026, 3, 6, 16));
    EXPECT_EQ(stored(booked.id).reason, "Screen and battery");

    start(showAppointmentDialog(&desk, anna.id));
    type("Reason", "Battery");
    drive::press(desk, Qt::Key_Return);
    EXPECT_TRUE(shows("Choose a time")) << "nobody said yet when they come";
    for (const QString typed : {"9:30", ""}) {
        drive::look();
        QTest::keyClicks(desk.focusWidget(), typed);
        drive::press(desk, Qt::Key_Return);
    }
    ASSERT_EQ(store->appointments().size(), 2);
    EXPECT_EQ(store->appointments().at(1).at, DateTime::local(2026, 3, 6, 9, 30));

    setNow(DateTime::local(2026, 3, 6, 17));
    start(showAppointmentDialog(&desk, anna.id, booked.id));
    click("Time");
    type("Hour", "15");
    click("OK");
    click("Save");
    EXPECT_TRUE(shows("This time is over. Choose a later one."));
    EXPECT_EQ(stored(booked.id).at, DateTime::local(2026, 3, 6, 16));
    click("Cancel");

    start(showAppointmentDialog(&desk, anna.id, booked.id));
    store->cancelAppointment(booked.id);
    click("Save");
    EXPECT_TRUE(shows("This appointment was cancelled meanwhile."));
}

TEST_F(Visits, areThereOnTheirDayInAShopWithAmAndPm) {
    store->updateSettings([](AppSettings& settings) { settings.clock24 = false; });
    setClock24(false);
    const struct {
        const char *hour, *minute, *shown;
    } week[] = {{"2", "30", "2:30 PM"},
                {"9", "15", "9:15 AM"},
                {"12", "00", "12:00 PM"},
                {"5:45", "", "5:45 PM"},
                {"10 am", "", "10:00 AM"}};
    showDesk();
    drive::show(page);
    DateTime morning = DateTime::local(2026, 3, 9, 8, 30);
    for (const auto& day : week) {
        setNow(morning);
        start(showAppointmentDialog(&desk, anna.id));
        click("Time");
        type("Hour", day.hour);
        if (*day.minute) type("Minute", day.minute);
        click("OK");
        click("Save");
        const Appointment visit = store->appointments().last();
        morning = morning.dayAfter(1) + std::chrono::minutes(510);
        for (const DateTime now : {morning, visit.at + std::chrono::minutes(40)}) {  // half an hour late
            setNow(now);
            page.rebuild();
            drive::settle();
            EXPECT_TRUE(drive::shows(page, day.shown)) << fmtDateTime(now).toStdString();
            EXPECT_TRUE(drive::shows(page, "1"));
        }
        EXPECT_TRUE(appointmentReminder(visit, *store).text.contains(day.shown));
    }
    setClock24(true);
}

TEST_F(Visits, becomeAJobOnce) {
    const QString known = book(DateTime::local(2026, 3, 5, 10), phone.id, "Screen");
    drive::show(page);
    drive::click(page, "Customer is here: start the job");
    ASSERT_EQ(store->jobs().size(), 1);
    EXPECT_EQ(store->jobs().begin()->problem, "Screen");
    EXPECT_EQ(stored(known).jobId, store->jobs().begin()->id);
    Navigator::of(&page).closeAll();
    drive::settle();
    for (const char* over : {"Send a reminder", "More"}) EXPECT_FALSE(drive::shows(page, over)) << "the customer has come";
    drive::click(page, "Open the job");
    EXPECT_EQ(store->jobs().size(), 1);
    Navigator::of(&page).closeAll();

    store->cancelAppointment(known);
    const QString unknown = book(DateTime::local(2026, 3, 5, 11), {}, "Battery");
    drive::settle();
    drive::click(page, "Customer is here: start the job");
    EXPECT_TRUE(drive::shows(page, "Check in a device"));
    EXPECT_TRUE(drive::shows(page, "Anna Berg"));
    drive::click(page, "Cancel");  // nothing was typed, so nothing is asked
    EXPECT_TRUE(stored(unknown).jobId.isEmpty());

    drive::click(page, "Customer is here: start the job");
    drive::click(page, "Another device");
    EXPECT_EQ(page.focusWidget(), drive::findField(page, "Model"));
    drive::type(page, "Model", "Pocket 6");
    drive::click(page, "Print receipt and label");
    const Job& other = *store->jobs().begin();
    const auto setJob = [&](const QString& jobId) {
        store->editAppointment(unknown, [&](Appointment& visit) { visit.jobId = jobId; });
    };
    setJob(other.id);  // on another PC
    drive::click(page, "Save without signature");
    EXPECT_TRUE(drive::shows(page, "Another PC made job " + other.number + " for the same appointment."));
    drive::click(page, "Keep editing");
    EXPECT_EQ(store->jobs().size(), 1);
    setJob({});
    drive::click(page, "Save without signature");
    ASSERT_TRUE(drive::waitUntil([&] { return store->jobs().size() == 2; }));
    EXPECT_EQ(store->jobs().last().problem, "Battery");
    EXPECT_EQ(stored(unknown).jobId, store->jobs().last().id);
}

TEST_F(Visits, belongToTheJobForWhichTheDeviceIsHere) {
    const QString here = store->createJob(anna.id, phone.id, "Screen").id;
    drive::show(page);
    const auto come = [&](const QString& deviceId) {
        const QString visit = book(DateTime::local(2026, 3, 5, 10), deviceId, "Collect phone");
        drive::settle();
        drive::click(page, "Customer is here: start the job");
        return visit;
    };
    const auto leave = [&](const QString& visit) {
        Navigator::of(&page).closeAll();
        store->cancelAppointment(visit);
        drive::settle();
    };
    phone.serial = "356938035643809";
    const Device typedAnew{.customerId = anna.id, .serial = phone.serial};
    for (const Device& device : {phone, typedAnew}) store->upsertDevice(device);
    for (const QString& device : {phone.id, typedAnew.id}) {
        const QString collects = come(device);
        EXPECT_EQ(stored(collects).jobId, here);
        leave(collects);
    }

    const auto broughtBy = [&](const QString& customerId) {
        store->editJob(here, [&](Job& job) { job.customerId = customerId; });
    };
    broughtBy("husband");
    const QString hers = come(phone.id);
    EXPECT_EQ(stored(hers).jobId, here);
    leave(hers);
    broughtBy(anna.id);

    store->setStatus(here, JobStatus::ready);
    const QString vague = come({});
    EXPECT_TRUE(drive::shows(page, "Check in a device")) << "they may bring another one";
    EXPECT_TRUE(stored(vague).jobId.isEmpty());
    drive::click(page, store->job(here)->number + " · Fairwind Pocket 5 · Ready to collect");
    EXPECT_EQ(stored(vague).jobId, here);
    leave(vague);

    const QString second = store->createJob(anna.id, phone.id, "Battery").id;
    const QString either = come(phone.id);
    drive::click(page, store->job(second)->number + " · Fairwind Pocket 5 · Checked in");
    EXPECT_EQ(stored(either).jobId, second);
    leave(either);

    for (const QString& job : {here, second}) store->setStatus(job, JobStatus::cancelled);
    const QString again = come(phone.id);
    EXPECT_EQ(store->jobs().size(), 3);
    EXPECT_EQ(stored(again).jobId, store->jobs().last().id);
}

TEST_F(Visits, areRemindedOf) {
    const QString id = book(DateTime::local(2026, 3, 6, 10));
    drive::show(page);
    const auto remindBy = [&](const QString& way) {
        store->editAppointment(id, [](Appointment& visit) { visit.remindedAt.reset(); });
        drive::settle();
        drive::click(page, "Send a reminder");
        drive::grab(page, "appointment_reminder");
        drive::click(page, way);
    };
    remindBy("Copy");
    EXPECT_TRUE(stored(id).remindedAt);
    EXPECT_TRUE(
        QGuiApplication::clipboard()->text().startsWith("Hi Anna, a reminder of your appointment on 06.03.2026 at 10:00."));

    useAccounts();
    remindBy("Email");
    EXPECT_TRUE(drive::waitUntil([&] { return stored(id).remindedAt.has_value(); }));
    EXPECT_TRUE(mail.message.contains("Subject: "));

    mail.recipientReply = "550 No such mailbox";
    remindBy("Email");
    EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(page, "The mail server refused the message: No such mailbox"); }));
    EXPECT_FALSE(stored(id).remindedAt);
    drive::click(page, "Cancel");

    drive::click(page, "Send a reminder");
    store->editAppointment(id, [](Appointment& visit) { visit.at = DateTime::local(2026, 3, 6, 16); });  // elsewhere
    drive::settle();
    drive::click(page, "Copy");
    EXPECT_TRUE(QGuiApplication::clipboard()->text().contains(" at 16:00."));
    drive::click(page, "Send a reminder");
    store->cancelAppointment(id);
    drive::settle();
    EXPECT_TRUE(drive::shows(page, "This appointment was cancelled meanwhile."));
    EXPECT_FALSE(drive::shows(page, "Copy"));
}

TEST_F(Visits, areCancelledAfterAQuestion) {
    const QString id = book(DateTime::local(2026, 3, 6, 10));
    drive::show(page);
    drive::choose(page, "More", "Cancel appointment");
    EXPECT_FALSE(stored(id).cancelled);
    drive::click(page, "Cancel appointment");
    EXPECT_TRUE(stored(id).cancelled);
    EXPECT_FALSE(drive::shows(page, "Appointments"));
}

}  // namespace
