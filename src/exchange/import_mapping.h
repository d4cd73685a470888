#pragma once
#include "exchange/price_grid.h"
#include "models/customer.h"
#include "models/records.h"
#include "models/stock.h"

// How the columns of somebody's table become customers or items of the price list. What the shop
// has already is never changed: such rows are counted and left out.

template <class Record>
struct Imported {
    QList<Record> records;
    int known = 0;     ///< rows that the shop has already, or that come twice
    int nameless = 0;  ///< rows without a name
    int unpriced = 0;  ///< of the price list: words where a price should be
    QString cutShort;  ///< a long number of which a spreadsheet program kept only the beginning
};

/// What a column holds, and its label as an English source text, in the order in which they are offered.
template <class Field>
using FieldLabels = QList<std::pair<Field, const char*>>;

struct CustomerImport {
    using Record = Customer;
    enum class Field {
        ignore,
        name,
        firstName,
        beforeLastName,  ///< the "de" of "de Vries"
        lastName,
        company,
        contact,
        kind,
        regNo,
        eInvoiceNumber,
        email,
        mobile,
        phone,
        address,
        houseNumber,
        postcode,
        city,
        state,
        country,
        notes
    };

    static const FieldLabels<Field>& fields();
    static PriceRows prepared(const Table& table) { return {table}; }
    /// The row with the names of the columns, perhaps below a title; -1 when there is none.
    static int headingRow(const Table& table);
    /// One field for each column, by its name or else by what it holds.
    static QList<Field> guess(const Table& table, bool header);
    static bool hasName(const QList<Field>& mapping);
    static Imported<Customer> build(const Table& table, bool header, const QList<Field>& mapping,
                                    const Records<Customer>& existing);
};

struct StockImport {
    using Record = PriceItem;
    enum class Field {
        ignore,
        name,
        kind,
        sku,
        barcode,
        price,
        priceWithTax,
        priceWithoutTax,
        cost,
        stock,
        minStock,
        supplier,
        location,
        notes,
        // Not offered: they become the name where no column has one.
        device,
        item,
        variant,  ///< only where several items have one name
        group,    ///< the same
        service,
        description  ///< else the notes
    };

    static const FieldLabels<Field>& fields();
    /// With a row for each price.
    static PriceRows prepared(const Table& table);
    static int headingRow(const Table& table);
    static QList<Field> guess(const Table& table, bool header);
    static bool hasName(const QList<Field>& mapping);
    /// Prices come out as the shop enters them, with or without tax.
    static Imported<PriceItem> build(const Table& table, bool header, const QList<Field>& mapping,
                                     const Records<PriceItem>& existing);
};

/// An amount with or without its currency, in any usual notation: "1.234,50 kr", "(12.50)", "5,-". None without a digit.
std::optional<double> parseAmount(const QString& text);
