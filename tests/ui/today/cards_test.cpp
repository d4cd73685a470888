#include "busy_shop.h"
#include "insights/today_prefs.h"
#include "models/format.h"
#include "models/payment_note.h"
#include "support/check_in_fixture.h"
#include "ui/shared/documents_to_send.h"

using namespace ui;
using std::chrono::hours;

TEST_F(TodayTest, aBenchIsWorkedByKeyboard) {
    setTodayView(*store, TodayView::bench);
    const QString mine = add(JobStatus::repairing), free = add(
                                                        JobStatus::intake, [](Job&job) { job.technician.clear(); }, true);
    show();
    const auto run = [&](const char* action) {
        drive::tabTo(*page, action);
        drive::press(*page, Qt::Key_Return);
    };
    run("Mark ready");
    EXPECT_EQ(store->job(mine)->status, JobStatus::ready);
    run("Take it");
    EXPECT_EQ(store->job(free)->technician, "Mia Holm");

    store->setStatus(free, JobStatus::diagnosing);
    drive::settle();
    EXPECT_FALSE(shows("Send quote")) << "there is nothing to quote yet";
    store->addLine(free, {.description = "Fan", .unitPrice = 40});
    drive::settle();
    Printer printer;  // the customer has neither phone nor e-mail
    printer.isDismissed = true;
    run("Send quote");
    EXPECT_FALSE(store->job(free)->quoteSentAt);
    run("Send quote");
    EXPECT_EQ(store->job(free)->status, JobStatus::awaitingApproval);
}

TEST_F(TodayTest, aQuoteIsAnsweredFromTheWaitingCard) {
    const DateTime now = DateTime::now();
    QString oldest;
    for (const int hoursAgo : {23, 47, 24 * 16, 5, 6, 7}) {
        const QString id = add(
            JobStatus::awaitingApproval, [&](Job& job) { job.quoteSentAt = now - hours(hoursAgo); }, true, 120);
        if (hoursAgo > 100) oldest = id;
    }
    show({1280, 1600});
    for (const char* text : {"Quote expired 16.03.2026", "Bo Lund, Quote expired 16.03.2026", "Quote sent 1 day ago",
                             "Quote sent today", "2 more in Jobs"})
        EXPECT_TRUE(shows(text)) << text;
    EXPECT_FALSE(drive::find(*page, "Call")->isEnabled());  // Bo has no phone
    QTest::mouseClick(highest("Customer said yes"), Qt::LeftButton);
    drive::settle();
    EXPECT_TRUE(store->job(oldest)->approved);
    EXPECT_TRUE(shows("1 more in Jobs"));
}

TEST_F(TodayTest, whoeverWasNotToldIsShownUntilSomebodyCalled) {
    const QString id = add(JobStatus::ready);
    store->noteUntold(id, MessageKind::ready, "Ready to collect: The SMS provider refused the message: 500");
    const QString untold = "Ready to collect: the customer was not told";
    show({1280, 1200});
    EXPECT_TRUE(shows(untold));
    drive::grab(*page, "today_untold_1280");
    show({800, 1200});
    drive::grab(*page, "today_untold_800");
    drive::click(*page, "Told by phone");
    EXPECT_FALSE(shows(untold));
    EXPECT_EQ(store->job(id)->notes.last().text, "Message to customer (phone): Ready to collect");
}

TEST_F(TodayTest, whoOwesForAParcelIsRemindedOfIt) {
    const QString id = add(
        JobStatus::ready,
        [](Job& job) {
            job.byPost = true;
            job.readyAt = DateTime::now().dayAfter(-40);
        },
        true, 120);
    show({1280, 1600});
    EXPECT_TRUE(shows("Remind") && shows("Send back"));
    store->addPayment(id, paying(store->balance(*store->job(id)), "Card"));
    drive::settle();
    EXPECT_TRUE(!shows("Remind") && shows("Send back"));
}

TEST_F(TodayTest, whatWasSpentTwiceNeedsSomebody) {
    store->addCustomers({{.id = "dora", .name = "Dora", .credit = -25}});
    const QString paid = add(JobStatus::ready);
    const GiftCard card = store->sellGiftCard("Cash", 60);
    store->editJob(paid, [&](Job& job) { job.payments << Payment{.amount = 80, .method = "Gift card", .note = card.code}; });
    show();
    EXPECT_TRUE(shows("Dora spent " + fmtMoney(25) + " more credit than there was"));
    drive::grab(*page, "today_overdrawn");
    drive::click(*page, "Gift card " + endOfCode(card.code) + " paid " + fmtMoney(20) + " more than it had");
    EXPECT_TRUE(shows(store->job(paid)->number));
}

