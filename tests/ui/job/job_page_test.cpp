#include "models/format.h"
#include "support/check_in_fixture.h"
#include "support/pictures.h"
#include "ui/job/job_fixture.h"
#include "ui/pages.h"
#include "ui/shared/thumbnail.h"

using namespace ui;

namespace {

class JobPages : public JobPageTest {};

TEST_F(JobPages, looksGoodWithAllThatAJobCanHold) {
    store->updateSettings([](AppSettings& s) {
        s.intakeTerms = {"The shop may open the device.", "Data may be lost; the customer has a backup."};
    });
    store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = 250, .unitCost = 300});
    store->addLine(id, {.description = "Labour", .qty = 1.5, .unitPrice = 80, .isPart = false});
    for (int i = 0; i < 9; ++i) store->addNote(id, "Called the customer, who will come on Friday", i % 2);
    store->markByPost(id, "Harbour Street 5, 8000 Aarhus", "PN 1234");
    edit([](Job& job) {
        job.steps = {{"Open it", true}, {"Replace the display"}, {"Close it"}};
        job.scanProfile = {{"cpu", "A16"}, {"ram", "6 GB"}};
        job.checks[0].status = CheckStatus::pass;
        job.checks[1].status = CheckStatus::fail;
        job.checks[1].detail = "Dead zone at the top";
        job.unlockKind = UnlockKind::pattern;
        job.unlockPattern = "1-2-3-6-9";
        job.declinedLines = {{.description = "Battery", .qty = 1, .unitPrice = 90}};
        job.photos = {{.file = "gone.jpg"}};
        job.promisedAt = DateTime::now() + days(2);
    });
    for (const bool large : {false, true}) {
        if (large) {
            L10n::use("de");
            setTextScale(1.3);
        }
        open();
        for (const JobTab tab : {JobTab::overview, JobTab::checkIn, JobTab::diagnose, JobTab::repair}) {
            page->showTab(tab);
            for (const QSize size : {QSize(1280, 1400), QSize(800, 600)}) {
                page->resize(size);
                drive::grab(*page, QString("job_%1_%2%3").arg(int(tab)).arg(size.width()).arg(large ? "_de" : ""));
            }
        }
    }
    L10n::use("en");
    setTextScale(1);
}

TEST_F(JobPages, aDeletedJobSaysSoAndTheFocusedJobComesBack) {
    focusedJob().set("another");
    open();
    EXPECT_EQ(focusedJob().get(), id);
    store->deleteJob(id);
    drive::settle();
    EXPECT_TRUE(shows("This job was deleted."));
    EXPECT_FALSE(shows("Overview"));
    page.reset();
    drive::settle();
    EXPECT_EQ(focusedJob().get(), "another");
    focusedJob().set({});
}

TEST_F(JobPages, onlyWhatTheBooksDontNeedIsCancelledOrDeleted) {
    store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = 250});
    const QString number = store->issueInvoice(id);
    open();
    choose("More for this job", "Cancel job");
    EXPECT_TRUE(shows("Invoice " + number + " is issued. Credit it on the Money tab before cancelling the job."));
    click("More for this job");
    EXPECT_FALSE(drive::find(*page, "Invoiced jobs stay for the books")->isEnabled());
    drive::press(*page, Qt::Key_Escape);

    id = store->createJob("anna", "phone", "Battery").id;
    open();
    choose("More for this job", "Cancel job");
    click("Cancel job");
    EXPECT_EQ(job().status, JobStatus::cancelled);
    choose("More for this job", "Reopen job");
    EXPECT_EQ(job().status, JobStatus::diagnosing);
    choose("More for this job", "Delete job");
    click("Delete");
    EXPECT_FALSE(store->job(id));
}

