#include "exchange/table_reader.h"

#include <gmock/gmock.h>
#include <zip.h>

#include "exchange/text_decoding.h"
#include "store/shop_errors.h"
#include "support/await.h"

using testing::ElementsAre;

namespace {

QByteArray zipOf(const QList<std::pair<QByteArray, QByteArray>>& parts) {
    zip_source_t* target = zip_source_buffer_create(nullptr, 0, 0, nullptr);
    zip_source_keep(target);
    zip_t* zip = zip_open_from_source(target, ZIP_TRUNCATE, nullptr);
    for (const auto& [name, content] : parts)
        zip_file_add(zip, name, zip_source_buffer(zip, content.data(), zip_uint64_t(content.size()), 0), 0);
    EXPECT_EQ(zip_close(zip), 0);
    zip_source_open(target);
    zip_source_seek(target, 0, SEEK_END);
    QByteArray bytes(zip_source_tell(target), Qt::Uninitialized);
    zip_source_seek(target, 0, SEEK_SET);
    zip_source_read(target, bytes.data(), zip_uint64_t(bytes.size()));
    zip_source_close(target);
    zip_source_free(target);
    return bytes;
}

Table sheet(const QByteArray& rows, const QByteArray& strings = "<sst/>") {
    return await(readTable(
        "list.xlsx", zipOf({{"XL\\Worksheets\\Sheet2.xml", "<worksheet/>"},
                            {"xl/worksheets/sheet1.xml", "<worksheet><cols/><sheetData>" + rows + "</sheetData></worksheet>"},
                            {"xl/sharedStrings.xml", strings}})));
}

QString refusal(const QString& name, const QByteArray& bytes) {
    try {
        await(readTable(name, bytes));
    } catch (const ShopFormatError& error) {
        return error.message;
    }
    return {};
}

TEST(TableReader, SplitsCellsAsSpreadsheetsWriteThem) {
    const struct {
        const char* text;
        Table table;
    } cases[] = {
        {"\n\na;b,c\r\n\r\n;;\r1;2", {{"a", "b,c"}, {"1", "2"}}},
        {"a\tb;c\n", {{"a", "b;c"}}},
        {"\"Berg, Anna\",\"say \"\"hi\"\"\"\n\" two\nlines \",x\"y", {{"Berg, Anna", "say \"hi\""}, {"two\nlines", "x\"y"}}},
        {"\"\",b", {{"", "b"}}},
        {"a,\"never closed\nb", {{"a", "never closed\nb"}}},
        {" ; ;\n", {}},
        {"a;b;;\nc;;;\n", {{"a", "b"}, {"c"}}},
    };
    for (const auto& c : cases) EXPECT_EQ(parseCsv(c.text), c.table) << c.text;
}

TEST(TableReader, ReadsOldAndNewEncodings) {
    const struct {
        QByteArray bytes;
        const char* language;
        QString text;
    } cases[] = {
        {"\xEF\xBB\xBFK\xC3\xB8"
         "benhavn",
         "en", "København"},
        {QByteArray("\xFF\xFE"
                    "a\0\xF8\0",
                    6),
         "en", "aø"},
        {QByteArray("\xFE\xFF"
                    "\0a\0\xF8",
                    6),
         "en", "aø"},
        {"\xE5l\xF8", "pl", "ålø"},
        {"\xB3\xB9", "en", "łą"},
        {"\xF3", "pl", "ó"},
        {"\xEA", "en", "ê"},
        {"\xEA", "pl", "ę"},
    };
    for (const auto& c : cases) EXPECT_EQ(decodeText(c.bytes, c.language), c.text);
}

TEST(TableReader, ReadsTheFirstSheetOfAWorkbook) {
    const QByteArray strings =
        "<sst><si><t>Name</t></si><si><r><t>Ab</t></r><r><rPr/><t xml:space=\"preserve\"> cd</t></r>"
        "<rPh sb=\"0\" eb=\"1\"><t>no</t></rPh></si></sst>";
    const QByteArray rows =
        R"(<row><c r="A1" t="s"><v>0</v></c><c r="c1" t="s"><v>1</v></c></row><row/>)"
        R"(<row r="3"><c r="A3"><v>3</v></c><c r="B3"><f>1/8</f><v>0.125</v></c><c r="C3"><v>2.50</v></c>)"
        R"(<c r="D3" t="b"><v>0</v></c><c r="E3" t="s"><v>9</v></c></row>)"
        R"(<row><c><v>1E3</v></c><c/><c t="inlineStr"><is><t>a &amp; &#66;&nbsp;</t></is></c><c r="ZZZ1"><v>1</v></c></row>)";
    EXPECT_THAT(sheet(rows, strings), ElementsAre(QStringList{"Name", "", "Ab cd"}, QStringList{"3", "0.1250", "2.5", "FALSE"},
                                                  QStringList{"1000", "", "a & B&nbsp;"}));
}

TEST(TableReader, RefusesWhatIsNoTable) {
    EXPECT_TRUE(refusal("Prices.XLS ", "a;b").startsWith("Old Excel files"));
    EXPECT_TRUE(refusal("prices.csv", "\xD0\xCF\x11\xE0 and more").startsWith("Old Excel files"));
    EXPECT_TRUE(refusal("prices.xlsx", "a;b").startsWith("This is not an Excel workbook"));
    EXPECT_TRUE(refusal("prices.csv", zipOf({{"a.txt", "a"}})).startsWith("This is not an Excel workbook"));
    EXPECT_TRUE(
        refusal("cut.xlsx", zipOf({{"xl/worksheets/sheet1.xml", "<worksheet><sheetData><row>"}})).startsWith("This is not"));
    const QByteArray unmarked("N\0a\0m\0e\0\n\0", 10);
    EXPECT_TRUE(refusal("utf16.csv", unmarked).startsWith("This file holds no list"));
    // Small when packed, and huge once it isn't.
    const QByteArray bomb(201 * 1024 * 1024, ' ');
    EXPECT_EQ(refusal("bomb.xlsx", zipOf({{"xl/worksheets/sheet1.xml", bomb}})), "The file is too large to import.");

    const QByteArray row = "<worksheet><sheetData><row>";
    EXPECT_EQ(refusal("wide.xlsx", zipOf({{"xl/worksheets/sheet1.xml", row + QByteArray("<c/>").repeated(21'000'000)}})),
              "The file is too large to import.");
    const QByteArray longText = "<sst><si><t>" + QByteArray(100'000, 'x') + "</t></si></sst>";
    EXPECT_EQ(refusal("long.xlsx", zipOf({{"xl/worksheets/sheet1.xml", row + QByteArray("<c t=\"s\"><v>0</v></c>").repeated(501) +
                                                                           "</row></sheetData></worksheet>"},
                                          {"xl/sharedStrings.xml", longText}})),
              "The file is too large to import.");
    const QByteArray lastCell = QByteArray(16'383, ';') + "x\n";
    EXPECT_EQ(refusal("wide.csv", lastCell.repeated(306)), "The file is too large to import.");
    for (const QByteArray within : {"<c><is>", "<c><v>", "<x>"})
        EXPECT_TRUE(
            refusal("deep.xlsx", zipOf({{"xl/worksheets/sheet1.xml", row + within + QByteArray("<r>").repeated(200'000)}}))
                .startsWith("This is not an Excel workbook"));
}

}  // namespace
