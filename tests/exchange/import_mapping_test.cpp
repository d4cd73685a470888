#include "exchange/import_mapping.h"

#include <gmock/gmock.h>

#include "exchange/column_names.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(ImportMapping, KnowsColumnsByTheirNames) {
    using enum CustomerImport::Field;
    const std::pair<const char*, CustomerImport::Field> customerColumns[] = {
        {"Kunde", name},           {"Telefon", phone},    {"E-mail", email},   {"Adresse", address},    {"Customer no.", ignore},
        {"Company name", company}, {"VAT number", regNo}, {"Org. nr.", regNo}, {"Bemærkninger", notes}, {"Colour", ignore}};
    for (const auto& [column, field] : customerColumns) EXPECT_EQ(customerFieldNamed(column), field) << column;

    using Stock = StockImport::Field;
    const std::pair<const char*, Stock> stockColumns[] = {
        {"Min. stock", Stock::minStock}, {"Lagerplatz", Stock::location}, {"Cost price", Stock::cost},
        {"Sales price", Stock::price},   {"Varenummer", Stock::sku},      {"Item no.", Stock::sku},
        {"Description", Stock::notes},   {"Product type", Stock::ignore}, {"Antal", Stock::stock}};
    for (const auto& [column, field] : stockColumns) EXPECT_EQ(stockFieldNamed(column), field) << column;
}

TEST(ImportMapping, GuessesColumnsWithoutNamesByWhatTheyHold) {
    using enum CustomerImport::Field;
    const Table people{{"anna@example.com", "20 30 40 50", "", "Anna"}, {"x", "1", "", "Bo", "5"}};
    EXPECT_FALSE(CustomerImport::hasHeader(people));
    EXPECT_THAT(CustomerImport::guess(people, false), ElementsAre(email, phone, ignore, name, ignore));

    using Stock = StockImport::Field;
    EXPECT_THAT(StockImport::guess({{"Description", "Price", "Retail price"}}, true),
                ElementsAre(Stock::name, Stock::price, Stock::ignore));
    EXPECT_FALSE(StockImport::hasHeader({{"Name", "12.50"}}));
    EXPECT_THAT(StockImport::guess({{"12", "Battery"}}, false), ElementsAre(Stock::ignore, Stock::name));
}

TEST(ImportMapping, MakesCustomersThatTheShopLacks) {
    using enum CustomerImport::Field;
    Records<Customer> existing;
    existing.append({.name = "Bo Lund", .email = "bo+shop@example.com", .phone = "+45 2030-4050"});
    const Table table{{"Company", "Name", "No.", "Mail", "Phone", "Mobile"},
                      {"Acme", "Jane", "123", "", "1", "2"},
                      {"", "Bo", "", "BO+Shop@example.com "},
                      {"", "bo lund", "", "", "(45) 20304050"},
                      {"", "Bo", "", "boshop@example.com"},
                      {"Acme", "Jane", "", "", "1", "2"},
                      {"", "", "", "nobody@example.com"}};
    const auto result = CustomerImport::build(table, true, {company, name, regNo, email, phone, phone}, existing);
    ASSERT_EQ(result.records.size(), 2);
    EXPECT_EQ(result.records[0].kind, CustomerKind::business);
    EXPECT_EQ(result.records[0].contactPerson, "Jane");
    EXPECT_EQ(result.records[0].phone, "1 2");
    EXPECT_EQ(result.records[1].email, "boshop@example.com");  // without the "+", another address
    EXPECT_EQ(result.known, 3);
    EXPECT_EQ(result.nameless, 1);
}

TEST(ImportMapping, MakesItemsThatThePriceListLacks) {
    using enum StockImport::Field;
    Records<PriceItem> existing;
    existing.append({.name = "USB-C port"});
    existing.append({.name = "Battery", .sku = "B-1"});
    const Table table{{"Name", "SKU", "Price", "Stock", "Min"},
                      {"usb-c  PORT", "U-1", "1"},
                      {"Battery", "B-2", "1.234,50 kr", "2.5", ""},
                      {"battery", "", "1"},
                      {"Glass", "b-1", "1"},
                      {"name", "sku", "price", "stock", "min"},
                      {"", "X", "1"},
                      {"Cable", "", "", "-2.5", "3"}};
    const auto result = StockImport::build(table, true, {name, sku, price, stock, minStock}, existing);
    ASSERT_EQ(result.records.size(), 2);
    EXPECT_EQ(result.records[0].price, 1234.5);
    EXPECT_EQ(result.records[0].stock, 3);
    EXPECT_EQ(result.records[0].minStock, 1);
    EXPECT_EQ(result.records[1].stock, -3);
    EXPECT_EQ(result.records[1].minStock, 3);
    EXPECT_EQ(result.known, 3);
    EXPECT_EQ(result.nameless, 1);
}

TEST(ImportMapping, ReadsAmountsHoweverTheyAreWritten) {
    const std::pair<const char*, std::optional<double>> cases[] = {{"1.234,50 kr", 1234.5},
                                                                   {"(12.50)", -12.5},
                                                                   {"-12.50", -12.5},
                                                                   {"12.50-", -12.5},
                                                                   {"− 12,50", -12.5},
                                                                   {"5,-", 5},
                                                                   {"kr.50", 50},
                                                                   {".50", 0.5},
                                                                   {"€ ,375", 0.375},
                                                                   {"1 234.5 EUR", 1234.5},
                                                                   {"0.1250", 0.125},
                                                                   {"free", {}},
                                                                   {"", {}},
                                                                   {"12 ", 12}};
    for (const auto& [text, amount] : cases) EXPECT_EQ(parseAmount(text), amount) << text;
}

}  // namespace