TEST_F(TodayTest, twoRowsOfTilesShowWhatIsReady) {
    setTodayView(*store, TodayView::counter);
    for (int i = 0; i < 10; ++i) add(JobStatus::ready);
    show({700 + 2 * 18 + 2 * 16, 1400});  // 700 px within the card
    EXPECT_TRUE(shows("4 more in Jobs"));
    add(JobStatus::repairing, [](Job& job) { job.promisedAt = DateTime::now() + hours(2); });
    drive::settle();
    EXPECT_TRUE(shows("5 more in Jobs"));
    EXPECT_TRUE(shows("17:20 · Acme One promised to Anna"));
    click("5 more in Jobs");
    EXPECT_EQ(jobFilterRequest().take(), "ready");
}

TEST_F(TodayTest, aRefusedRepairSaysSoWhereItWaits) {
    setTodayView(*store, TodayView::counter);
    add(JobStatus::ready, [](Job& job) { job.declinedLines = {{.description = "Display", .qty = 1, .unitPrice = 90}}; });
    show({1280, 1600});
    EXPECT_TRUE(shows("Nothing to pay") && shows("Declined by the customer."));
    drive::grab(*page, "today_refused");
}

TEST_F(TodayTest, aFullDayHidesNeitherNotesNorWhatIsLeftFromYesterday) {
    const DateTime now = DateTime::now();
    store->addTodayNote("Buy stamps", now - days(1));
    add(JobStatus::ready, [&](Job& job) { job.readyAt = now - hours(20); });
    for (int i = 0; i < 12; ++i) add(JobStatus::repairing, [&](Job& job) { job.promisedAt = now + hours(1); });
    show({1280, 1600});
    EXPECT_TRUE(shows("1 day"));
    EXPECT_TRUE(shows("Buy stamps") && shows(shortDay(now - days(1))));
    EXPECT_TRUE(shows("7 more in Jobs"));
    drive::grab(*page, "today_full");
}

TEST_F(TodayTest, notesOfTheDayAreAddedTickedAndRemoved) {
    show({1280, 1600});
    click("Add");
    EXPECT_TRUE(shows("16:00"));  // the next full hour
    drive::press(*page, Qt::Key_Return);
    EXPECT_TRUE(store->todayNotes().isEmpty());
    click("Add");
    QTest::keyClicks(page->focusWidget(), " Order boxes ");
    drive::press(*page, Qt::Key_Return);
    ASSERT_EQ(store->todayNotes().size(), 1);
    EXPECT_EQ(store->todayNotes().at(0).text, "Order boxes");
    EXPECT_EQ(store->todayNotes().at(0).at, DateTime::local(2026, 3, 18, 16));
    EXPECT_TRUE(shows("MH"));

    click("Done");
    EXPECT_TRUE(shows("1 of 1 done"));
    click("Not done");
    EXPECT_TRUE(shows("0 of 1 done"));
    click("Remove");
    click("Cancel");
    EXPECT_EQ(store->todayNotes().size(), 1);
    click("Remove");
    click("Remove");
    EXPECT_TRUE(shows("Nothing planned for today"));
}

TEST_F(TodayTest, aCounterCheckInBecomesOneJob) {
    store->addSelfCheckIn({.name = "Anna", .phone = "20 30 40 50", .problem = "Too hot"});
    show();
    EXPECT_TRUE(shows("15:20 · 20 30 40 50 · Too hot"));
    QWidget* button = drive::find(*page, "Create the job");
    QTest::mouseClick(button, Qt::LeftButton);
    QTest::mouseClick(button, Qt::LeftButton);  // before the card was made anew
    drive::settle();
    ASSERT_EQ(store->jobs().size(), 1);
    EXPECT_EQ(store->jobs().at(0).customerId, "anna");  // by her phone number
    EXPECT_EQ(Navigator::of(page.get()).depth(), 1);
    Navigator::of(page.get()).closeAll();
    drive::settle();
    EXPECT_FALSE(shows("Checked in at the counter"));

    for (int i = 1; i <= 9; ++i) store->addSelfCheckIn({.name = "Customer " + QString::number(i), .problem = "Wet"});
    drive::settle();
    const auto placeOf = [&](const char* name) { return drive::find(*page, name)->mapTo(page.get(), QPoint()).y(); };
    EXPECT_LT(placeOf("Customer 9"), placeOf("Customer 1")) << "who came last stands at the counter now";
    passTime(days(1));
    page->rebuild();
    drive::settle();
    EXPECT_TRUE(shows("18.03.2026 · 15:20 · Wet"));
}

TEST_F(TodayTest, aNewShopIsLedThroughItsFirstSteps) {
    show();
    EXPECT_TRUE(shows("2 of 5 done"));
    click("Print a receipt or a label");
    EXPECT_EQ(shellGoTo().take(), Destination::jobs);
    const QString job = add(JobStatus::intake);
    drive::settle();
    click("Print a receipt or a label");
    EXPECT_EQ(focusedJob().get(), job);
    Navigator::of(page.get()).closeAll();
    drive::settle();
    click("Hide");
    EXPECT_TRUE(shows("You can show it again under Settings › Your shop."));
    EXPECT_FALSE(shows("Get ready"));
}

