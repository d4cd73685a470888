// The small windows in which a job's lines, papers and photos are handled.
#include "models/format.h"
#include "reports/job_documents.h"
#include "support/check_in_fixture.h"
#include "support/desk_fixture.h"
#include "ui/job/job_actions.h"
#include "ui/pages.h"

using namespace ui;

namespace {

class JobDialogs : public DeskTest {
protected:
    JobDialogs() {
        store->upsertCustomer({.id = "anna", .name = "Anna Berg"});
        store->upsertDevice({.id = "phone", .customerId = "anna", .brand = "Apple", .model = "iPhone 15"});
        jobId = store->createJob("anna", "phone", "Cracked screen").id;
        showDesk();
    }
    const Job& job() { return *store->job(jobId); }

    /// The line that the dialog hands back.
    std::optional<LineItem> line;
    Flow edit(std::optional<LineItem> existing) {
        line.reset();
        line = co_await showLineItemDialog(&desk, "Line", false, existing);
    }
    Printer printer;
    QString jobId;
};

TEST_F(JobDialogs, aLineIsTypedAndChanged) {
    edit({});
    drive::settle();
    picture("line_new");
    click("Save");
    EXPECT_EQ(noteAt("Description"), "Required");
    type("Description", " Display ");
    type("Quantity", "0");
    type("Unit price excl. VAT (EUR)", "1.234,50");
    type("Unit cost (internal, optional)", "80");
    type("Part serial number (optional)", "D-17");
    drive::press(desk, Qt::Key_Escape);
    EXPECT_TRUE(shows("Discard what you typed?"));
    click("Cancel");
    click("Save");
    EXPECT_EQ(noteAt("Quantity"), "Enter more than 0");
    type("Quantity", "1");
    click("Save");
    const LineItem display{.description = "Display", .qty = 1, .unitPrice = 1234.5, .unitCost = 80, .serial = "D-17"};
    EXPECT_EQ(line, display);

    // Four decimals are not shown, and not lost by opening and saving.
    const LineItem precise{.description = "Wire", .qty = 0.3333, .unitPrice = 12.3456, .itemId = "wire", .unitCost = 0.0042};
    edit(precise);
    drive::settle();
    click("Save");
    EXPECT_EQ(line, precise);

    edit(display);
    drive::settle();
    click("Labour");
    type("Hours", "1,5");
    picture("line_labour");
    click("Save");
    EXPECT_EQ(line, (LineItem{.description = "Display", .qty = 1.5, .unitPrice = 1234.5, .isPart = false}));
}

TEST_F(JobDialogs, aCalloutBecomesLines) {
    start(showCalloutDialog(&desk, jobId));
    EXPECT_TRUE(shows("Set your call-out fee and travel rate in Settings › Repairs first."));
    click("Cancel");

    store->updateSettings([](AppSettings& s) { s.mileageRate = 0.8; });
    start(showCalloutDialog(&desk, jobId));
    EXPECT_FALSE(drive::find(desk, "Add")->isEnabled());
    type("Distance there and back (km)", "12.5");
    EXPECT_TRUE(shows("Adds " + fmtMoney(10) + " as labour lines."));
    store->updateSettings([](AppSettings& s) { s.pricesIncludeTax = true; });
    store->editJob(jobId, [](Job& job) {
        job.pricesIncludeTax = false;
        job.taxRate = 25;
    });
    drive::settle();
    EXPECT_TRUE(shows("Adds " + fmtMoney(8) + " as labour lines.")) << "this job's prices are without tax";
    store->updateSettings([](AppSettings& s) { s.calloutFee = 40; });
    drive::settle();
    picture("callout");

    // Another PC invoices the job meanwhile: nothing is lost without a word.
    store->editJob(jobId, [](Job& job) { job.invoiceNumber = "INV-7"; });
    click("Add");
    EXPECT_TRUE(job().lineItems.isEmpty());
    EXPECT_TRUE(shows("Invoice " + job().invoiceNumber + " is issued. Lines and tax are locked; a credit note changes them."));
    store->editJob(jobId, [](Job& job) { job.invoiceNumber.clear(); });
    click("Add");
    EXPECT_TRUE(ended);
    ASSERT_EQ(job().lineItems.size(), 1);
    EXPECT_EQ(job().lineItems[0].description, "Travel (12,5 km)");
    EXPECT_EQ(job().lineItems[0].qty, 12.5);
}

TEST_F(JobDialogs, aPhotoIsLookedAtAndDeleted) {
    QFile photo(aPhoto(path("photo.png")));
    ASSERT_TRUE(photo.open(QIODevice::ReadOnly));
    await(store->addPhoto(jobId, photo.readAll(), "png"));
    const QString file = job().photos.first().file;
    start(showPhoto(&desk, jobId, file));
    QWidget& shown = *drive::find(desk, "Photo");
    const auto middle = [&] { return shown.grab().toImage().pixelColor(shown.rect().center() * shown.devicePixelRatio()); };
    EXPECT_TRUE(drive::waitUntil([&] { return middle() == QColor(60, 90, 140); }));
    const auto corner = [&] { return shown.grab().toImage().pixelColor(2, 2); };
    EXPECT_NE(corner(), middle());
    for (int i = 0; i < 9; ++i) drive::press(desk, Qt::Key_Plus);
    EXPECT_EQ(corner(), middle()) << "it fills its place";
    drive::press(desk, Qt::Key_Right);
    picture("photo");
    click("Delete photo");
    click("Delete");
    EXPECT_TRUE(ended);
    EXPECT_TRUE(job().photos.isEmpty());
}

// ---- documents -------------------------------------------------------------------------------

class Papers : public Screen {
public:
    Papers(QString jobId) : m_jobId(std::move(jobId)) {}
    bool enabled = true;

protected:
    View build() override {
        return Scroll{
            Column{{documentCard(m_jobId, JobDoc::intake, enabled), documentCard(m_jobId, JobDoc::label, true, "A note")}}
                .maxWidth(760)
                .pad(28)};
    }

private:
    const QString m_jobId;
};

TEST_F(JobDialogs, aDocumentIsPrintedSharedAndSaved) {
    qputenv("HOME", folder.path().toUtf8());  // where documents are saved
    Papers papers(jobId);
    drive::show(papers);
    printer.waits = true;
    drive::click(papers, "Print label");
    EXPECT_FALSE(drive::isFree(papers, "Share")) << "one way out at a time";
    printer.waits = false;
    EXPECT_TRUE(drive::waitUntil([&] { return drive::isFree(papers, "Share"); }));
    EXPECT_EQ(printer.asked, QStringList{"Label_" + job().number + ".pdf"});

    printer.jams = true;
    drive::click(papers, "Print / preview");
    EXPECT_TRUE(drive::shows(papers, "Could not create the document: Something went wrong. Try again."));

    const QString saved = "Label_" + job().number + ".pdf";
    const auto path = [&] {
        for (QWidget* widget : papers.findChildren<QWidget*>())
            if (widget->isVisible() && widget->accessibleName().endsWith(saved)) return widget->accessibleName();
        return QString();
    };
    drive::click(papers, "Save");
    EXPECT_TRUE(drive::waitUntil([&] { return !path().isEmpty(); }));
    EXPECT_TRUE(QFile::exists(path()));

    drive::click(papers, "Share");  // no program takes files
    EXPECT_TRUE(drive::waitUntil(
        [&] { return drive::shows(papers, "Drag the file " + saved + " from the folder into your message."); }));
    drive::grab(papers, "attach_by_hand");
    drive::click(papers, "Close");

    papers.enabled = false;
    papers.rebuild();
    drive::grab(papers, "documents");
    EXPECT_FALSE(drive::find(papers, "Print / preview")->isEnabled());
    EXPECT_FALSE(path().isEmpty()) << "the card lives on";
}

}  // namespace
