#include "exchange/import_mapping.h"

#include <QRegularExpression>
#include <QSet>
#include <array>

#include "exchange/column_names.h"
#include "l10n/l10n.h"
#include "models/format.h"
#include "util/numbers.h"

namespace {

constexpr int SampleRows = 5;

qsizetype columnsOf(const Table& table) {
    qsizetype columns = 0;
    for (const QStringList& row : table) columns = std::max(columns, row.size());
    return columns;
}

/// The first rows, from which columns without a name are guessed.
QStringList sampleOf(const Table& table, qsizetype column) {
    QStringList cells;
    for (const QStringList& row : table.first(std::min<qsizetype>(SampleRows, table.size())))
        if (const QString cell = row.value(column).trimmed(); !cell.isEmpty()) cells << cell;
    return cells;
}

QString withoutBlanks(const QString& text) {
    QString result = text.toLower();
    result.removeIf([](QChar c) { return c.isSpace(); });
    return result;
}

/// Two writings of one phone number or name are the same.
QString contactKey(const QString& text) {
    QString result = withoutBlanks(text);
    result.removeIf([](QChar c) { return QStringView(u"-+()").contains(c); });
    return result;
}

QString itemKey(const QString& text) { return text.simplified().toLower(); }

QString rowKey(const QStringList& row) {
    QStringList keys;
    for (const QString& cell : row) keys << itemKey(cell);
    return keys.join(QChar(1));
}

bool isNumeric(const QString& text) {
    return std::ranges::all_of(text, [](QChar c) { return c.isDigit() || c.isSpace() || QStringView(u".,'’+-").contains(c); });
}

CustomerImport::Field fieldOfCell(const QString& cell) {
    static const QRegularExpression mail(R"(\A[^@\s]+@[^@\s]+\.[^@\s]+\z)"), phone(R"(\A[\d\s+\-().]+\z)");
    if (cell.size() > 200) return CustomerImport::Field::ignore;
    if (mail.match(cell).hasMatch()) return CustomerImport::Field::email;
    const auto digits = std::ranges::count_if(cell, [](QChar c) { return c.isDigit(); });
    return digits >= 6 && phone.match(cell).hasMatch() ? CustomerImport::Field::phone : CustomerImport::Field::ignore;
}

}  // namespace

// ---- customers ------------------------------------------------------------------------------

const FieldLabels<CustomerImport::Field>& CustomerImport::fields() {
    using enum Field;
    static const FieldLabels<Field> labels{{ignore, TL_TEXT("Ignore")},
                                           {name, TL_TEXT("Name")},
                                           {company, TL_TEXT("Company")},
                                           {contact, TL_TEXT("Contact person")},
                                           {regNo, TL_TEXT("Registration no.")},
                                           {email, TL_TEXT("Email")},
                                           {phone, TL_TEXT("Phone")},
                                           {address, TL_TEXT("Address")},
                                           {notes, TL_TEXT("Notes")}};
    return labels;
}

bool CustomerImport::hasHeader(const Table& table) {
    const QStringList first = table.value(0);
    return std::ranges::none_of(first, [](const QString& cell) { return fieldOfCell(cell.trimmed()) != Field::ignore; }) &&
           std::ranges::any_of(first, [](const QString& cell) { return customerFieldNamed(cell) != Field::ignore; });
}

QList<CustomerImport::Field> CustomerImport::guess(const Table& table, bool header) {
    QList<Field> mapping(columnsOf(table), Field::ignore);
    for (qsizetype column = 0; column < mapping.size(); ++column) {
        if (header) {
            mapping[column] = customerFieldNamed(table[0].value(column));
            continue;
        }
        std::array<int, 2> votes{};  // mail, phone
        Field earliest = Field::ignore;
        for (const QString& cell : sampleOf(table, column)) {
            const Field field = fieldOfCell(cell);
            if (field == Field::ignore) continue;
            if (earliest == Field::ignore) earliest = field;
            ++votes[field == Field::phone];
        }
        mapping[column] = votes[0] == votes[1] ? earliest : votes[0] > votes[1] ? Field::email : Field::phone;
    }
    if (!header && !mapping.contains(Field::name))
        for (qsizetype column = 0; column < mapping.size(); ++column)
            if (mapping[column] == Field::ignore && !sampleOf(table, column).isEmpty()) {
                mapping[column] = Field::name;
                break;
            }
    return mapping;
}

