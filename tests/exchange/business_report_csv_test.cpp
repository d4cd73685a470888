#include "exchange/business_report_csv.h"

#include "insights/business_report.h"
#include "support/busy_month.h"

namespace {

using ReportCsv = BusyMonth;

QStringList linesOf(const BusinessReport& report, const AppSettings& settings) {
    return businessReportCsv(report, settings).mid(1).split("\r\n");
}

TEST_F(ReportCsv, HasTheFiguresOfTheReport) {
    const QStringList lines = linesOf(BusinessReport::build(*store, march, april), store->settings());
    EXPECT_EQ(lines.mid(0, 21), QStringList({"Business report;01.03.2026 – 31.03.2026",
                                             "",
                                             "VAT summary;Documents;Net;VAT;Total",
                                             "25,00 %;3;107,53;26,89;134,42",
                                             "20,00 %;1;100,00;20,00;120,00",
                                             "Total;;207,53;46,89;254,42",
                                             "Margin scheme - second-hand goods;2;148,00;12,00;160,00",
                                             "",
                                             "VAT on purchases;Receipts;Net;VAT;Total",
                                             "0,00 %;2;200,00;0,00;200,00",
                                             "20,00 %;1;24,00;4,80;28,80",
                                             "Total;3;224,00;4,80;228,80",
                                             "Margin scheme: VAT on 2 used devices;;;12,00",
                                             "VAT to pay;;;54,09",
                                             "",
                                             "Costs by category (net);Amount",
                                             "Parts and stock;224,00",
                                             "Sales (net);207,53",
                                             "Used devices;148,00",
                                             "Purchases (net);-224,00",
                                             "Sales minus purchases;131,53"}));
    EXPECT_TRUE(lines.contains("Mia;1;119,80;0,0"));
    EXPECT_TRUE(lines.contains("Screen;2;219,80"));
}

TEST_F(ReportCsv, AnEmptyPeriodKeepsItsSections) {
    const QStringList lines =
        linesOf(BusinessReport::build(*store, DateTime::local(2020, 1), DateTime::local(2020, 2)), store->settings());
    EXPECT_TRUE(lines.contains("Total;;0,00;0,00;0,00"));
    EXPECT_TRUE(lines.contains("Average turnaround (days);"));
    EXPECT_EQ(lines.mid(lines.size() - 4), QStringList({"Top repairs;Count;Net", "", "Top parts and products;Qty;Net", ""}));
}

}  // namespace
