#include "reports/business_report.h"

#include "insights/business_report.h"
#include "models/format.h"
#include "support/pdf.h"
#include "support/busy_month.h"

namespace {

class ReportPaper : public BusyMonth {
protected:
    FinishedDocument paper(DateTime from, DateTime to) const {
        return businessReportPaper(*store, BusinessReport::build(*store, from, to));
    }
};

TEST_F(ReportPaper, showsTheFiguresOfTheReport) {
    const BusinessReport report = BusinessReport::build(*store, march, april);
    const FinishedDocument document = paper(march, april);
    keepPages(document.pdf(), "business_report");
    EXPECT_EQ(document.fileName, "Business-report_2026-03-01_2026-03-31.pdf");
    const QString lines = linesOf(document.pdf());
    const auto row = [](const QString& label, double amount) { return label + ' ' + fmtMoney(amount); };
    EXPECT_EQ(missingIn(lines, {"01.03.2026 – 31.03.2026", row("Total 4", report.net()), "VAT 25% 3 107,53 € 26,89 € 134,42 €",
                                row("VAT on sales", report.tax()), row("Margin scheme: VAT on 2 used devices", 12),
                                row("VAT on purchases", 4.8), row("VAT to pay", report.taxToPay()),
                                row("Parts and stock", 224) + ' ' + row("Total", 224), row("Used devices", 148),
                                row("Sales minus purchases", report.result()), row("Margin on parts", report.partsMargin()),
                                report.repairsText() + " · Counter sales " + fmtMoney(report.counterGross),
                                "Mia 1 119,80 € 0,0 days", "Screen 2 219,80 €", row("Total", report.received())}),
              QStringList());
    EXPECT_LT(lines.indexOf("VAT 25%"), lines.indexOf("VAT 20%"));
}

TEST_F(ReportPaper, anEmptyPeriodHasNoMore) {
    const QByteArray pdf = paper(DateTime::local(2020, 1), DateTime::local(2020, 2)).pdf();
    EXPECT_EQ(
        missingIn(linesOf(pdf), {"No purchases recorded in this period.", "Average turnaround –", "VAT to pay 0,00 €"}),
        QStringList());
    for (const char* absent : {"Purchases (net)", "Technicians", "Top repairs", "Margin scheme"})
        EXPECT_FALSE(textOf(pdf).contains(absent, Qt::CaseInsensitive)) << absent;
}

}  // namespace