TEST_F(JobPages, anInvoiceThatIsStillOpenIsPaidThere) {
    store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = 250});
    store->handOver(id);
    open();
    EXPECT_TRUE(shows(fmtMoney(store->balance(job())) + " to pay"));
    drive::grab(*page, "job_to_pay");
    click("Record payment");
    click("Card");
    click("Save");
    EXPECT_FALSE(store->isUnpaid(job()));
    EXPECT_FALSE(shows("Record payment")) << "it is done";
}

TEST_F(JobPages, aJobThatWasHandedOverMeanwhileIsNotTakenUpAgain) {
    open();
    click("Change status");
    store->handOver(id);  // on another computer
    click("In repair");
    EXPECT_TRUE(shows("Someone changed this meanwhile. Check it and try again."));
    EXPECT_EQ(job().status, JobStatus::collected);
}

// ---- overview ------------------------------------------------------------------------------------

TEST_F(JobPages, notesAreWrittenDeletedAndBroughtBack) {
    for (int i = 0; i < 9; ++i) store->addNote(id, QString("Note %1").arg(i));
    open();
    EXPECT_FALSE(shows("Note 0"));
    click("Show 2 more");
    EXPECT_TRUE(shows("Note 0"));

    const QString hint = "What did you find, try, order or tell the customer?";
    type(hint, "   ");
    click("Add note");
    EXPECT_EQ(job().notes.last().text, "Note 8");
    type(hint, "New battery ordered");
    click("Repair");
    click("Overview");
    click("Internal only");
    click("Add note");
    EXPECT_EQ(job().notes.last().text, "New battery ordered") << "a look at another tab keeps what was written";
    EXPECT_FALSE(job().notes.last().internal);
    EXPECT_TRUE(shows("Internal only")) << "the next remark isn't for the customer";

    const QList<NoteEntry> before = job().notes;
    click("Delete note");
    EXPECT_EQ(job().notes.size(), before.size() - 1);
    click("Undo");
    EXPECT_EQ(job().notes, before);
}

TEST_F(JobPages, costsAreToldOnlyToThoseWhoMaySeeReports) {
    store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = 250, .unitCost = 300});
    store->updateSettings([](AppSettings& s) {
        s.depositAbove = 100;
        s.depositPercent = 20;
    });
    signInJonas();
    open();
    EXPECT_TRUE(shows("Record deposit"));
    EXPECT_FALSE(shows("Check prices"));
    await(store->signIn("Mia", "1234"));
    drive::settle();
    click("Check prices");
    EXPECT_TRUE(isOn("Repair"));
}

TEST_F(JobPages, aMessageThatFailedIsSentAgainFromThere) {
    edit([](Job& job) { job.untold = MessageKind::received; });
    for (const int width : {800, 1280}) {
        open(JobTab::overview, {width, 800});
        drive::grab(*page, QString("job_untold_%1").arg(width));
    }
    EXPECT_TRUE(shows("Device received: the customer was not told"));
    click("Message");
    EXPECT_TRUE(drive::isOn(*page, "Device received"));
}

TEST_F(JobPages, theDayPromisedIsSetAndCleared) {
    setNow(DateTime::local(2026, 3, 4, 10));
    open();
    click("Set date");
    click("OK");
    EXPECT_EQ(job().promisedAt, DateTime::local(2026, 3, 4, 17));
    EXPECT_EQ(job().notes.last().text, "Promised for " + fmtDate(DateTime::now()));
    click("Clear");
    EXPECT_FALSE(job().promisedAt);

    setNow(DateTime::local(2026, 3, 4, 17, 40));
    click("Set date");
    click("OK");
    EXPECT_FALSE(job().isLate(DateTime::local(2026, 3, 4, 23, 59)));
    EXPECT_TRUE(job().isLate(DateTime::local(2026, 3, 5)));
}

// ---- check-in ----------------------------------------------------------------------------------------

