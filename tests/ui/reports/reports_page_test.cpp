#include "reports_fixture.h"

#include "insights/business_report.h"
#include "reports/report_service.h"
#include "support/ui_fixture.h"

namespace {

class ReportsPageTest : public ReportsTest {
protected:
    /// What a tile or a line of a table says beside its name.
    QStringList valuesAt(const QString& name) {
        QStringList values;
        for (QWidget* label : drive::findAll(*shell, name))
            for (QWidget* beside : label->parentWidget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
                if (beside != label && !beside->accessibleName().isEmpty()) values << beside->accessibleName();
        return values;
    }
    static QString dayName(int day) { return QLocale("en").toString(QDate(2026, 3, day), QLocale::LongFormat); }
    void pickDays(int first, int last) {
        click("Custom");
        click(dayName(first));
        click(dayName(last));
        click("OK");
    }
    const Chooser agrees;  // with the place that is offered
    QStringList exports() const { return QDir(ReportService::exportsDir()).entryList(QDir::Files, QDir::Name); }
};

TEST_F(ReportsPageTest, itShowsTheReportOfThePeriodAndFollowsTheShop) {
    open();
    const BusinessReport report = BusinessReport::build(*store, march, april);
    EXPECT_TRUE(valuesAt("Sales incl. VAT").contains(fmtMoney(report.gross())));
    EXPECT_TRUE(valuesAt("VAT to pay").contains(fmtMoney(report.taxToPay())));
    EXPECT_EQ(report.purchaseCount, 3);
    EXPECT_TRUE(shows("VAT on 3 purchases"));
    EXPECT_TRUE(shows("VAT 25%") && shows("VAT 20%"));

    sell(1000, "Card");
    drive::settle();
    EXPECT_TRUE(valuesAt("Sales incl. VAT").contains(fmtMoney(report.gross() + 1000)));

    const QStringList unpaid = valuesAt("Unpaid invoices (0)");
    EXPECT_FALSE(unpaid.isEmpty());
    click("Last quarter");
    EXPECT_TRUE(shows("01.10.2025 – 31.12.2025") && shows("No sales in this period."));
    EXPECT_EQ(valuesAt("Unpaid invoices (0)"), unpaid);
}

TEST_F(ReportsPageTest, itsDaysCanBePicked) {
    open();
    click("Custom");
    drive::grab(*shell, "reports_days");
    click("Cancel");
    EXPECT_TRUE(drive::isOn(*shell, "This month"));
    pickDays(5, 9);
    EXPECT_TRUE(drive::isOn(*shell, "05.03.2026 – 09.03.2026"));
    const BusinessReport report = BusinessReport::build(*store, DateTime::local(2026, 3, 5), DateTime::local(2026, 3, 10));
    EXPECT_TRUE(valuesAt("Money received").contains(fmtMoney(report.received())));

    click("This month");
    click("Custom");  // opens on the days picked before
    drive::press(*shell, Qt::Key_Right, Qt::ShiftModifier);
    click("OK");
    EXPECT_TRUE(drive::isOn(*shell, "05.03.2026 – 10.03.2026"));
}

TEST_F(ReportsPageTest, theReportLeavesAsASpreadsheetAndOnPaper) {
    QDir(ReportService::exportsDir()).removeRecursively();
    open();
    pickDays(12, 12);
    for (int time = 0; time < 2; ++time) {
        click("Spreadsheet");
        const QString path = QDir(ReportService::exportsDir()).filePath("Business-report_2026-03-12_2026-03-12.csv");
        EXPECT_TRUE(waitFor("Saved " + QDir::toNativeSeparators(path))) << "though no file manager opens";
        EXPECT_TRUE(drive::waitUntil([&] { return drive::isFree(*shell, "Spreadsheet"); }));
    }
    EXPECT_EQ(exports(), QStringList{"Business-report_2026-03-12_2026-03-12.csv"});

    QWidget* print = drive::find(*shell, "Print / PDF");
    for (int time = 0; time < 2; ++time) QTest::mouseClick(print, Qt::LeftButton);
    EXPECT_TRUE(drive::waitUntil([&] { return drive::isFree(*shell, "Print / PDF"); }));
    EXPECT_EQ(printed, QStringList{"Business-report_2026-03-12_2026-03-12.pdf"});
    jams = true;
    click("Print / PDF");
    EXPECT_TRUE(waitFor("Export failed: Something went wrong. Try again."));

    click("This month");
    QDir(ReportService::exportsDir()).mkdir("Business-report_2026-03-01_2026-03-31.csv");  // in the way
    click("Spreadsheet");
    EXPECT_TRUE(
        waitFor("Export failed: The file could not be read or saved. Check that the folder exists and is not read-only."));
    QDir(ReportService::exportsDir()).removeRecursively();
}

TEST_F(ReportsPageTest, anExportIsToldThoughThePageWasLeft) {
    struct Window : ui::Screen {
        bool isLeft = false;
        ui::View build() override { return isLeft ? ui::View(ui::Column{}) : ui::reportsPage(); }
    } window;
    QDir(ReportService::exportsDir()).removeRecursively();
    for (const char* told : {"Saved ", "Export failed: "}) {
        window.isLeft = false;
        window.rebuild();
        drive::show(window);
        qobject_cast<QAbstractButton*>(drive::find(window, "Spreadsheet"))->click();
        window.isLeft = true;
        window.rebuild();
        EXPECT_TRUE(drive::waitUntil([&] {
            return std::ranges::any_of(window.findChildren<QWidget*>(),
                                       [&](const QWidget* text) { return text->accessibleName().startsWith(told); });
        })) << told;
        const QString file = exports().value(0);
        QFile::remove(QDir(ReportService::exportsDir()).filePath(file));
        QDir(ReportService::exportsDir()).mkdir(file);  // in the way of the next one
    }
    QDir(ReportService::exportsDir()).removeRecursively();
}

TEST_F(ReportsPageTest, viewsAreSavedByNameAndAppliedAgain) {
    open();
    const auto saveAs = [&](const QString& name) {
        click("Save view");
        drive::type(*shell, "Name", name);
        click("Save");
    };
    const auto names = [&] {
        QStringList names;
        for (const SavedReportView& view : store->settings().reportViews) names << view.name;
        return names;
    };
    saveAs("People");
    saveAs("  ");
    saveAs("people");
    click("Technician");
    click("Count");
    pickDays(5, 9);
    saveAs(" People ");
    EXPECT_EQ(names(), (QStringList{"people", "People"}));

    open();  // no days are picked now
    click("People");
    EXPECT_TRUE(drive::isOn(*shell, "Technician") && drive::isOn(*shell, "Count") && drive::isOn(*shell, "This month"));
    EXPECT_TRUE(shows("Mia"));
    store->updateSettings([](AppSettings& settings) { settings.reportViews[0].by = "weather"; });
    drive::settle();
    click("people");
    EXPECT_TRUE(drive::isOn(*shell, "Technician") && drive::isOn(*shell, "Total"));

    click("Remove people");
    EXPECT_TRUE(shows("Remove the saved view \"people\"?"));
    click("Remove");
    EXPECT_EQ(names(), QStringList{"People"});
}

TEST_F(ReportsPageTest, serviceReportsArePrintedAndShared) {
    for (int i = 0; i < 52; ++i) {
        const QString id = store->createJob("anna", "phone", "Broken", "Mia").id;
        if (i == 0) continue;  // nothing to report
        store->addLine(id, {.description = "Glass", .qty = 1, .unitPrice = 10});
        if (i == 1) store->setStatus(id, JobStatus::cancelled);
    }
    open();
    EXPECT_TRUE(shows("Showing the latest 50. Open older ones from Jobs."));
    const auto isIdle = [&] { return drive::isFree(*shell, "Preview / print") && drive::isFree(*shell, "Share"); };
    ui::reveal(drive::find(*shell, "Service reports"));
    drive::settle();
    click("Preview / print");
    EXPECT_TRUE(drive::waitUntil(isIdle));
    click("Share");
    EXPECT_TRUE(drive::waitUntil([&] { return !shared.isEmpty(); }));
    EXPECT_EQ(printed.size(), 1);
    EXPECT_TRUE(drive::waitUntil(isIdle));
    jams = true;
    click("Preview / print");
    EXPECT_TRUE(waitFor("Report failed: Something went wrong. Try again."));
}

TEST_F(ReportsPageTest, pictures) {
    store->updateSettings([](AppSettings& settings) {
        settings.aiKey = "sk-secret";
        settings.reportViews << SavedReportView{"Who earns", "technician", "total", "thisMonth"};
    });
    open();
    picture("reports", 1280);
    picture("reports", 800);
    L10n::use("de");
    ui::setTextScale(1.3);
    open();
    picture("reports_de", 1280);
    picture("reports_de", 800);
    ui::setTextScale(1);
    L10n::use("en");
}

}  // namespace
