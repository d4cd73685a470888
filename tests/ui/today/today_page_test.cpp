#include "busy_shop.h"
#include "insights/today_prefs.h"

using namespace ui;
using std::chrono::hours;
using std::chrono::minutes;

TEST_F(TodayTest, pictures) {
    const DateTime now = DateTime::now();
    add(JobStatus::repairing, [&](Job& job) { job.promisedAt = now - minutes(80); });
    add(
        JobStatus::diagnosing,
        [&](Job& job) {
            job.promisedAt = now - days(2);
            job.technician = "Ben";
        },
        true);
    add(JobStatus::testing, [&](Job& job) {
        job.promisedAt = now + hours(2);
        job.repairTitle = "New battery and a very long title that must be cut somewhere";
    });
    for (int i = 0; i < 9; ++i)
        add(
            JobStatus::ready,
            [&](Job& job) {
                job.readyAt = now - days(i * 5);
                job.promisedAt = now + minutes(i * 20 - 60);
                if (i % 3 == 1) job.pickupAt = now + hours(1);
            },
            i % 2, i % 3 * 79.5);
    for (int i = 0; i < 6; ++i)
        add(
            JobStatus::awaitingApproval, [&](Job& job) { job.quoteSentAt = now - days(i * 4); }, i % 2, 120);
    for (int i = 0; i < 7; ++i)
        add(
            JobStatus::intake, [&](Job& job) { job.technician = i % 3 ? "" : "Mia Holm"; }, i % 2);
    for (int ago = 0; ago < 20; ++ago) {
        const QString id = add(JobStatus::collected, {}, false, 50 + ago * 17 % 90);
        store->addPayment(id, {.at = now - days(ago), .amount = 50.0 + ago * 17 % 90, .method = "Card"});
    }
    store->addSelfCheckIn(
        {.name = "Clara Skov", .phone = "20304050", .brand = "Acme", .model = "Two", .problem = "Doesn't charge"});
    store->addTodayNote("Call the landlord about the sign", now + hours(1));
    store->noteAutoBackup(now, false, std::make_exception_ptr(std::runtime_error("disk")));
    show({1280, 2600});
    for (const TodayView view : {TodayView::owner, TodayView::bench, TodayView::counter}) {
        setTodayView(*store, view);
        for (const int width : {1280, 1000, 700}) {
            page->resize(width, 2600);
            drive::grab(*page, QString("today_%1_%2").arg(nameOf(view)).arg(width));
        }
    }
}