TEST_F(JobPages, aParcelIsPutRightAlsoOnceItIsGone) {
    store->updateSettings([](AppSettings& s) { s.returnShippingFee = 60; });
    open(JobTab::checkIn);
    click("Received by post");
    type("Tracking number it came with (optional)", "PN 7");
    click("Send it back to");
    type("Address", "c/o Berg");
    click("Save");
    EXPECT_EQ(job().lineItems.size(), 1);
    click("Received by post");
    EXPECT_FALSE(job().byPost);
    EXPECT_TRUE(job().lineItems.isEmpty()) << "who comes for it pays no shipping";
    click("Received by post");
    EXPECT_EQ(job().returnAddress + ", " + job().inboundTracking, "c/o Berg, PN 7");

    store->setStatus(id, JobStatus::ready);
    store->shipBack(id, paying(store->balance(job()), "Card"), {}, 0);
    drive::settle();
    click("Send it back to");
    type("Address", "Hill 1");
    click("Save");
    EXPECT_EQ(job().addressToReturn(nullptr), "Hill 1") << "as the report shall say";
    EXPECT_EQ(job().notes.last().text, "Send it back to: c/o Berg → Hill 1");
    type("Tracking number", "DK 9");  // which the post office tells later
    EXPECT_EQ(job().returnTracking, "DK 9");
}

TEST_F(JobPages, noPatternIsKeptOfADeviceThatWasHandedOverWhileItWasDrawn) {
    open(JobTab::checkIn);
    drawPattern(*page);
    store->setStatus(id, JobStatus::collected);  // at the counter
    click("Save");
    EXPECT_FALSE(job().hasUnlockSecret());
}

TEST_F(JobPages, theUnlockSecretGoesWhenItsKindChanges) {
    open(JobTab::checkIn);
    EXPECT_FALSE(isOn("Passcode") || isOn("Pattern") || isOn("None / not given"));
    click("Passcode");
    type("Passcode, PIN or password", "1234");
    EXPECT_EQ(job().unlockCode, "1234");
    click("Pattern");
    click("Cancel");
    EXPECT_EQ(job().unlockCode, "1234");
    click("Pattern");
    click("Delete");
    EXPECT_TRUE(isOn("Pattern"));
    EXPECT_EQ(job().unlockKind, UnlockKind::none) << "until one is drawn";
    EXPECT_EQ(job().unlockCode, "");

    click("Passcode");
    type("Passcode, PIN or password", "1234");
    store->setStatus(id, JobStatus::cancelled);
    drive::settle();
    EXPECT_FALSE(drive::findField(*page, "Passcode, PIN or password")) << "also with the cursor in the field";
    EXPECT_TRUE(shows("Unlock code deleted"));
    EXPECT_FALSE(drive::find(*page, "Pattern")->isEnabled()) << "of a device that has left";
}

TEST_F(JobPages, whoErasesThePasscodeGoesOnTypingTheNewOne) {
    edit([](Job& job) { job.unlockKind = UnlockKind::code, job.unlockCode = "1234"; });
    open(JobTab::checkIn);
    type("Passcode, PIN or password", "");
    type("Passcode, PIN or password", "77");
    EXPECT_EQ(job().unlockCode, "77");
    EXPECT_EQ(job().unlockKind, UnlockKind::code);
}

TEST_F(JobPages, noSecretIsKeptOfADeviceThatLeftWhileItWasDrawn) {
    edit([](Job& job) { job.unlockKind = UnlockKind::pattern; });
    open(JobTab::checkIn);
    drawPattern(*page);
    store->setStatus(id, JobStatus::collected);
    click("Save");
    EXPECT_FALSE(job().hasUnlockSecret());
}

TEST_F(JobPages, droppedTermsStayOnTheirJob) {
    store->updateSettings([](AppSettings& s) { s.intakeTerms = {"One", "Two"}; });
    edit([](Job& job) { job.intakeTerms = {"Old"}; });
    open(JobTab::checkIn);
    click("Two");
    EXPECT_EQ(job().intakeTerms, QStringList({"Old", "Two"}));
    click("Tick all");
    EXPECT_EQ(job().intakeTerms, QStringList({"One", "Two", "Old"}));
    click("Untick all");
    EXPECT_TRUE(job().intakeTerms.isEmpty());
}

