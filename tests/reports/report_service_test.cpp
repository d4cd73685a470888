#include "reports/report_service.h"

#include <QApplication>
#include <QLabel>
#include <QPrinter>
#include <QTimer>

#include "support/pdf.h"
#include "reports/document_outlet.h"
#include "reports/page/picture.h"
#include "reports/page/text.h"
#include "reports/papers.h"
#include "reports/print_pages.h"
#include "reports/print_preview.h"
#include "reports/usual_printers.h"
#include "support/stand_in_tools.h"
#include "support/store_fixture.h"

using namespace page;

namespace {

FinishedDocument document(const QString& name) {
    return {Document({"Seen"}, {.paper = printA4(), .body = Text("In the preview", {.size = 40})}), name, printA4()};
}

/// Somebody at the desk who prints and shares, or does not.
class Desk : public DocumentOutlet {
public:
    QCoro::Task<bool> print(FinishedDocument document) override {
        seen << "print " + document.fileName;
        co_return agrees;
    }
    QCoro::Task<bool> share(QString path, QUrl) override {
        seen << "share " + path;
        co_return agrees;
    }
    QCoro::Task<> reveal(QString path) override {
        seen << "reveal " + path;
        co_return;
    }

    bool agrees = true;
    QStringList seen;
};

class ReportServiceTest : public StoreTest {
protected:
    ReportServiceTest() { DocumentOutlet::replace(&desk); }
    ~ReportServiceTest() override { DocumentOutlet::replace(nullptr); }
    void preview() { await(ReportService::preview(*store, document("a.pdf"))); }
    bool printedOnce() const { return store->settings().printedOnce; }

    Desk desk;
};

QByteArray contentOf(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

}  // namespace

TEST_F(ReportServiceTest, SavesOverTheOldCopyAndNeverOutsideItsFolder) {
    QDir(QFileInfo(ReportService::reportsDir()).path()).removeRecursively();
    const QString first = await(ReportService::saveBytes("one", "R/../1.pdf"));
    const QString second = await(ReportService::saveBytes("two", "R/../1.pdf"));
    EXPECT_EQ(first, second);
    EXPECT_EQ(contentOf(first), "two");
    EXPECT_EQ(QFileInfo(first).absolutePath(), ReportService::reportsDir());
    EXPECT_EQ(QDir(ReportService::reportsDir()).entryList(QDir::Files).size(), 1);
}

TEST_F(ReportServiceTest, OnlyADocumentThatWentOutCounts) {
    desk.agrees = false;
    preview();
    EXPECT_FALSE(await(ReportService::share(*store, document("b.pdf"))));
    EXPECT_FALSE(printedOnce());
    const QString path = ReportService::reportsDir() + "/b.pdf";
    EXPECT_EQ(desk.seen, (QStringList{"print a.pdf", "share " + path, "reveal " + path}));
    EXPECT_EQ(textOf(contentOf(path)), "In the preview");
    desk.agrees = true;
    EXPECT_TRUE(await(ReportService::share(*store, document("b.pdf"))));
    EXPECT_TRUE(printedOnce());
}

TEST_F(ReportServiceTest, SampleRecordsDoNotCountAsTheShopsFirstDocument) {
    ShopData data = store->data();
    data.customers.append({.id = "demo-customer"});
    data.jobs.append({.id = "demo-job"});
    data.settings.demoIds = {"demo-customer", "demo-job"};
    store->apply(data);
    preview();
    EXPECT_FALSE(printedOnce());
    data.jobs.append({.id = "real"});
    store->apply(data);
    preview();
    EXPECT_TRUE(printedOnce());
}

#ifndef Q_OS_WIN
TEST(SystemOutlet, AMessageIsOpenBeforeTheMailProgramIsClosed) {
    StandInTools tools;
    tools.tool("xdg-mime", {{"*", "echo org.thunderbird.desktop"}});
    tools.tool("xdg-email", {{"*busy.pdf", "sleep 8; exit 1"}, {"*fails.pdf", "exit 4"}});
    EXPECT_TRUE(await(DocumentOutlet::current().share("/tmp/busy.pdf", {})));
    EXPECT_FALSE(await(DocumentOutlet::current().share("/tmp/fails.pdf", {})));
    tools.tool("xdg-mime", {{"*", "echo browser.desktop"}});
    EXPECT_FALSE(await(DocumentOutlet::current().share("/tmp/busy.pdf", {}))) << "it would leave the file out";
}
#endif

TEST(PrintPreview, ShowsTheDocumentAndClosingItPrintsNothing) {
    QTimer::singleShot(300, [] {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* preview = dynamic_cast<PrintPreview*>(window)) {
                keepPicture(preview->grab().toImage(), "print-preview");
                const auto labels = preview->findChildren<QLabel*>();
                EXPECT_TRUE(std::ranges::any_of(labels, [](QLabel* label) { return label->text() == "Change to give: 5"; }));
                for (int height = 500; height < 900; height += 3) preview->resize(height * 16 / 10, height);  // ends
                preview->reject();
            }
    });
    FinishedDocument seen = document("Seen.pdf");
    seen.told = "Change to give: 5";
    EXPECT_FALSE(await(DocumentOutlet::current().print(seen)));
}

