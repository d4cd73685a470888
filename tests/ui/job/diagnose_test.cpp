/*
 * Tests the tab where a device is checked, through what the page shows and what the job then
 * holds. The fixture gives the job five checks that differ in origin, category and status, and
 * most tests open the tab, press something and read the record again. They cover filtering,
 * answering, undoing and editing, the device's details, and scans that run in the background. Some
 * change the language or text size, which apply to the whole program and are therefore set back at
 * the end.
 */
#include "ui/job/diagnose_tab.h"

#include "diagnostics/diagnostics_engine.h"
#include "diagnostics/scan_texts.h"
#include "models/format.h"
#include "ui/job/job_fixture.h"

using namespace ui;

namespace {

class Diagnose : public JobPageTest {
protected:
    Diagnose() {
        edit([](Job& job) {
            // The order matters, as tests reach for these by index: 1 is the scanned disk, 2 the
            // quiet disk, 3 the pixels. The second disk and the smell have no status given and
            // count as untested.
            job.checks = {
                {.key = "a.ram", .category = "Storage", .label = "Memory", .status = CheckStatus::info, .automated = true},
                {.key = "a.disk", .category = "Storage", .label = "Disk", .status = CheckStatus::pass, .automated = true},
                {.key = "m.disk", .category = "Storage", .label = "Disk is quiet", .weight = 5},
                {.key = "m.screen", .category = "Display", .label = "Pixels", .status = CheckStatus::fail},
                {.key = "c.1", .category = "Custom", .label = "Smell"},
            };
        });
    }
    // The key must exist: the result of the search is used without asking whether anything was
    // found.
    CheckStatus statusOf(const QString& key) { return std::ranges::find(job().checks, key, &CheckResult::key)->status; }
};

TEST_F(Diagnose, theChecklistIsFiltered) {
    open(JobTab::diagnose);
    // Of the five checks the memory is mere information and does not count. Of the other four, the
    // scanned disk has passed and the pixels have failed.
    EXPECT_TRUE(shows("2 of 4 checked")) << "what a scan only tells is no check";
    EXPECT_TRUE(shows("LIVE SCAN · STORAGE"));
    EXPECT_TRUE(shows("STORAGE"));
    click("Problems (1)");
    EXPECT_TRUE(shows("Pixels"));
    EXPECT_FALSE(shows("Smell"));
    click("Storage");
    // The category is added to the filter for problems. The one problem belongs to Display, so
    // Storage has none to show.
    EXPECT_TRUE(shows("No problems found so far."));
    click("Show what's left");
    // The smell is in another category, so this button must also have lifted the choice of
    // Storage.
    EXPECT_TRUE(shows("Smell"));
    EXPECT_FALSE(shows("Pixels"));
}

TEST_F(Diagnose, whatIsAnsweredStaysWhereItIs) {
    // A low window, so that the last check begins out of sight and the filter has to bring it up.
    open(JobTab::diagnose, {1280, 600});
    EXPECT_TRUE(nth("Smell", 0)->visibleRegion().isEmpty());
    click("Show what's left");
    EXPECT_FALSE(nth("Smell", 0)->visibleRegion().isEmpty());
    click("Pass");
    EXPECT_EQ(statusOf("c.1"), CheckStatus::pass);
    // Although the list shows what is left, the answered check must stay in place, or a slip could
    // not be corrected here.
    click("Fail");
    EXPECT_EQ(statusOf("c.1"), CheckStatus::fail) << "it was the wrong button";
    // Two checks were untested and one is answered, hence the 1. Choosing the filter anew is what
    // finally drops the answered one.
    click("To check (1)");
    EXPECT_FALSE(shows("Smell"));
}

TEST_F(Diagnose, theNextScanLeavesAnAnswerThatItCantGive) {
    open(JobTab::diagnose);
    click("Storage ·  scan");
    click("Fail");
    // This scan names the disk but brings no status for it, so the answer given by hand must
    // remain.
    store->applyScan(id, {.checks = {{.key = "a.disk", .automated = true}}});
    EXPECT_EQ(statusOf("a.disk"), CheckStatus::fail);
}

/// The test covers the whole screen meanwhile, so that the tab is laid out anew.
TEST_F(Diagnose, theNameOfACheckHasRoomBesideLongResults) {
    L10n::use("nb");
    setTextScale(1.15);
    edit([](Job& job) { job.checks = {{.key = "c.1", .category = "Custom", .label = "Volumpotensiometer: ingen skraping"}}; });
    open(JobTab::diagnose);
    // The measure is the longest single word in the same font. A narrower label would have to
    // break within that word.
    const int word = QFontMetrics(fontOf(type::label)).horizontalAdvance("Volumpotensiometer:");
    EXPECT_GT(drive::findAll(*page, "Volumpotensiometer: ingen skraping").last()->width(), word);
    setTextScale(1);
    L10n::use("en");
}

TEST_F(Diagnose, aScreenTestCountsInASmallWindowAndInEachLanguage) {
    L10n::use("de");
    // The fixture's phone is replaced by a laptop, because the screen test is offered for a device
    // that can run this program itself.
    store->upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::laptop});
    open(JobTab::diagnose, {800, 1000});
    click(tr("Screen test"));
    // The size changes while the test covers the window, so the tab beneath is laid out anew and
    // the answer must still reach its check.
    page->resize(1600, 900);
    drive::settle();
    // Six steps lead through the colours to the question whether the screen passed.
    for (int colour = 0; colour < 6; ++colour) drive::press(*page, Qt::Key_Right);
    page->resize(800, 1000);
    drive::settle();
    click(tr("Pass"));
    // Set back before the detail is read, since detailOf() words it in the current language.
    L10n::use("en");
    EXPECT_EQ(statusOf("m.screen"), CheckStatus::pass);
    EXPECT_EQ(detailOf(job().checks[3]), "Colour test (white/black/RGB/grey) pass");
}

