/*
 * Lays out small documents of blocks, turns them into a PDF or an image, and checks what a reader
 * would find there. Words, page counts and links are read back from the PDF, colours and places
 * from the pixels of toImage. Several tests wrap their body with numbered(), whose head and foot
 * take room on the page and can be looked for there. At 72 dots per inch a pixel is a point, so
 * places follow from margins and paddings.
 */
#include "reports/page/document.h"
#include "reports/page/picture.h"
#include "reports/page/table.h"

#include "support/pdf.h"

using namespace page;
using testing::Test;

namespace {

Paper sheet() { return a4({32, 28, 32, 28}); }

// The foot is a function because the number of pages is known only after the layout. Its pages
// count from 1, while toImage counts from 0.
Section numbered(const Block& body) {
    return {.paper = sheet(), .header = Column{Text("Head of page"), Space(6)}, .body = body, .footer = [](PageNumber n) {
                return Text(QString("Page %1 of %2").arg(n.page).arg(n.pages));
            }};
}

QImage plain(QSize size, QColor color) {
    QImage image(size, QImage::Format_RGB32);
    image.fill(color);
    return image;
}

}  // namespace

TEST(Page, TextIsFoundInThePdfWithTheLettersOfAllLanguages) {
    const QStringList texts = {
        "English: \"it's\" -> 3x4 (c) <= != 10:30 - 12:45, a@b.example",
        "Dansk: Æbler på ø, æøå ÆØÅ",
        "Svenska: Räksmörgås åäö ÅÄÖ",
        "Norsk: Blåbærsyltetøy",
        "Nederlands: ijsje, één, coöperatie",
        "Deutsch: Größe, Übermut, Straße ẞ",
        "Français: cœur, ça, où, Noël, être, €",
        "Español: ¿Qué? ¡Mañana! ñ Ñ",
        "Italiano: perché, città, più",
        "Română: știință, țară, în, băiat ȘȚ",
        "Polski: Zażółć gęślą jaźń ŁÓDŹ",
    };
    Blocks lines;
    // Each text goes in twice, so it has to be found exactly 2 times. The second has its letters
    // set apart, and a gap taken for a space would break the match.
    for (const QString& text : texts) lines << Text(text) << Text(text, {.size = 12, .bold = true, .spacing = 0.5});
    const QString found = textOf(Document({"Letters"}, numbered(lines)).toPdf());
    for (const QString& text : texts) EXPECT_EQ(found.count(text), 2) << text.toStdString() << "\n" << found.toStdString();
}

TEST(Page, ALongTableLosesNothingAndRepeatsItsHead) {
    Table table({{1, "Number"}, {5, "Words"}, {2, "Amount", Align::Right}});
    // Every seventh row has 60 words instead of 3, so 21 of the 150 rows are high and page ends
    // fall at uneven places. The marks "No." and "last" stand at the start of a row and at the end
    // of its words.
    for (int i = 1; i <= 150; ++i)
        table.row(
            {QString("No.%1").arg(i), QString("word ").repeated(i % 7 == 0 ? 60 : 3) + "last" + QString::number(i), "12.50"});
    const Document document({"Long"}, numbered(Column{table, Text("The end")}));
    keepPicture(document.toImage(1, 80), "long-table-2");
    const QStringList pages = pagesOf(document.toPdf());
    ASSERT_GT(pages.size(), 3);
    QStringList numbers;
    for (int i = 0; i < pages.size(); ++i) {
        EXPECT_TRUE(pages[i].contains("Head of page"));
        EXPECT_TRUE(pages[i].contains(QString("Page %1 of %2").arg(i + 1).arg(pages.size())));
        EXPECT_TRUE(pages[i].contains(QRegularExpression("Number +Words +Amount")));
        for (auto it = QRegularExpression("No\\.\\d+|last\\d+").globalMatch(pages[i]); it.hasNext();)
            numbers << it.next().captured();
        // A row stays whole.
        EXPECT_EQ(pages[i].count("No."), pages[i].count("last"));
    }
    // Two marks in each of 150 rows make 300. A lost row shortens the list, a repeated one makes
    // the set smaller than the list.
    EXPECT_EQ(numbers.size(), 300);
    EXPECT_EQ(QSet<QString>(numbers.begin(), numbers.end()).size(), 300);
    EXPECT_TRUE(pages.last().contains("The end"));
}

TEST(Page, WhatIsHigherThanAPageGoesOnInEveryFrame) {
    QStringList words;
    for (int i = 0; i < 4000; ++i) words << QString("w%1.").arg(i);
    const Block longText = Text(words.join(' '));
    // together() asks for one piece, which a text of 4000 words cannot grant on this paper, so the
    // box has to go on over the pages all the same.
    const Block boxed =
        Row{Box({.fill = color::panel, .padding = {10, 10, 10, 10}}, longText).together().stretch(), Text("beside").wide(60)};
    Table table({{1, "Only column"}});
    table.row({words.join(' ')});
    for (const Block& block : {longText, boxed, Block(table)}) {
        const QByteArray pdf = Document({"High"}, numbered(Column{Text("Before"), block, Text("After")})).toPdf();
        const QString text = textOf(pdf);
        EXPECT_GT(pagesOf(pdf).size(), 2);
        for (const QString& word : {words.first(), words[1999], words.last(), QString("After")}) EXPECT_TRUE(text.contains(word));
        EXPECT_EQ(text.count(QRegularExpression("w\\d+\\.")), words.size());
    }
}

