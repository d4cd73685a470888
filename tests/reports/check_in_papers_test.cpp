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

TEST(IntakeReceipt, ShowsASignatureAsLargeWhateverItWasGivenOn) {
    const SampleJob sample;
    const auto firstPage = [&] { return pictureOf(JobDoc(JobDoc::intake).build(sample.records).toPdf(), 0, 100); };
    const QImage small = firstPage();
    QImage largePad = sample::canvas({3600, 1600}, Qt::transparent);
    QPainter(&largePad).drawImage(1500, 700, sample::handwriting());
    sample.addPicture("signature.png", largePad);
    EXPECT_EQ(firstPage(), small);
}

TEST(IntakeReceipt, NamesWhatWasHandedInInTheCustomersLanguage) {
    SampleJob sample;
    sample.records.job.accessories = "Charger, Memory card, red strap";
    sample.records.job.condition = "Ridser";  // chosen while the program spoke Danish
    sample.records.job.problem = "Cracked screen, battery";
    sample.records.customer->language = "de";
    const auto text = [&](JobDoc paper) { return textOf(paper.build(sample.records).toPdf()); };
    EXPECT_EQ(missingIn(text(JobDoc::intake), {"Ladegerät, Speicherkarte, red strap", "Kratzer", "Display gesprungen, Akku"}),
              QStringList());
    EXPECT_TRUE(text(JobDoc::report).contains("Ladegerät, Speicherkarte, red strap")) << "the customer signs for it there";
}

TEST(IntakeReceipt, SaysWhatIsAcceptedWithAPen) {
    SampleJob sample;
    sample.records.job.intakeTerms.clear();
    sample.records.job.intakeSignature.clear();
    sample.records.job.intakeSignedAt.reset();
    const auto text = [&] { return textOf(JobDoc(JobDoc::intake).build(sample.records).toPdf()); };
    EXPECT_EQ(missingIn(text(), {"BY SIGNING, THE CUSTOMER ACCEPTS", "• I have backed up my data."}), QStringList());
    sample.records.job.byPost = true;
    EXPECT_EQ(missingIn(text(), {"ACCEPTS", "Customer signature"}).size(), 2) << "nobody is there to sign";
}

TEST(IntakeReceipt, GoesOnSayingWhatWasSignedByHand) {
    SampleJob sample;
    Job& job = sample.records.job;
    job.intakeSignature.clear();
    job.intakeSignedAt.reset();
    job.condition = "No scratches";
    job.receiptPrintedAt = DateTime::local(2026, 3, 5, 9, 45);
    const Job printed = job;
    job.condition = "Deep scratches";
    setClock([] { return DateTime::local(2026, 3, 5, 9, 50); });  // whoever reads it before signing finds a mistake
    job.keepFormer(printed);
    const auto text = [&] { return textOf(JobDoc(JobDoc::intake).build(sample.records).toPdf()); };
    EXPECT_EQ(missingIn(text(), {"No scratches", "CHANGED AFTER"}).size(), 2);
    EXPECT_TRUE(text().contains("Deep scratches"));

    setClock([] { return DateTime::local(2026, 3, 6, 9); });
    const qsizetype later = text().indexOf("CHANGED AFTER THE CHECK-IN");
    EXPECT_LT(text().indexOf("No scratches"), later) << text().toStdString();
    EXPECT_GT(text().indexOf("Deep scratches"), later);
    job.byPost = true;  // which was forgotten
    EXPECT_EQ(missingIn(text(), {"No scratches", "CHANGED AFTER", "when you collect"}).size(), 3) << text().toStdString();
    EXPECT_TRUE(text().contains("We send your device back by post"));
    setClock(nullptr);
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