bool CustomerImport::hasName(const QList<Field>& mapping) {
    return mapping.contains(Field::name) || mapping.contains(Field::company);
}

Imported<Customer> CustomerImport::build(const Table& table, bool header, const QList<Field>& mapping,
                                         const Records<Customer>& existing) {
    // A "+" or "-" makes another mail address, but not another phone number.
    QSet<QString> known;
    const auto keysOf = [](const Customer& customer) {
        QStringList keys{contactKey(customer.name) + '|' + contactKey(customer.phone)};
        if (!customer.email.isEmpty()) keys << withoutBlanks(customer.email);
        return keys;
    };
    for (const Customer& customer : existing)
        for (const QString& key : keysOf(customer)) known << key;

    Imported<Customer> result;
    for (const QStringList& row : table.sliced(header ? 1 : 0)) {
        const auto value = [&](Field field) {
            QStringList cells;
            for (qsizetype column = 0; column < std::min(row.size(), mapping.size()); ++column)
                if (mapping[column] == field && !row[column].trimmed().isEmpty()) cells << row[column].trimmed();
            return cells.join(field == Field::address ? ", " : " ");
        };
        const QString name = value(Field::name), company = value(Field::company), regNo = value(Field::regNo);
        Customer customer{
            .kind = company.isEmpty() && regNo.isEmpty() ? CustomerKind::private_ : CustomerKind::business,
            .name = company.isEmpty() ? name : company,
            .contactPerson = company.isEmpty() || name.isEmpty() ? value(Field::contact) : name,
            .registrationNo = regNo,
            .email = value(Field::email),
            .phone = value(Field::phone),
            .address = value(Field::address),
            .notes = value(Field::notes),
        };
        if (customer.name.isEmpty()) {
            ++result.nameless;
            continue;
        }
        const QStringList keys = keysOf(customer);
        if (std::ranges::any_of(keys, [&](const QString& key) { return known.contains(key); })) {
            ++result.known;
            continue;
        }
        for (const QString& key : keys) known << key;
        result.records << customer;
    }
    return result;
}

// ---- the price list -------------------------------------------------------------------------

const FieldLabels<StockImport::Field>& StockImport::fields() {
    using enum Field;
    static const FieldLabels<Field> labels{{ignore, TL_TEXT("Ignore")},      {name, TL_TEXT("Name")},
                                           {sku, TL_TEXT("SKU / part no.")}, {barcode, TL_TEXT("Barcode")},
                                           {price, TL_TEXT("Price")},        {cost, TL_TEXT("Cost")},
                                           {stock, TL_TEXT("In stock")},     {minStock, TL_TEXT("Warn at or below")},
                                           {supplier, TL_TEXT("Supplier")},  {location, TL_TEXT("Location")},
                                           {notes, TL_TEXT("Notes")}};
    return labels;
}

bool StockImport::hasHeader(const Table& table) {
    const QStringList first = table.value(0);
    return std::ranges::none_of(first,
                                [](const QString& cell) { return !cell.trimmed().isEmpty() && isNumeric(cell.trimmed()); }) &&
           std::ranges::any_of(first, [](const QString& cell) { return stockFieldNamed(cell) != Field::ignore; });
}

QList<StockImport::Field> StockImport::guess(const Table& table, bool header) {
    QList<Field> mapping(columnsOf(table), Field::ignore);
    if (!header) {
        for (qsizetype column = 0; column < mapping.size(); ++column)
            if (!std::ranges::all_of(sampleOf(table, column), isNumeric)) {
                mapping[column] = Field::name;
                break;
            }
        return mapping;
    }
    const QStringList names = table.value(0);
    for (qsizetype column = 0; column < names.size(); ++column)
        if (const Field field = stockFieldNamed(names[column]); !mapping.contains(field)) mapping[column] = field;
    // A list without names has descriptions.
    if (const qsizetype described = mapping.indexOf(Field::notes); described >= 0 && !mapping.contains(Field::name)) {
        const QString name = names[described].toLower();
        for (const char* word : {"descri", "beskriv", "beschreib", "omschrijv"})
            if (name.contains(QLatin1String(word))) mapping[described] = Field::name;
    }
    return mapping;
}

