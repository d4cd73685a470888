#include "reports/verification_report.h"

#include "support/pdf.h"
#include "support/store_fixture.h"

namespace {

using VerificationReport = StoreTest;

DeviceReport phone() {
    const ReportRow battery{"Battery health", "About 77%", RowStatus::attention},
        root{"Root", "Root indicators found", RowStatus::fail};
    return {.platform = "Android",
            .model = "Galaxy A52",
            .osVersion = "Android 14",
            .serial = "R58N000AAAA",
            .capacity = "128 GB",
            .batteryHealth = 77,
            .sections = {{"Battery", {battery}}, {"Security", {root, {"Encryption", "On"}}}},
            .time = DateTime::local(2026, 12, 25, 9, 5)};
}

TEST_F(VerificationReport, saysWhatWasReadByWhomAndWhatIsWrong) {
    const QByteArray pdf = verificationReport(*store, phone(), "Mia").pdf();
    keepPages(pdf, "verification");
    EXPECT_EQ(missingIn(textOf(pdf),
                        {"Galaxy A52", "Android 14 · 128 GB · S/N R58N000AAAA", "1 problem found", "77%", "About 77% Attention",
                         "Root indicators found Problem", "Read over USB on 25.12.2026 09:05 by Mia."}),
              QStringList());
    DeviceReport usual = phone();
    const ReportRow row{"Serial number", "Check Settings › General › About › Parts and Service History", RowStatus::unknown};
    usual.sections.clear();
    for (const int rows : {11, 7, 3, 3, 6}) usual.sections << ReportSection{"Device", QList<ReportRow>(rows, row)};
    for (const QString language : {"nl", "fr", "en"}) {
        store->updateSettings([&](AppSettings& settings) { settings.documentLanguage = language; });
        const QByteArray usualPdf = verificationReport(*store, usual, "Mia").pdf();
        keepPages(usualPdf, "verification-usual-" + language);
        EXPECT_EQ(pagesOf(usualPdf).size(), 1) << language.toStdString();
    }
    DeviceReport silent = phone();
    silent.batteryHealth.reset();
    silent.sections = QList<ReportSection>(40, {"Storage", {{"Free space", "10 GB", RowStatus::normal}}});
    const QByteArray longPdf = verificationReport(*store, silent, "").pdf();
    EXPECT_GT(pagesOf(longPdf).size(), 1);
    EXPECT_TRUE(textOf(longPdf).contains("No problems found"));
    const QImage picture(await(saveVerificationReport(verificationReport(*store, silent, ""))).last());
    EXPECT_GT(picture.height(), 2 * picture.width()) << "of all pages";
}

TEST_F(VerificationReport, isSavedWithItsPicture) {
    const QStringList paths = await(saveVerificationReport(verificationReport(*store, phone(), "")));
    ASSERT_EQ(paths.size(), 2);
    EXPECT_TRUE(paths[0].endsWith("Verification_Galaxy-A52_R58N000AAAA_20261225-0905.pdf"));
    EXPECT_GT(QImage(paths[1]).width(), 1000);
}

}  // namespace