TEST_F(JobPages, signedTermsChangeOnlyWithTheNextSignature) {
    store->updateSettings([](AppSettings& s) { s.intakeTerms = {"One", "Two"}; });
    edit([](Job& job) {
        job.intakeTerms = {"One"};
        job.condition = "Scratched";
    });
    await(store->setSignature(id, "png", false));
    open(JobTab::checkIn);
    EXPECT_FALSE(shows("The check-in details were changed after the customer signed."));
    type("Condition at check-in", "Scratched, dents");
    EXPECT_TRUE(shows("The check-in details were changed after the customer signed."));
    drive::grab(*page, "check_in_changed");
    click("Two");
    EXPECT_EQ(job().intakeTerms, QStringList("One"));
    clickNth("Sign again", 0);
    EXPECT_TRUE(
        shows("I confirm the device details, condition and accessories and accept the repair terms.\n"
              "Device: Acme One · F2LXK81\nReported problem: Cracked screen\nafter a fall\n"
              "Condition at check-in: Scratched, dents"));
    EXPECT_TRUE(drive::isOn(*page, "One") && drive::isOn(*page, "Two"));
    drag(*drive::find(*page, "Customer signature"), {{60, 200}, {120, 120}, {200, 220}, {260, 150}});
    click("Done");
    EXPECT_TRUE(drive::waitUntil([&] { return job().intakeTerms == QStringList({"One", "Two"}); }));
}

TEST_F(JobPages, whoSignsLaterAcceptsTheTermsOfTheCheckIn) {
    store->updateSettings([](AppSettings& s) { s.intakeTerms = {"One", "Two"}; });
    open(JobTab::checkIn);
    click("Sign now");
    click("Two");
    drag(*drive::find(*page, "Customer signature"), {{60, 200}, {120, 120}, {200, 220}, {260, 150}});
    click("Done");
    EXPECT_TRUE(drive::waitUntil([&] { return job().intakeTerms == QStringList("One"); }));
}

TEST_F(JobPages, photosAreShownSmallAsSoonAsTheyAreThere) {
    QImage picture(1600, 1200, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    picture.save(path("side.png"));
    const auto shown = [&] {
        return std::ranges::count_if(page->findChildren<QWidget*>(), [](QWidget* widget) {
            return dynamic_cast<ThumbnailWidget*>(widget) &&
                   widget->grab().toImage().pixelColor(widget->rect().center()).green() > 100;
        });
    };
    const Chooser chooser({path("side.png"), path("side.png")});
    open(JobTab::checkIn);
    click("Add photos");
    EXPECT_TRUE(drive::waitUntil([&] { return shows("Photos (2)") && shown() == 2; }));

    // The record of another PC's photo comes before the photo.
    store->editJob(id, [](Job& job) { job.photos << JobPhoto{.file = "later.png"}; });
    EXPECT_TRUE(drive::waitUntil([&] { return shows("Photos (3)"); }));
    drive::finishWork();
    EXPECT_EQ(shown(), 2);
    picture.save(store->mediaFile("later.png"));
    store->saveQuietly();
    EXPECT_TRUE(drive::waitUntil([&] { return shown() == 3; }));
}

TEST_F(JobPages, aPhotoThatCannotBeKeptIsToldOnEveryTab) {
    QImage(1600, 1200, QImage::Format_RGB32).save(path("side.png"));
    QDir(store->mediaDir()).removeRecursively();
    QFile inTheWay(store->mediaDir());
    ASSERT_TRUE(inTheWay.open(QIODevice::WriteOnly));
    const Chooser chooser({path("side.png")});
    open(JobTab::checkIn);
    click("Add photos");
    click("Repair");
    EXPECT_TRUE(drive::waitUntil([&] {
        return shows(
            "Could not add photo: The file could not be read or saved. Check that the folder exists and is not read-only.");
    }));
}

}  // namespace
