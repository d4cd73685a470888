#include "reports/job_documents.h"

#include <gmock/gmock.h>

#include "l10n/l10n.h"
#include "support/pdf.h"
#include "sample_job.h"

using testing::Contains;

namespace {

/// Which of these colours a page shows in a larger area.
QList<int> colorsIn(const QByteArray& pdf, const QList<QColor>& colors) {
    QList<int> found;
    for (int page = 0; page < pagesOf(pdf).size(); ++page) {
        const QImage picture = pictureOf(pdf, page, 20);
        for (int i = 0; i < colors.size(); ++i) {
            int pixels = 0;
            for (int at = 0; at < picture.width() * picture.height(); ++at) {
                const QColor pixel(picture.pixel(at % picture.width(), at / picture.width()));
                pixels += std::abs(pixel.red() - colors[i].red()) + std::abs(pixel.green() - colors[i].green()) +
                              std::abs(pixel.blue() - colors[i].blue()) <
                          12;
            }
            if (pixels > 100) found << i;
        }
    }
    std::ranges::sort(found);
    return found;
}

}  // namespace

TEST(IntakeReceipt, ShowsEverythingButTheSecret) {
    SampleJob sample;
    sample.addPicture("photo.jpg", photoOf(QColor(60, 130, 200)));
    const Job& job = sample.records.job;
    sample.records.job.photos = QList<JobPhoto>(3, {.file = "photo.jpg", .at = job.createdAt});
    const QByteArray pdf = JobDoc(JobDoc::intake).build(sample.records).toPdf();
    keepPicture(pictureOf(pdf, 0, 130), "intake-receipt");

    const QString text = textOf(pdf);
    EXPECT_EQ(missingIn(text, {job.number,
                               "Nordlys Mobil & PC",
                               "Havnegade 12",
                               "DK12345678",
                               "Søren Kjærgaard",
                               "Fairwind Pocket 5",
                               "356938035643809",
                               "05.03.2026 09:41",
                               "touch does not react",
                               "SIM card stays",
                               "Scratches on the back",
                               "PHOTOS AT CHECK-IN",
                               "Passcode given to the workshop.",
                               job.intakeTerms[0],
                               job.intakeTerms[1],
                               "Backing up data",
                               "Keep this receipt",
                               "Customer signature · 05.03.2026 09:44",
                               "Technician: Maja",
                               "Made with Tinkerloft",
                               "Page 1 of"}),
              QStringList());
    EXPECT_FALSE(text.contains(job.unlockCode));
    EXPECT_EQ(propertyOf(pdf, "Title"), "Repair receipt " + job.number);
    EXPECT_EQ(propertyOf(pdf, "Creator"), "Tinkerloft Technician Console");
    EXPECT_EQ(scan(pictureOf(pdf, 0, 150)), job.number);
}

TEST(IntakeReceipt, TellsOfAPasscodeThatWasGivenAndOfNoneThatNobodyTyped) {
    SampleJob sample;
    Job& job = sample.records.job;
    const Job signedFor = job;
    const auto tells = [&] { return textOf(JobDoc(JobDoc::intake).build(sample.records).toPdf()).contains("Passcode given"); };
    job.unlockCode.clear();  // as earlier versions kept it
    EXPECT_FALSE(tells());
    job.unlockKind = UnlockKind::none;  // somebody deleted it after the customer had signed
    job.keepFormer(signedFor);
    EXPECT_TRUE(tells());
}

