#include "exchange/xlsx.h"

#include <zip.h>

#include <QXmlStreamReader>
#include <map>
#include <memory>

namespace {

constexpr qint64 MaxPart = 200 * 1024 * 1024;  ///< unpacked
constexpr int MaxElements = 20'000'000;        ///< of a part
constexpr int MaxDepth = 64;                   ///< of elements within elements

constexpr const char* notExcel = TL_TEXT("This is not an Excel workbook (.xlsx). Save the list as CSV or XLSX and try again.");

// ---- the archive ----------------------------------------------------------------------------

class Workbook {
public:
    explicit Workbook(const QByteArray& bytes) {
        zip_source_t* source = zip_source_buffer_create(bytes.data(), zip_uint64_t(bytes.size()), 0, nullptr);
        m_zip.reset(source ? zip_open_from_source(source, ZIP_RDONLY, nullptr) : nullptr);
        if (!m_zip) {
            zip_source_free(source);
            throw UnreadableTable{notExcel};
        }
        for (zip_int64_t i = 0; i < zip_get_num_entries(m_zip.get(), 0); ++i) {
            QString name = QString::fromUtf8(zip_get_name(m_zip.get(), zip_uint64_t(i), 0)).toLower();
            name.replace(u'\\', u'/');
            while (name.startsWith(u'/')) name.remove(0, 1);
            m_parts[name] = zip_uint64_t(i);
        }
    }

    bool has(const QString& name) const { return m_parts.contains(name); }

    /// The sheet with the lowest number.
    QString firstSheet() const {
        std::map<qulonglong, QString> sheets;
        for (const auto& [name, index] : m_parts) {
            if (!name.startsWith("xl/worksheets/sheet") || !name.endsWith(".xml")) continue;
            bool isNumber = false;
            const qulonglong number = name.sliced(19).chopped(4).toULongLong(&isNumber);
            if (isNumber) sheets.emplace(number, name);
        }
        if (sheets.empty()) throw UnreadableTable{notExcel};
        return sheets.begin()->second;
    }

    /// Unpacks one part. The size that the archive states is not believed.
    QByteArray read(const QString& name) const {
        const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(m_zip.get(), m_parts.at(name), 0),
                                                                      &zip_fclose);
        if (!file) throw UnreadableTable{notExcel};
        QByteArray content;
        QByteArray piece(1 << 20, Qt::Uninitialized);
        while (true) {
            const zip_int64_t size = zip_fread(file.get(), piece.data(), zip_uint64_t(piece.size()));
            if (size < 0) throw UnreadableTable{notExcel};
            if (size == 0) return content;
            if (content.size() + size > MaxPart) throw UnreadableTable{kTooLargeTable};
            content.append(piece.constData(), size);
        }
    }

private:
    std::unique_ptr<zip_t, decltype(&zip_discard)> m_zip{nullptr, &zip_discard};
    std::map<QString, zip_uint64_t> m_parts;
};

// ---- its sheets -----------------------------------------------------------------------------

/// An entity that XML doesn't know stays as it is written.
class KeepEntities : public QXmlStreamEntityResolver {
public:
    QString resolveUndeclaredEntity(const QString& name) override { return "&amp;" + name + ';'; }
};

/// Reads a part element by element. The names of its elements may have any prefix.
class PartReader : public QXmlStreamReader {
public:
    explicit PartReader(const QByteArray& xml) : QXmlStreamReader(xml) {
        setNamespaceProcessing(true);
        setEntityResolver(&m_entities);
    }
    /// The next element within the current one; false at its end.
    bool nextChild() {
        const bool isThere = readNextStartElement();
        check();
        return isThere;
    }
    bool isAt(const char* element) const { return name() == QLatin1String(element); }
    /// All text in the current element, to its end.
    QString content() {
        QString text;
        for (int depth = 1; depth > 0;) {
            readNext();
            check();
            if (isStartElement() && ++depth > MaxDepth) throw UnreadableTable{notExcel};
            if (isEndElement()) --depth;
            if (isCharacters() || isEntityReference()) text += this->text();
        }
        return text;
    }
    void skip() { content(); }
    /// The text of a cell or shared string, in however many runs. What tells how to read it aloud is left out.
    QString runs() {
        QString text;
        while (nextChild()) {
            if (isAt("r"))
                while (nextChild()) text += isAt("t") ? content() : (skip(), QString());
            else if (isAt("t"))
                text += content();
            else
                skip();
        }
        return text;
    }

private:
    void check() {
        if (hasError()) throw UnreadableTable{notExcel};
        if (isStartElement() && ++m_elements > MaxElements) throw UnreadableTable{kTooLargeTable};
    }
    KeepEntities m_entities;
    int m_elements = 0;
};

