#include "models/format.h"
#include "support/check_in_fixture.h"
#include "ui/job/job_fixture.h"

using namespace ui;

namespace {

class Repair : public JobPageTest {
protected:
    Repair() {
        store->upsertItem({.id = "display",
                           .kind = ItemKind::part,
                           .name = "Display",
                           .price = 250,
                           .cost = 90,
                           .trackStock = true,
                           .stock = 3});
    }
    int stock() { return store->item("display")->stock; }
    QStringList steps() {
        QStringList labels;
        for (const RepairStep& step : job().steps) labels << step.label;
        return labels;
    }
    void apply(const QString& repair) {
        choose("Template for phone", repair);
        click("Add steps");
    }
};

TEST_F(Repair, templatesFillThePlanOnce) {
    open(JobTab::repair);
    apply("Diagnostics only");
    apply("Battery replacement");
    EXPECT_EQ(job().repairTitle, "Battery replacement");
    const qsizetype before = job().steps.size();
    apply("Battery replacement");
    EXPECT_EQ(job().steps.size(), before);
    apply("Charging port repair");
    EXPECT_EQ(job().repairTitle, "Battery replacement + Charging port repair");
    EXPECT_EQ(steps().count("Disassemble"), 1);
}

TEST_F(Repair, aScannedPartIsOfferedAndAddedOnlyThen) {
    PriceItem display = *store->item("display");
    display.barcode = "5701234567899";
    store->upsertItem(display);
    open(JobTab::repair);
    drive::scan(*page, display.barcode);
    EXPECT_TRUE(shows("Display · " + fmtUnitPrice(250)));
    EXPECT_EQ(job().lineItems.size(), 0);
    drive::grab(*page, "scanned_part");
    drive::click(*page, "Add");
    ASSERT_EQ(job().lineItems.size(), 1);
    EXPECT_EQ(stock(), 2);
    store->upsertItem({.id = "copy", .name = "Copied display", .price = 90, .barcode = display.barcode});
    drive::scan(*page, display.barcode);
    drive::click(*page, "Copied display");
    ASSERT_EQ(job().lineItems.size(), 2) << "whoever chose it saw the price";
    EXPECT_EQ(job().lineItems.last().itemId, "copy");
    store->deleteItem("copy");
    store->issueInvoice(id);
    drive::settle();
    drive::scan(*page, display.barcode);
    EXPECT_TRUE(shows("Display · " + fmtUnitPrice(250)));
    EXPECT_FALSE(shows("Add")) << "the lines are billed";
}

TEST_F(Repair, thePickerSaysWholeWhatItsTemplatesAreFor) {
    Device turntable = *store->device("phone");
    turntable.type = DeviceType::turntable;  // whose templates have short names
    store->upsertDevice(turntable);
    open(JobTab::repair);
    page->grab();
    EXPECT_EQ(cutText(*drive::find(*page, "Template for turntable")), QString());
}

TEST_F(Repair, theStepsOfATemplateAreAddedBesideItInLargeGermanToo) {
    L10n::use("de");
    setTextScale(1.3);
    open(JobTab::repair);
    const auto placeOf = [&](const QString& name) { return drive::find(*page, name)->mapTo(page.get(), QPoint()); };
    const QPoint choice = placeOf("Vorlage für Telefon"), button = placeOf("Schritte hinzufügen");
    L10n::use("en");
    setTextScale(1);
    EXPECT_GT(button.x(), choice.x());
}

TEST_F(Repair, stepsAreAddedTickedMovedAndRemoved) {
    edit([](Job& job) { job.steps = {{"A"}, {"B"}, {"A"}}; });
    open(JobTab::repair);
    type("Add a step", " C ");
    click("Money");
    click("Repair");
    drive::findField(*page, "Add a step")->setFocus();
    drive::press(*page, Qt::Key_Return);
    EXPECT_EQ(steps(), QStringList({"A", "B", "A", "C"}));

    clickNth("Move", 1);
    click("Move down");
    EXPECT_EQ(steps(), QStringList({"A", "A", "B", "C"}));

    click("B");
    EXPECT_TRUE(job().steps[2].done);
    clickNth("Remove step", 1);
    EXPECT_EQ(steps(), QStringList({"A", "B", "C"}));
    edit([](Job& job) { job.steps.removeLast(); });
    click("Undo");
    EXPECT_EQ(steps(), QStringList({"A", "A", "B"}));
}

TEST_F(Repair, aStepIsDraggedByItsHandleAlone) {
    edit([](Job& job) { job.steps = {{"A"}, {"B"}}; });
    open(JobTab::repair);
    const auto dragUp = [&](const QString& control, int place) {
        QWidget* from = nth(control, place);
        drag(*from, {from->rect().center(), from->mapFromGlobal(nth("Move", 0)->mapToGlobal(QPoint(2, 2)))});
    };
    dragUp("B", 0);
    EXPECT_EQ(steps(), QStringList({"A", "B"}));
    dragUp("Move", 1);
    EXPECT_EQ(steps(), QStringList({"B", "A"}));

    // The menu is open while another PC puts a step before it.
    clickNth("Move", 0);
    edit([](Job& job) { job.steps.prepend({"New"}); });
    click("Move down");
    EXPECT_EQ(steps(), QStringList({"New", "A", "B"}));
}

TEST_F(Repair, aRemovedLineComesBackWithItsStock) {
    store->addItemToJob(id, "display");
    store->addLine(id, {.description = "Labour", .qty = 1.5, .unitPrice = 80, .isPart = false});
    const QList<LineItem> before = job().lineItems;
    open(JobTab::repair);
    EXPECT_TRUE(shows("2 left in stock") || shows("1 × " + fmtMoney(250) + " · 2 left in stock"));
    clickNth("Remove", 0);
    EXPECT_EQ(stock(), 3);
    click("Undo");
    EXPECT_EQ(job().lineItems, before);
    EXPECT_EQ(stock(), 2);

    clickNth("Remove", 0);
    store->addItemToJob(id, "display");  // by hand
    drive::settle();
    EXPECT_FALSE(shows("Undo"));

    clickNth("Remove", 0);
    const QString number = store->issueInvoice(id);
    drive::settle();
    EXPECT_FALSE(shows("Undo")) << "an issued invoice gets no more lines";
    EXPECT_TRUE(shows("Invoice " + number + " is issued. Lines and tax are locked; a credit note changes them."));
    EXPECT_FALSE(shows("Add"));
}

TEST_F(Repair, aLineRemovedFromAQuoteStaysAwayOnceTheCustomerAnswered) {
    store->addItemToJob(id, "display");
    store->setStatus(id, JobStatus::awaitingApproval);
    open(JobTab::repair);
    click("Remove");
    EXPECT_TRUE(shows("Undo"));
    store->declineQuote(id, false);
    drive::settle();
    EXPECT_FALSE(shows("Undo"));
}

TEST_F(Repair, whoMayNotGiveDiscountsKeepsThePriceAndTheRestOfTheEdit) {
    signInJonas();
    store->addItemToJob(id, "display");
    open(JobTab::repair);
    click("Display");
    type("Quantity", "2");
    type("Unit price incl. VAT (EUR)", "100");
    click("Save");
    EXPECT_EQ(job().lineItems[0].unitPrice, 250);
    EXPECT_EQ(job().lineItems[0].qty, 2);
    EXPECT_EQ(stock(), 1);
}

TEST_F(Repair, aLineThatChangedElsewhereIsNotOverwritten) {
    store->addItemToJob(id, "display");
    open(JobTab::repair);
    click("Display");
    type("Quantity", "2");
    edit([](Job& job) { job.lineItems[0].unitPrice = 199; });
    click("Save");
    EXPECT_EQ(job().lineItems[0].qty, 1);
    EXPECT_TRUE(shows("Someone changed this meanwhile. Check it and try again."));

    click("Add");
    click("Custom line");
    type("Description", "Cleaning");
    type("Unit price incl. VAT (EUR)", "100");
    edit([](Job& job) { job.pricesIncludeTax = false; });
    click("Save");
    EXPECT_EQ(job().lineItems.size(), 1) << "100 with tax is less than 100 without";
}

TEST_F(Repair, theJobKeepsTheShopsRateOnceItsPricesTurn) {
    store->updateSettings([](AppSettings& s) { s.taxRate = 25; });
    edit([](Job& job) { job.taxRate.reset(); });
    store->addLine(id, {.description = "Labour", .qty = 1, .unitPrice = 100, .isPart = false});
    open(JobTab::repair);
    click("Job settings");
    drive::grab(*page, "job_settings");
    click("Prices include VAT");
    EXPECT_EQ(job().taxRate, 25);
    EXPECT_TRUE(shows(fmtMoney(125)));
    type("VAT %", "");
    EXPECT_EQ(job().taxRate, 0);
    type("Warranty (days)", "30,6");
    EXPECT_EQ(job().warrantyDays, 31);
}

}  // namespace