TEST(Page, ABoxBesideALongerOneKeepsItsSizeOfText) {
    const BoxStyle style{.fill = color::panel, .padding = {10, 10, 10, 10}};
    const Row boxes{Box(style, Text(QString("long ").repeated(4000))).stretch(), Box(style, Rule(Qt::red, 30)).stretch()};
    const Document document({"Even"}, {.paper = sheet(), .body = Row(boxes).gap(10).even()});
    ASSERT_GT(document.pageCount(), 1);
    const QImage first = document.toImage(0, 72), last = document.toImage(document.pageCount() - 1, 72);
    // The rule begins after 28 of margin and 10 of padding and is 30 high, so it covers 38 to 68,
    // and 66 is near its lower end. At 700 there is only fill, as even() makes the short box as
    // high as its neighbour.
    EXPECT_EQ(first.pixelColor(500, 28 + 10 + 28), QColor(Qt::red));
    EXPECT_EQ(first.pixelColor(500, 700), color::panel);
    EXPECT_EQ(last.pixelColor(500, 28 + 5), color::panel);
    EXPECT_EQ(last.pixelColor(500, 28 + 20), color::panel);
}

TEST(Page, ATableWithoutTitlesHasNoHead) {
    const auto firstPixel = [](const QString& title) {
        Table table({{1, title}, {1}});
        table.row({"A", "B"});
        return Document({"Table"}, {.paper = sheet(), .body = table}).toImage(0, 72).pixelColor(34, 30);
    };
    EXPECT_EQ(firstPixel("Title"), color::panel);
    EXPECT_EQ(firstPixel(""), QColor(Qt::white));
}

TEST(Page, AHeadingStaysWithWhatFollows) {
    const double room = sheet().innerHeight();
    // Twenty fillers, from 120 down to 25 less than the inner height, move the heading towards the
    // page end. Where it would still fit but the box of 60 would not, both have to go to the next
    // page; pages with neither of them pass too.
    for (int filler = int(room) - 120; filler < int(room) - 20; filler += 5) {
        const Block body = Column{Text("Start"), Space(filler), Column{Text("Heading"), Space(6)}.leadingNext(),
                                  Box({.height = 60}, Text("Content")).together()};
        const QStringList pages = pagesOf(Document({"Heading"}, numbered(body)).toPdf());
        for (const QString& page : pages) EXPECT_EQ(page.contains("Heading"), page.contains("Content")) << filler;
    }
}

TEST(Page, WhatATableComesToStaysWithItsLastRow) {
    for (int rows = 20; rows < 60; ++rows) {
        Table table({{1, "Number"}});
        for (int i = 1; i < rows; ++i) table.row({QString::number(i)});
        table.row({"Last"}).sums(Column{Space(6), Text("Subtotal"), Text("Total")});
        for (const QString& page : pagesOf(Document({"Sums"}, numbered(table)).toPdf()))
            for (const char* sum : {"Subtotal", "Total"}) EXPECT_EQ(page.contains("Last"), page.contains(sum)) << rows;
    }
}

TEST(Page, EvenPagesWithHardlyAnyRoomComeToAnEnd) {
    const Paper strip{.size = {300, 60}, .margins = {10, 10, 10, 10}};
    // The strip leaves 60 - 10 - 10 = 40 for a box of 100 that wants to stay with what follows. No
    // page can grant that, so the layout has to go on regardless instead of starting new pages for
    // ever.
    const Block body = Column{Box({.height = 100}, Text("Heading")).leadingNext(), Text("Content")};
    const Document document({"Strip"}, {.paper = strip, .body = body});
    EXPECT_EQ(missingIn(textOf(document.toPdf()), {"Heading", "Content"}), QStringList());
}

TEST(Page, PaperGrowsWithItsContentOrHoldsAllOfIt) {
    const Block lines = Blocks(100, Text("One more line"));
    const Paper roll{.size = {mm(57), 0}, .margins = {14, 14, 14, 14}, .flow = Paper::Endless};
    const Document receipt({"Roll"}, {.paper = roll, .body = lines});
    EXPECT_EQ(receipt.pageCount(), 1);
    EXPECT_GT(receipt.pageSize(0).height(), 1000);
    EXPECT_EQ(textOf(receipt.toPdf()).count("One more line"), 100);

    const Paper label{.size = {mm(62), mm(29)}, .margins = {6, 6, 6, 6}, .flow = Paper::OneLabel};
    const Document tag({"Label"}, {.paper = label, .body = Column{lines, Rule(Qt::red, 40)}});
    EXPECT_EQ(tag.pageCount(), 1);
    // 62 mm / 25.4 * 72 is 175.7 and 29 mm is 82.2: the label keeps its size, and the content has
    // to shrink.
    EXPECT_EQ(propertyOf(tag.toPdf(), "Page size"), "176 x 82 pts");
    const QImage picture = tag.toImage(0, 288);
    // At 288 dots per inch a point is 4 pixels and the margin of 6 is 24. So 26 pixels from the
    // edge is just inside the content, where the rule ends, and 10 is in the margin.
    EXPECT_EQ(picture.pixelColor(30, picture.height() - 26), QColor(Qt::red));
    EXPECT_EQ(picture.pixelColor(30, picture.height() - 10), QColor(Qt::white));
}