TEST_F(Diagnose, theRestIsPassedAndTakenBack) {
    open(JobTab::diagnose);
    choose("More for the checklist", "Mark untested as Pass");
    // The two are the quiet disk and the smell. The information about the memory is no untested
    // check.
    EXPECT_TRUE(shows("2 checks marked as Pass"));
    // Changed after the marking and before the undo, which may take back only what still is as it
    // left it.
    edit([](Job& job) { job.checks[2].status = CheckStatus::warn; });
    click("Undo");
    EXPECT_EQ(statusOf("m.disk"), CheckStatus::warn) << "changed since";
    EXPECT_EQ(statusOf("c.1"), CheckStatus::notTested);

    choose("More for the checklist", "Mark untested as Pass");
    // Handing the device over ends the job's work, so the offer to undo the marking must disappear
    // with it.
    store->setStatus(id, JobStatus::collected);  // at the counter
    drive::settle();
    EXPECT_FALSE(shows("Undo"));
}

TEST_F(Diagnose, checksAreAddedDescribedAndRemoved) {
    open(JobTab::diagnose);
    choose("More for the checklist", "Custom check");
    // The blanks around the text must not be stored; the same goes for the detail typed below.
    type("What was tested?", " Hinge ");
    click("Add");
    EXPECT_EQ(job().checks.last().label, "Hinge");
    EXPECT_TRUE(job().checks.last().isCustom());

    click("Pixels");
    EXPECT_FALSE(shows("Remove")) << "it belongs to the device's checklist";
    type("Details / measurement", " Green line ");
    click("Save");
    EXPECT_EQ(job().checks[3].detail, "Green line");

    // A copy of the full list, so that the comparison after the undo also covers the removed
    // check's place and content.
    const QList<CheckResult> before = job().checks;
    click("Smell");
    click("Remove");
    EXPECT_EQ(job().checks.size(), before.size() - 1);
    click("Undo");
    EXPECT_EQ(job().checks, before);
}