bool StockImport::hasName(const QList<Field>& mapping) { return mapping.contains(Field::name); }

Imported<PriceItem> StockImport::build(const Table& table, bool header, const QList<Field>& mapping,
                                       const Records<PriceItem>& existing) {
    QSet<QString> skus, barcodes, names, bareNames;  // bare: of items without any code
    const auto remember = [&](const PriceItem& item) {
        const QString sku = itemKey(item.sku), barcode = itemKey(item.barcode), name = itemKey(item.name);
        if (!sku.isEmpty()) skus << sku;
        if (!barcode.isEmpty()) barcodes << barcode;
        if (!name.isEmpty()) names << name;
        if (!name.isEmpty() && sku.isEmpty() && barcode.isEmpty()) bareNames << name;
    };
    const auto isKnown = [&](const PriceItem& item) {
        const QString sku = itemKey(item.sku), barcode = itemKey(item.barcode), name = itemKey(item.name);
        return skus.contains(sku) || barcodes.contains(barcode) || bareNames.contains(name) ||
               (sku.isEmpty() && barcode.isEmpty() && names.contains(name));
    };
    for (const PriceItem& item : existing) remember(item);

    Imported<PriceItem> result;
    const QString headerKey = header ? rowKey(table.value(0)) : QString();
    for (const QStringList& row : table.sliced(header ? 1 : 0)) {
        if (header && rowKey(row) == headerKey) continue;  // some programs repeat the names on each page
        const auto value = [&](Field field) {
            for (qsizetype column = std::min(row.size(), mapping.size()) - 1; column >= 0; --column)
                if (mapping[column] == field && !row[column].trimmed().isEmpty()) return row[column].trimmed();
            return QString();
        };
        const auto amount = [&](Field field, double otherwise) { return parseAmount(value(field)).value_or(otherwise); };
        const PriceItem item{
            .kind = ItemKind::part,
            .name = value(Field::name),
            .sku = value(Field::sku),
            .price = amount(Field::price, 0),
            .cost = amount(Field::cost, 0),
            .trackStock = mapping.contains(Field::stock),
            .stock = toInt(double(roundHalfAway(amount(Field::stock, 0)))),
            .minStock = toInt(double(roundHalfAway(amount(Field::minStock, 1)))),
            .supplier = value(Field::supplier),
            .notes = value(Field::notes),
            .barcode = value(Field::barcode),
            .location = value(Field::location),
        };
        if (item.name.isEmpty()) {
            ++result.nameless;
        } else if (isKnown(item)) {
            ++result.known;
        } else {
            remember(item);
            result.records << item;
        }
    }
    return result;
}

// ---- amounts --------------------------------------------------------------------------------

std::optional<double> parseAmount(const QString& text) {
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const auto isMinus = [](QChar c) { return c == u'-' || c == u'\u2212'; };
    const auto isMark = [](QChar c) { return c == u'.' || c == u','; };

    const auto first = std::ranges::find_if(text, isDigit);
    if (first == text.end()) return {};
    const auto behind = std::find_if_not(
        first, text.end(), [&](QChar c) { return isDigit(c) || isMark(c) || c == u'\'' || c == u'’' || c.isSpace(); });
    const QStringView lead(text.begin(), first), number = QStringView(first, behind).trimmed(),
                                                 tail = QStringView(behind, text.end()).trimmed();
    // In "5,-" the dash stands for the cents.
    const bool trailingMark = isMark(number.last());
    const bool negative = std::ranges::any_of(lead, isMinus) || (lead.contains(u'(') && text.contains(u')')) ||
                          (!trailingMark && !tail.isEmpty() && isMinus(tail.first()));

    QString digits = number.toString();
    while (!isDigit(digits.back())) digits.chop(1);
    // ".50" is half; the mark of "kr.50" belongs to the word.
    if (!lead.isEmpty() && isMark(lead.last()) && !(lead.size() > 1 && lead[lead.size() - 2].isLetter()))
        digits.prepend(QStringLiteral("0") + lead.last());
    const double value = parseNum(digits);
    return negative ? -value : value;
}