TEST(Page, CodesScanBack) {
    const QString link = "https://review.example.com/größe?x=1&y=2";
    const std::pair<QString, Block> codes[] = {{"TL-1042", QrCode("TL-1042", 40)},
                                               {link, QrCode(link, 60, QrCode::Medium)},
                                               {"AB-12", Barcode("AB-12", 30).wide(150)},
                                               {"4006381333931", Barcode("4006381333931", 30, Barcode::Ean13).wide(150)}};
    for (const auto& [data, code] : codes) {
        const QByteArray pdf = Document({"Code"}, {.paper = sheet(), .body = code}).toPdf();
        EXPECT_EQ(scan(pictureOf(pdf, 0, 200)), data);
    }
    EXPECT_TRUE(QrCode("", 40).isNothing());
    EXPECT_TRUE(Barcode("Ł-12", 30).isNothing());
    // The digits before the last weigh 20 + 3 * 23 = 89, so the check digit has to be 1, and 2 is
    // refused.
    EXPECT_TRUE(Barcode("4006381333932", 30, Barcode::Ean13).isNothing());
}

TEST(Page, PicturesAreSeenWhole) {
    QImage wide = plain({400, 100}, Qt::blue);
    QPainter(&wide).fillRect(0, 0, 100, 100, Qt::red);
    const Paper paper{.size = {100, 100}, .flow = Paper::OneLabel};
    const QImage shown = Document({"Picture"}, {.paper = paper, .body = Picture(wide, {100, 100})}).toImage(0, 72);
    // Fitted to a width of 100 the picture is 25 high and lies in the middle. White above it rules
    // out stretching, red at the left and blue at the right rule out cutting.
    EXPECT_EQ(shown.pixelColor(50, 10), QColor(Qt::white));
    EXPECT_EQ(shown.pixelColor(10, 50), QColor(Qt::red));
    EXPECT_EQ(shown.pixelColor(90, 50), QColor(Qt::blue));
}

TEST(Page, ALogoOfTwoColoursKeepsThem) {
    const QTemporaryDir folder;
    QImage logo(300, 100, QImage::Format_Mono);
    logo.setColorTable({qRgb(0, 0, 255), qRgb(255, 255, 255)});
    logo.fill(0);
    ASSERT_TRUE(logo.save(folder.filePath("logo.png")));
    const QImage shown = readPicture(folder.filePath("logo.png"), {30, 10});
    EXPECT_EQ(shown.pixelColor(shown.rect().center()), QColor(Qt::blue));
}

TEST(Page, TextKeepsToItsLinesAndLinksWork) {
    const QString longText = QString("Word ").repeated(100);
    const QByteArray pdf =
        Document({"Limits", "Käthe & Søn"},
                 numbered(Column{
                     Text(longText, {.maxLines = 2}), Text("Pay online", {.link = "https://pay.example.com/?a=1&b=2"}),
                     Row{Text("Left").stretch(), Text(QString("unbreakable").repeated(40))}, Text("one\ntwo\r\nthree\tfour")}))
            .toPdf();
    const QString text = textOf(pdf);
    EXPECT_TRUE(text.contains("Word…"));
    EXPECT_LT(text.count("Word"), 60);
    EXPECT_TRUE(text.contains("Left"));
    EXPECT_TRUE(text.contains("one two three four"));
    // 440 letters without a space have to be broken somewhere, so the spaces are taken out before
    // counting.
    EXPECT_EQ(QString(text).remove(' ').count("unbreakable"), 40);
    EXPECT_TRUE(pdf.contains("/URI (https://pay.example.com/?a=1&b=2)"));
    EXPECT_TRUE(pdf.contains(QString("Käthe &amp; Søn").toUtf8()));
}

TEST(Page, MailAddressesAndSerialNumbersStayWhole) {
    const auto linesOfText = [](const QString& text, double width) {
        return linesOf(Document({"Lines"}, numbered(Column{Text(text).wide(width)})).toPdf());
    };
    EXPECT_TRUE(linesOfText("anna.brueckner@mail.example.com", 120).contains("mail.example.com"));
    // linesOf keeps the line ends, so a break at a hyphen, dot or slash would split what is looked
    // for. Ten widths move the end of the line across the text.
    for (int width = 112; width < 152; width += 4) {
        EXPECT_TRUE(linesOfText("Write to anna@my-shop.example", width).contains("anna@my-shop.example")) << width;
        EXPECT_TRUE(linesOfText("Fairwind Pocket 5 pro S/N 3569", width).contains("S/N")) << width;
    }
}
