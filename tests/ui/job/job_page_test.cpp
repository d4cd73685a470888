#include "ui/job/job_page.h"

#include "models/format.h"
#include "support/ui_fixture.h"

using namespace ui;

namespace {

class JobPages : public ScreenTest {
protected:
    JobPages() {
        store->updateSettings([](AppSettings& s) {
            s.technicians = {"Mia", "Jonas"};
            s.intakeTerms = {"The shop may open the device.", "Data may be lost; the customer has a backup."};
        });
        store->upsertCustomer({.id = "anna", .name = "Anna Berg", .email = "anna@example.com", .phone = "20 30 40 50"});
        store->upsertDevice({.id = "phone",
                             .customerId = "anna",
                             .type = DeviceType::phone,
                             .brand = "Apple",
                             .model = "iPhone 15",
                             .serial = "F2LXK81"});
        id = store->createJob("anna", "phone", "Cracked screen\nafter a fall", "Mia").id;
    }
    const Job& job() { return *store->job(id); }

    QString id;
};

TEST_F(JobPages, pictures) {
    store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = 250, .unitCost = 300});
    store->addLine(id, {.description = "Labour", .qty = 1.5, .unitPrice = 80, .isPart = false});
    for (int i = 0; i < 9; ++i) store->addNote(id, "Called the customer, will come on Friday", i % 2);
    store->editJob(id, [](Job& job) {
        job.steps = {{"Open it", true}, {"Replace the display"}, {"Close it"}};
        job.scanProfile = {{"cpu", "A16"}, {"ram", "6 GB"}};
        job.checks[0].status = CheckStatus::pass;
        job.checks[1].status = CheckStatus::fail;
        job.checks[1].detail = "Dead zone at the top";
    });
    JobPage page(id, JobTab::overview);
    drive::show(page);
    const char* tabs[] = {"Overview", "Check-in", "Diagnose", "Repair", "Money"};
    for (const char* tab : tabs) {
        drive::click(page, tab);
        for (const QSize size : {QSize(1280, 1400), QSize(800, 600)}) {
            page.resize(size);
            drive::grab(page, QString("job_%1_%2").arg(tab).arg(size.width()));
        }
    }
}

}  // namespace
