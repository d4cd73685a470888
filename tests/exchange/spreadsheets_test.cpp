#include "exchange/spreadsheets.h"

#include "exchange/import_mapping.h"
#include "l10n/l10n.h"
#include "support/busy_month.h"
#include "util/files.h"

namespace {

class Spreadsheets : public BusyMonth {
protected:
    QStringList linesOf(const QString& fileName) const {
        for (const Spreadsheet& sheet : buildSpreadsheets(*store))
            if (sheet.fileName == fileName) return sheet.csv.mid(1).chopped(2).split("\r\n");
        return {};
    }
};

TEST_F(Spreadsheets, holdEveryRecord) {
    store->addPriceItems({{.name = "Cable", .price = 12.5, .stock = 3, .minStock = 1},
                          {.kind = ItemKind::service, .name = "Cleaning", .price = 40}});
    const QString sale = store
                             ->createSale({{.description = "Cable; red", .qty = 2, .unitPrice = 10, .unitCost = 4},
                                           {.description = "Tape", .qty = 1.5, .unitPrice = 1, .unitCost = 0.4}},
                                          "Cash", "anna")
                             .number;
    const GiftCard card = store->sellGiftCard("Card", 50);
    const std::tuple<const char*, qsizetype, QString> expected[] = {
        {"customers.csv", 1, "Anna Berg;Business;;;;;;;2026-02-20;2;"},
        {"devices.csv", 3, "Anna Berg;Phone;Fairwind;;;;;;;2026-02-20"},
        {"payments.csv", 4, "2026-03-12;TL-2026-0002;INV-2026-0002;Anna Berg;40,00;Cash;;EUR"},
        {"counter-sales.csv", 10,
         "2026-03-25;10:00;" + sale +
             ";Sale;\"2 × Cable; red, 1,50 × Tape\";17,92;3,58;21,50;0,00;21,50;20,0;Cash;Anna Berg;;EUR"},
        {"counter-sales.csv", 10, "2026-03-25;10:00;R-2026-00001;Refund;Cable;-24,00;-6,00;-30,00;0,00;-30,00;25,0;Card;;;EUR"},
        {"credit-notes.csv", 2,
         "2026-03-06;CN-2026-0001;R-2026-00004;R-2026-00004;;Broken;-225,00;0,00;-225,00;0,0;Refunded;Card;225,00;0,00;EUR"},
        {"counter-sale-items.csv", 8, "2026-03-25;" + sale + ";Tape;1,50;1,25;0,60;;EUR"},
        {"counter-sale-items.csv", 8, "2026-02-20;R-2026-00001;Cable;0;0,00;0,00;Refunded;EUR"},
        {"gift-cards.csv", 2,
         "2026-03-25;…" + card.code.right(4) + ";50,00;Card;50,00;" + card.expires.toIso().left(10) + ";;EUR"},
        {"price-list.csv", 2, "Part;Cable;;12,50;0,00;3;1;;;;"},
        {"price-list.csv", 2, "Service;Cleaning;;40,00;0,00;;;;;;"},
        {"purchases.csv", 3,
         "2026-03-14;Parts Ltd;;Parts and stock;2 × Screen;20,00;4,00;24,00;20,0;GBP;1,2000;24,00;4,80;28,80;Card;;"}};
    for (const auto& [file, rows, row] : expected) {
        EXPECT_EQ(linesOf(file).size(), rows + 1) << file;
        EXPECT_TRUE(linesOf(file).contains(row)) << row.toStdString() << " in\n" << linesOf(file).join('\n').toStdString();
    }
    EXPECT_EQ(linesOf("jobs.csv").value(1),
              "TL-2026-0001;2026-03-02;2026-03-02;Collected;Anna Berg;Fairwind;Mia;Screen;Broken;119,80;29,95;149,75;"
              "25,0;149,75;0,00;Paid;INV-2026-0001;2026-03-02;2026-03-16;EUR");
}

TEST_F(Spreadsheets, anInvoiceThatWasCreditedStaysBesideItsCreditNote) {
    const Job job = store->jobs().at(1);
    store->creditJob(job.id,
                     {.quantities = {{0, 1}}, .reason = "Wrong", .settlement = Settlement::refund, .refundMethod = "Card"});
    const QStringList lines = linesOf("jobs.csv").filter(job.number);
    ASSERT_EQ(lines.size(), 2) << "and the job itself";
    EXPECT_TRUE(lines[0].contains(";120,00;20,0;0,00;0,00;Credited in full;" + job.invoiceNumber)) << lines[0].toStdString();
    EXPECT_FALSE(lines[1].contains(job.invoiceNumber));
    EXPECT_EQ(linesOf("payments.csv").filter(job.number + ';' + job.invoiceNumber).size(), 3) << "they paid it";
    store->setStatus(job.id, JobStatus::collected);
    EXPECT_EQ(linesOf("jobs.csv").filter(job.number).size(), 1) << "nobody bills it again";
}

TEST_F(Spreadsheets, AUsedDeviceIsSoldUnderItsScheme) {
    EXPECT_EQ(linesOf("counter-sales.csv").filter(";Sale · Margin scheme - second-hand goods;").size(), 2);
}

TEST_F(Spreadsheets, aSalesColumnsAddUp) {
    store->updateSettings([](AppSettings& s) { s.cashRounding = 0.5; });
    const Sale sale = store->createSale(
        {{.description = "Pin", .qty = 1, .unitPrice = 4.995}, {.description = "Case", .qty = 1, .unitPrice = 79.95}},
        "Kontant");  // as it was written while the program spoke Danish
    store->creditSale(sale.id, {.quantities = {{1, 1}}, .reason = "Broken", .settlement = Settlement::refund});
    const QStringList lines = linesOf("counter-sales.csv");
    EXPECT_FALSE(lines.filter("84,95;0,05;85,00;20,0;Cash").isEmpty()) << lines.join('\n').toStdString();
    EXPECT_FALSE(lines.filter("-79,95;-0,05;-80,00;20,0;Cash").isEmpty());
    EXPECT_EQ(linesOf("counter-sale-items.csv").filter("Case;0;0,00;0,00;Refunded").size(), 1);

    store->updateSettings([](AppSettings& s) { s.currencyDecimals = 0; });
    store->createSale({{.description = "Foil", .qty = 1.5, .unitPrice = 333}}, "Card");
    EXPECT_FALSE(linesOf("counter-sales.csv").filter("500,00;0,00;500,00;20,0;Card").isEmpty());
}

TEST_F(Spreadsheets, areReadBackInEveryLanguage) {
    store->upsertCustomer({.kind = CustomerKind::business,
                           .name = "'t Wiel; \"Bo\"",
                           .contactPerson = "=Ann",
                           .registrationNo = "12345678",
                           .email = "bo@example.com",
                           .phone = "+45 20 30 40 50, 86112233",
                           .address = "Kajen 1\n8000 Aarhus C",
                           .notes = "-10 % on parts",
                           .ean = "5790000000000"});
    store->upsertCustomer({.name = "Anna Lund", .registrationNo = "99"});
    store->addPriceItems({{.name = "Cable, 1 m",
                           .sku = "0012",
                           .price = 1234.5,
                           .cost = 0.0035,  // of a resistor
                           .stock = -2,
                           .minStock = 3,
                           .supplier = "Parts Ltd",
                           .notes = "@shelf",
                           .barcode = "0000012345670",
                           .location = "B 4"},
                          {.name = "Loan phone", .trackStock = false},
                          {.kind = ItemKind::service, .name = "Cleaning", .price = 40}});
    const auto customerText = [](const Customer& c) {
        return QStringList{label(c.kind), c.name, c.contactPerson, c.registrationNo, c.email, c.phone, c.address, c.notes, c.ean};
    };
    const auto itemText = [](const PriceItem& i) {
        return QStringList{label(i.kind),
                           i.name,
                           i.sku,
                           QString::number(i.price),
                           QString::number(i.cost),
                           i.stocked() ? QString("%1 of %2").arg(i.stock).arg(i.minStock) : QString(),
                           i.supplier,
                           i.notes,
                           i.barcode,
                           i.location};
    };
    for (const Language& language : appLanguages()) {
        L10n::ensure(language.code);
        const L10n::Scope scope(language.code);
        const QList<Spreadsheet> sheets = buildSpreadsheets(*store);
        const auto readBack = [&]<class Import>(const Import&, const char* name, const auto& text, const auto& records) {
            const auto sheet = std::ranges::find(sheets, QString(name), &Spreadsheet::fileName);
            const Table table = parseCsv(sheet->csv);
            ASSERT_EQ(Import::headingRow(table), 0);
            const auto result = Import::build(table, true, Import::guess(table, true), {});
            QList<QStringList> before, after;
            for (const auto* record : records) before << text(*record);
            for (const auto& record : result.records) after << text(record);
            EXPECT_EQ(after, before) << name << " in " << language.code.toStdString();
        };
        readBack(CustomerImport(), "customers.csv", customerText, store->customersSorted());
        readBack(StockImport(), "price-list.csv", itemText, store->itemsSorted());
    }
}

TEST_F(Spreadsheets, areWrittenIntoAFolderOfTheirOwn) {
    const QStringList paths = await(writeSpreadsheets(*store, path("out")));
    ASSERT_EQ(paths.size(), 10);
    EXPECT_EQ(paths.first(), path("out/Export 2026-03-25 1000/customers.csv"));
    QFile file(paths.first());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.readAll().startsWith("\xEF\xBB\xBFName;"));
    EXPECT_THROW(await(writeSpreadsheets(*store, paths.first())), FileError);
}

}  // namespace