TEST(PrintPages, GivesThePrinterTextLinksAndBarsOnPagesThatFit) {
    const auto printed = [](const Document& document, const Paper& paper, int onlyPage = 0, int resolution = 1200) {
        const QTemporaryDir dir;
        const QString path = dir.filePath("printed.pdf");
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFormat(QPrinter::PdfFormat);
        printer.setOutputFileName(path);
        printer.setResolution(resolution);
        preparePrinter(printer, paper);
        if (onlyPage) printer.setFromTo(onlyPage, onlyPage);
        EXPECT_TRUE(await(printPages(printer, {document, {}, paper})));
        return contentOf(path);
    };
    const Paper sheets = printA4();
    const QString code = "A-LONG-CODE-OF-MANY-BARS-0123456789";
    const Block head = Column{Text("Pay online", {.link = "https://pay.example.com/"}), Barcode(code, 30)};
    const Document pages({"Two"}, {.paper = sheets, .body = Column{head, Space(690), Text("The end")}});
    const QByteArray two = printed(pages, sheets);
    EXPECT_EQ(propertyOf(two, "Pages"), "2");
    EXPECT_EQ(propertyOf(two, "Page size"), "595 x 842 pts (A4)");
    EXPECT_EQ(textOf(two), "Pay online The end");
    EXPECT_TRUE(two.contains("/URI (https://pay.example.com/)"));
    EXPECT_EQ(scan(pictureOf(two, 0, 150)), code);
    EXPECT_EQ(textOf(printed(pages, sheets, 2)), "The end");

    // A label lies as the printer feeds it, and reads along its longer side.
    for (const LabelSize size : {LabelSize::brother62x29, LabelSize::dymo89x36}) {
        const Paper label = labelPaper(size);
        QPrinter printer;
        preparePrinter(printer, label);
        const bool isTurned = size == LabelSize::dymo89x36;
        EXPECT_EQ(printer.pageLayout().pageSize().sizePoints(), isTurned ? QSize(102, 252) : QSize(176, 82));
        EXPECT_TRUE(printer.pageLayout().margins().isNull()) << "Windows moves the page by them, and cuts off its right";
        const QByteArray sticker = printed({{"Label"}, {.paper = label, .body = Text("TL-2026-0001")}}, label);
        EXPECT_EQ(propertyOf(sticker, "Page size"), isTurned ? "252 x 102 pts" : "176 x 82 pts");
        EXPECT_EQ(textOf(sticker), "TL-2026-0001");
        keepPages(sticker, isTurned ? "label-turned" : "label-upright");
    }

    const AppSettings american{.countryCode = "US"};
    const Fmt::Scope formats(american);
    const QByteArray letters = printed(pages, sheets);
    EXPECT_EQ(propertyOf(letters, "Page size"), "612 x 792 pts (letter)");
    EXPECT_EQ(pagesOf(letters).size(), 2);

    // The end of the first sheet would go through the code.
    const Paper roll{.size = {mm(80), mm(297)}, .margins = {14, 14, 14, 14}, .flow = Paper::Endless};
    const Document slip({"Slip"}, {.paper = roll, .body = Column{Text("Top"), Space(750), QrCode("PAY-1", 100), Text("Thanks")}});
    const QByteArray pdf = printed(slip, roll);
    EXPECT_EQ(pagesOf(pdf).size(), 2);
    EXPECT_EQ(scan(pictureOf(pdf, 1, 100)), "PAY-1");
    EXPECT_EQ(textOf(pdf), "Top Thanks");
    // A receipt printer gets its own dots.
    EXPECT_EQ(scan(pictureOf(printed(slip, roll, 2, 203), 0, 203)), "PAY-1");
}

TEST(PrintPages, ALabelPrinterGetsNoGreyItWouldMakePatternsOf) {
    const Paper label = labelPaper(LabelSize::brother62x29);
    const Block texts = Column{Text("Anna", {.size = 7}), Text("3 March", {.size = 6, .color = color::muted}), Rule()};
    const Document pages({"Label"}, {.paper = label, .body = Row{QrCode("TL-2026-0001", 60), texts.stretch()}.gap(6)});
    const QImage dots = Sheets({pages, {}, label}, label.size).inDots(0, 203);
    EXPECT_EQ(scan(dots), "TL-2026-0001");
    QSet<QRgb> colours;
    int darkBesideCode = 0;
    for (int y = 0; y < dots.height(); ++y)
        for (int x = 0; x < dots.width(); ++x) {
            colours << dots.pixel(x, y);
            darkBesideCode += x > 200 && qGray(dots.pixel(x, y)) == 0;
        }
    EXPECT_EQ(colours, (QSet<QRgb>{qRgb(0, 0, 0), qRgb(255, 255, 255)}));
    EXPECT_GT(darkBesideCode, 500) << "the texts and the line";
    keepPicture(dots, "label-dots");
}

TEST(UsualPrinters, EachKindOfPaperGoesWhereItWentLast) {
    UsualPrinters().remember(printA4(), "Laser");
    UsualPrinters().remember(labelPaper(LabelSize::brother62x29), "Labels");
    EXPECT_EQ(UsualPrinters().of(printA4()), "Laser");
    EXPECT_EQ(UsualPrinters().of(labelPaper(LabelSize::dymo89x36)), "Labels");
    EXPECT_EQ(UsualPrinters().of(receiptPrintFormat(ReceiptFormat::roll80)), "");
}