TEST(IntakeReceipt, HoldsTextsFarTooLongAndSixPhotosAtMostInTheCustomersLanguage) {
    SampleJob sample;
    JobRecords& records = sample.records;
    records.customer->language = "de";
    records.customer->name = QString("Donaudampfschifffahrtsgesellschaft").repeated(6);
    records.customer->address = QString("Sehr lange Straße 12, ").repeated(40) + "Ende der Adresse";
    records.device->model = QString("Modell ").repeated(60);
    records.shop.settings.businessName = QString("Reparaturwerkstatt ").repeated(12);
    Job& job = records.job;
    job.technician = QString("Technikerin ").repeated(30) + "Schluss";
    job.problem = QString("Das Gerät startet nicht mehr. ").repeated(400) + "Ende des Problems";
    job.condition = QString("x").repeated(3000) + " Ende des Zustands";
    job.intakeTerms = QStringList(60, "Ich stimme zu. ") << "Letzte Bedingung";
    job.unlockKind = UnlockKind::pattern;
    job.unlockPattern = "1-4-7-8-9";
    const QList<QColor> colors = {{200, 0, 0},   {0, 200, 0},   {0, 0, 200},   {200, 200, 0}, {0, 200, 200},
                                  {200, 0, 200}, {255, 140, 0}, {110, 60, 20}, {120, 0, 120}};
    for (int i = 0; i < colors.size(); ++i) {
        const QString name = QString("p%1.png").arg(i);
        if (i != 1) sample.addPicture(name, photoOf(colors[i]));
        job.photos << JobPhoto{.file = name};
    }
    job.photos.prepend({.file = "p8.png", .caption = "Taken at the bench"});

    const QByteArray pdf = JobDoc(JobDoc::intake).build(records).toPdf();
    const QStringList pages = pagesOf(pdf);
    for (int page = 0; page < std::min<int>(2, pages.size()); ++page)
        keepPicture(pictureOf(pdf, page, 90), QString("intake-receipt-long-%1").arg(page + 1));
    const QString text = textOf(pdf);
    EXPECT_EQ(
        missingIn(text, {"Ende der Adresse", "Schluss", "Ende des Problems", "Ende des Zustands", "Letzte Bedingung", "Telefon"}),
        QStringList());
    EXPECT_EQ(text.count("startet"), 400);
    EXPECT_FALSE(text.contains(job.unlockPattern));
    EXPECT_FALSE(text.contains("Phone"));
    EXPECT_EQ(tr("Customer"), "Customer");
    for (int i = 0; i < pages.size(); ++i) EXPECT_TRUE(pages[i].contains(job.number)) << i;

    EXPECT_EQ(colorsIn(pdf, colors), (QList<int>{0, 2, 3, 4, 5, 6})) << "the second is missing";
}

TEST(IntakeReceipt, LeavesOutWhatIsNotThere) {
    SampleJob sample;
    JobRecords& records = sample.records;
    records.customer.reset();
    records.device.reset();
    records.shop.settings.businessName = " TinkerLoft ";
    records.shop.settings.logoFile = "missing.png";
    records.job = Job{.number = "T-7"};
    records.shop.settings.intakeTerms.clear();
    records.job.intakeSignature = "missing.png";
    records.job.photos = {{.file = "missing.png"}};
    const QByteArray pdf = JobDoc(JobDoc::intake).build(records).toPdf();
    keepPicture(pictureOf(pdf, 0, 90), "intake-receipt-empty");
    const QString text = textOf(pdf);
    EXPECT_EQ(missingIn(text, {"TINKER LOFT", "Unknown customer", "Unknown device", "TERMS", "Customer signature Technician"}),
              QStringList());
    for (const QString& absent : {"UNLOCKING", "PHOTOS", "REPORTED", "ACCEPTS", "Made with"})
        EXPECT_FALSE(text.contains(absent)) << absent.toStdString();
}

TEST(PageHeader, TellsALongNameWhole) {
    SampleJob sample;
    const QString name = sample.records.shop.settings.businessName = "Harbour Phone & Computer Repairs (Bristol) Ltd";
    const QString text = textOf(JobDoc(JobDoc::repairForm).build(sample.records).toPdf());
    EXPECT_TRUE(text.left(text.indexOf("Issued")).contains(name)) << text.toStdString();
}

TEST(ShopLogo, IsFoundAsSoonAsItsFileIsThere) {
    SampleJob sample;
    sample.records.shop.settings.logoFile = "late.png";
    EXPECT_TRUE(PdfKit::shopLogo(sample.records.shop).isNull());
    sample.addPicture("late.png", photoOf(Qt::red));
    EXPECT_FALSE(PdfKit::shopLogo(sample.records.shop).isNull());
}

TEST(JobLabel, ScansBackOnEverySize) {
    SampleJob sample;
    sample.records.customer->name = QString("Bartholomew ").repeated(9);
    for (const LabelSize size : valuesOf<LabelSize>()) {
        sample.records.shop.settings.labelSize = size;
        const QByteArray pdf = JobDoc(JobDoc::label).build(sample.records).toPdf();
        const QImage picture = pictureOf(pdf, 0, 300);
        keepPicture(picture, "label-" + nameOf(size));
        EXPECT_EQ(scan(picture), "TL-2026-0142");
        ASSERT_EQ(pagesOf(pdf).size(), 1);
        const QString text = textOf(pdf);
        EXPECT_EQ(missingIn(text, {"TL-2026-0142", "Bartholomew", "…", "Fairwind", "05.03.2026"}), QStringList());
        EXPECT_LT(text.count("Bartholomew"), 9);
    }
}

TEST(JobDoc, FileNamesHoldNoPath) {
    Job job;
    job.number = "../A:1";
    EXPECT_EQ(JobDoc(JobDoc::intake).fileName(job), "Receipt_.._A_1.pdf");
    EXPECT_EQ(JobDoc(JobDoc::invoice).fileName(job), "Invoice_.._A_1.pdf");
    job.invoiceNumber = "INV/7";
    EXPECT_EQ(JobDoc(JobDoc::invoice).fileName(job), "Invoice_INV_7.pdf");
}