TEST_F(Diagnose, aScannedDetailIsEditedInTheLanguageThatShowsIt) {
    L10n::ensure("de");
    L10n::use("de");
    const QString scanned = "2 startup entries";
    edit([&](Job& job) { job.checks[1].detail = scanned; });
    open(JobTab::diagnose);
    click(labelOf(job().checks[1]));
    const QString german = detailOf(job().checks[1]);
    // Makes sure that there is a translation. Without one, the rest would pass and prove nothing.
    EXPECT_NE(german, scanned);
    QWidget* field = drive::findField(*page, tr("Details / measurement"));
    ASSERT_TRUE(field);
    EXPECT_EQ(field->property("plainText"), german);
    click(tr("Save"));
    // Saving the untouched translation must keep the scan's own wording, or the detail would be
    // stuck in German for other languages.
    EXPECT_EQ(job().checks[1].detail, scanned);
    L10n::use("en");
}

TEST_F(Diagnose, deviceInformationComesFromTheRecordBeforeTheScan) {
    // Turns each row into "name=value", so that content and order are compared at once.
    const auto rows = [&](const Device* device) {
        QStringList texts;
        for (const auto& [name, value] : deviceInformation(job(), device)) texts << name + "=" + value;
        return texts;
    };
    edit([](Job& job) {
        job.scanProfile = {{"serial", "SCAN"}, {"osVersion", "Windows 11"}, {"cpu", " i5 "}};
        job.createdAt = DateTime::local(2026, 3, 4, 10);
    });
    const QString received = "Received=" + fmtDateTime(job().createdAt);
    Device device{.type = DeviceType::laptop, .brand = "Zen", .model = "Book", .os = DeviceOs::windows};
    // The device has neither serial number nor system version of its own, so the scan fills both.
    // The blanks around the processor's name are gone, and a value that is missing shows as a
    // dash.
    EXPECT_EQ(rows(&device), QStringList({"Device=Zen Book", "Type=Laptop", "Operating system=Windows 11",
                                          "Serial number / IMEI=SCAN", "Processor=i5", received, "Memory=–"}));
    device.serial = "MINE";
    device.osVersion = "10";
    // Rows three and four now come from the record: 10 wins over the scanned 11, and MINE over
    // SCAN.
    EXPECT_EQ(rows(&device).mid(2, 2), QStringList({"Operating system=Windows 10", "Serial number / IMEI=MINE"}));
    // Without a device its own rows are left out, even those for which the scan has a value.
    EXPECT_EQ(rows(nullptr), QStringList({"Processor=i5", received, "Memory=–"}));
}

TEST_F(Diagnose, aScanCountsAlsoWhenItsTabIsLeft) {
    open(JobTab::diagnose);
    EXPECT_FALSE(shows("Screen test")) << "it would test the shop's screen, not the phone's";
    // The same id replaces the job's device while the tab is open, so the offer has to follow the
    // record without reopening.
    store->upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::tablet, .os = DeviceOs::ipados});
    drive::settle();
    EXPECT_FALSE(shows("Screen test"));
    store->upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::other, .brand = "Brewmaster"});
    drive::settle();
    EXPECT_FALSE(shows("Screen test")) << "on a coffee machine";
    store->upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::laptop});
    drive::settle();
    click("Scan this " + DiagnosticsEngine::platform() + " device");
    click("Run scan");
    // Leaves the tab while the scan may still be running. Its result must reach the job although
    // its page no longer shows it.
    click("Repair");
    ASSERT_TRUE(drive::waitUntil([&] { return job().scannedAt.has_value(); }));
}

TEST_F(Diagnose, theNextKeyAfterAScanLeavesNothing) {
    store->upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::laptop});
    open(JobTab::diagnose);
    const QString scan = "Scan this " + DiagnosticsEngine::platform() + " device";
    drive::tabTo(*page, scan);
    drive::press(*page, Qt::Key_Return);
    // The first Return opens the scan's question, the second accepts it, both without the mouse.
    drive::press(*page, Qt::Key_Return);
    // Waits for the result and for the button, which has to be back before the focus can be
    // judged.
    ASSERT_TRUE(drive::waitUntil([&] { return job().scannedAt && shows(scan); }));
    drive::settle();
    // The focus must have stayed beside the scan button in the tab order, so that the keyboard
    // goes on from where it was.
    EXPECT_EQ(nextTabStop(page.get(), page->window()->focusWidget(), true)->accessibleName(), scan);
}

}  // namespace
