#include <QDir>
#include <QProcess>

#include "exchange/import_mapping.h"
#include "models/format.h"
#include "models/settings.h"
#include "support/await.h"
#include "util/files.h"

namespace {

QByteArray contentOf(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

template <class Import>
QList<typename Import::Record> recordsIn(Table table) {
    const int headings = Import::headingRow(table);
    table = table.sliced(std::max(headings, 0));
    return Import::build(table, headings >= 0, Import::guess(table, headings >= 0), {}).records;
}

QJsonObject customer(const Customer& c) {
    return {{"kind", c.kind == CustomerKind::business ? "business" : "private"},
            {"name", c.name},
            {"contactPerson", c.contactPerson},
            {"registrationNo", c.registrationNo},
            {"email", c.email},
            {"phone", c.phone},
            {"address", c.address},
            {"notes", c.notes}};
}

QJsonObject item(const PriceItem& i) {
    return {{"kind", i.kind == ItemKind::service ? "service" : "part"},
            {"name", i.name},
            {"sku", i.sku},
            {"barcode", i.barcode},
            {"price", i.price},
            {"cost", i.cost},
            {"stock", i.stock},
            {"minStock", i.minStock},
            {"supplier", i.supplier},
            {"location", i.location},
            {"notes", i.notes}};
}

/// Lists of some forty programs lie beside the checkout, with what a right import gives.
TEST(ImportSamples, AllComeOutRight) {
    const QDir folder(TEST_FILES "/../../../shared/imports");
    if (!folder.exists("check.py")) GTEST_SKIP() << "no sample lists here";
    AppSettings settings;
    settings.pricesIncludeTax = true;
    settings.taxRate = 25;
    const Fmt::Scope scope(settings);

    QJsonObject result;
    const auto expected = QJsonDocument::fromJson(contentOf(folder.filePath("lists/expected.json")))["files"].toObject();
    for (auto it = expected.begin(); it != expected.end(); ++it) {
        const Table table = await(readTable(it.key(), contentOf(folder.filePath("lists/" + it.key()))));
        QJsonArray records;
        const bool areCustomers = it->toObject()["kind"] == "customers";
        if (areCustomers)
            for (const Customer& c : recordsIn<CustomerImport>(table)) records << customer(c);
        else
            for (const PriceItem& i : recordsIn<StockImport>(table)) records << item(i);
        result[it.key()] = QJsonObject{{areCustomers ? "customers" : "items", records}};
    }
    QTemporaryDir temporary;
    const QString file = temporary.filePath("result.json");
    writeFile(file, QJsonDocument(result).toJson());
    QProcess check;
    check.start("python3", {folder.filePath("check.py"), folder.filePath("lists"), file, "-v"});
    ASSERT_TRUE(check.waitForFinished());
    const QString report = QString::fromUtf8(check.readAllStandardOutput());
    EXPECT_TRUE(report.contains(QString("%1 of %1 files right").arg(expected.size()))) << report.toStdString();
}

}  // namespace