QStringList sharedStrings(const QByteArray& xml) {
    QStringList strings;
    PartReader reader(xml);
    if (!reader.nextChild()) return strings;
    while (reader.nextChild()) {
        if (reader.isAt("si"))
            strings << reader.runs().trimmed();
        else
            reader.skip();
    }
    return strings;
}

/// The place of "AB12" in its row; -1 when there is no such column.
int columnOf(QStringView reference) {
    int column = 0;
    for (const QChar c : reference) {
        const char16_t letter = c.toUpper().unicode();
        if (letter < 'A' || letter > 'Z') break;
        column = column * 26 + letter - 'A' + 1;
        if (column > kMostColumns) return -1;
    }
    return column - 1;
}

/// A stored number as people write it. Never with exactly three decimals, which would read like thousands.
QString numberText(const QString& stored) {
    bool isNumber = false;
    const double number = stored.toDouble(&isNumber);
    if (!isNumber || !std::isfinite(number) || std::abs(number) >= 1e15) return stored;
    if (number == std::floor(number)) return QString::number(qint64(number));
    QString text = QString::number(number, 'f', 10);
    while (text.endsWith(u'0')) text.chop(1);
    if (text.endsWith(u'.')) text.chop(1);
    if (text.size() - text.indexOf(u'.') == 4 && text.contains(u'.')) text += u'0';
    return text;
}

QString cellText(PartReader& reader, const QStringList& shared) {
    const QString type = reader.attributes().value(QLatin1String("t")).toString();
    QString value, inlineText;
    while (reader.nextChild()) {
        if (reader.isAt("v"))
            value = reader.content().trimmed();
        else if (reader.isAt("is"))
            inlineText = reader.runs();
        else
            reader.skip();
    }
    if (type == "inlineStr" || value.isEmpty()) return inlineText.trimmed();
    if (type == "s") {
        bool isIndex = false;
        const int index = value.toInt(&isIndex);
        return isIndex ? shared.value(index) : QString();
    }
    if (type == "b") return value == "1" ? "TRUE" : "FALSE";
    if (type == "str" || type == "e" || type == "d") return value;
    return numberText(value);
}

QStringList rowCells(PartReader& reader, const QStringList& shared) {
    QStringList row;
    while (reader.nextChild()) {
        if (!reader.isAt("c")) {
            reader.skip();
            continue;
        }
        const auto attributes = reader.attributes();
        const QStringView reference = attributes.value(QLatin1String("r"));
        const qsizetype column = reference.isEmpty() ? row.size() : columnOf(reference);
        const QString text = cellText(reader, shared);
        if (column < 0 || column >= kMostColumns || (text.isEmpty() && !reference.isEmpty())) continue;
        while (row.size() <= column) row << QString();
        row[column] = text;
    }
    while (!row.isEmpty() && row.last().isEmpty()) row.removeLast();
    return row;
}

Table sheetRows(const QByteArray& xml, const QStringList& shared) {
    Table table;
    qsizetype cells = 0, letters = 0;
    PartReader reader(xml);
    if (!reader.nextChild()) return table;
    while (reader.nextChild()) {
        if (!reader.isAt("sheetData")) {
            reader.skip();
            continue;
        }
        while (reader.nextChild()) {
            const QStringList row = rowCells(reader, shared);
            if (row.isEmpty()) continue;
            cells += row.size();
            for (const QString& cell : row) letters += cell.size();
            if (cells > kMostCells || letters > kMostLetters) throw UnreadableTable{kTooLargeTable};
            table << row;
        }
    }
    return table;
}

}  // namespace

Table readXlsx(const QByteArray& bytes) {
    const Workbook book(bytes);
    const QString sheet = book.firstSheet(), strings = "xl/sharedstrings.xml";
    const QStringList shared = book.has(strings) ? sharedStrings(book.read(strings)) : QStringList();
    return sheetRows(book.read(sheet), shared);
}