TEST_F(TodayTest, theOwnerSetsAGoal) {
    const QString job = add(JobStatus::collected, {}, false, 1500);
    store->addPayment(job, {.amount = 1500, .method = "Card"});
    show({1280, 1400});
    click("Set a goal");
    drive::type(*page, "Revenue goal per month (EUR)", "-1.250,50");
    drive::press(*page, Qt::Key_Return);
    EXPECT_EQ(store->settings().monthlyGoal, 1250.5);
    EXPECT_TRUE(shows("1.500,00 € · 100% of 1.250,50 €"));
    click("Change");
    click("Remove goal");
    EXPECT_EQ(store->settings().monthlyGoal, 0);

    click("Repairs");
    add(JobStatus::ready);
    drive::settle();
    EXPECT_TRUE(shows("Best day 2")) << "with the one that was handed over at once";
    QTest::mouseMove(drive::find(*page, "Repairs, last 14 days"), {200, 60});
    drive::grab(*page, "today_repairs");
}

TEST_F(TodayTest, nothingIsChangedWhileTheDataIsOpenElsewhere) {
    store->addTodayNote("Order boxes", DateTime::now());
    show({1280, 1400});
    await(store->flush());  // whoever takes over has the note too
    const std::unique_ptr<AppStore> other = open();
    await(other->takeOver());
    await(store->checkLock());
    ASSERT_TRUE(store->savingStopped());
    drive::settle();
    click("Done");
    EXPECT_FALSE(store->todayNotes().at(0).done);
    click("Hide");
    EXPECT_TRUE(shows("Get ready"));
}

// ---- the bell ----------------------------------------------------------------------------------

TEST_F(TodayTest, theBellCountsWhatWaitsForSomebody) {
    class Bar : public Screen {
        View build() override { return Column{{attentionBell()}}; }
    } bar;
    drive::show(bar, {800, 600});
    drive::click(bar, "Needs attention");
    EXPECT_TRUE(drive::shows(bar, "Nothing needs your attention."));
    drive::press(bar, Qt::Key_Escape);

    const DateTime now = DateTime::now();
    const auto billed = [&](Job& job) {
        job.invoiceNumber = "INV-1";
        job.invoiceDate = now - days(60);
    };
    const QStringList onOneInvoice{add(JobStatus::collected, billed, false, 100), add(JobStatus::collected, billed, false, 100)};
    drive::settle();
    EXPECT_TRUE(drive::shows(bar, "1"));
    for (const QString& id : onOneInvoice) store->editJob(id, [](Job& job) { job.status = JobStatus::cancelled; });
    for (int i = 0; i < 60; ++i) add(JobStatus::repairing, [&](Job& job) { job.promisedAt = now - days(1); });
    add(JobStatus::repairing, [&](Job& job) { job.promisedAt = now - hours(6); });  // today: not yet
    for (int i = 0; i < 39; ++i) add(JobStatus::awaitingApproval);
    drive::settle();
    EXPECT_TRUE(drive::shows(bar, "99"));
    add(JobStatus::awaitingApproval);
    drive::settle();
    EXPECT_TRUE(drive::shows(bar, "99+"));
    drive::click(bar, "Needs attention");
    drive::grab(bar, "today_bell");
    drive::click(bar, "40 jobs are waiting for the customer");
    EXPECT_EQ(jobFilterRequest().take(), "approval");
    EXPECT_EQ(shellGoTo().take(), Destination::jobs);
    EXPECT_EQ(Navigator::of(&bar).depth(), 0);
}

TEST_F(TodayTest, documentsThatGotTheirRealNumbersAreSentAgain) {
    struct : Printer {
        QCoro::Task<bool> share(QString path, QUrl) override {
            shared << QFileInfo(path).fileName();
            co_return true;
        }
        QStringList shared;
    } outlet;
    const QString invoice = store->issueInvoice(add(JobStatus::ready, {}, false, 100));
    const Sale sale = store->createSale({{.description = "Cable", .qty = 1, .unitPrice = 10}}, "Card");
    documentsToSend().set({invoice, sale.number, invoice, "INV-gone"});
    show({1280, 1600});
    for (const QString& text :
         {QString("3 receipts to send"), "Invoice " + invoice, "Receipt " + sale.number, QString("Receipt INV-gone")})
        EXPECT_TRUE(shows(text)) << text.toStdString();
    EXPECT_TRUE(shows("Anna Berg · +45 20 30 40 50"));
    drive::grab(*page, "today_to_send");
    click("Share");
    EXPECT_TRUE(drive::waitUntil([&] { return outlet.shared == QStringList{"Invoice_" + invoice + ".pdf"}; }));
    QTest::mouseClick(highest("Mark as sent"), Qt::LeftButton);
    drive::settle();
    EXPECT_TRUE(shows("2 receipts to send"));
    EXPECT_FALSE(documentsToSend().get().contains(invoice));
    documentsToSend().set({});
    drive::settle();
    EXPECT_FALSE(shows("Mark as sent"));
}
