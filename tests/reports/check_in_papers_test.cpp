#include "l10n/l10n.h"
#include "support/pdf.h"
#include "reports/job_documents.h"
#include "sample_job.h"

TEST(IntakeReceipt, IsSignedOnThePageThatSaysWhatFor) {
    SampleJob sample;
    const QString problem = "The device does not start any more.\n";
    int broken = 0;
    for (int lines = 20; lines < 50; lines += 3) {
        sample.records.job.problem = problem.repeated(lines);
        const QStringList pages = pagesOf(JobDoc(JobDoc::intake).build(sample.records).toPdf());
        const QString signedPage = pages[pages.size() - 1];
        broken += pages.size() > 1;
        EXPECT_TRUE(signedPage.contains("Customer signature")) << lines;
        EXPECT_TRUE(signedPage.contains("THE CUSTOMER ACCEPTS")) << lines;
    }
    EXPECT_GT(broken, 0);
}

TEST(IntakeReceipt, SaysWhatIsAcceptedWithAPen) {
    SampleJob sample;
    sample.records.job.intakeTerms.clear();
    sample.records.job.intakeSignature.clear();
    const QString text = textOf(JobDoc(JobDoc::intake).build(sample.records).toPdf());
    EXPECT_EQ(missingIn(text, {"THE CUSTOMER ACCEPTS", "I have backed up my data."}), QStringList());
}

TEST(JobLabel, ShowsLongNumbersWhole) {
    SampleJob sample;
    for (const LabelSize size : valuesOf<LabelSize>()) {
        sample.records.shop.settings.labelSize = size;
        for (const QString& number : {"T-0167-WERKSTATT-2026-0167", "T-0334-WERKSTATT-2026-0334", "T-9352-WERKSTATT-2026-9352"}) {
            sample.records.job.number = number;
            EXPECT_TRUE(textOf(JobDoc(JobDoc::label).build(sample.records).toPdf()).contains(number)) << number.toStdString();
        }
    }
}
