#include "exchange/table_reader.h"

#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>

#include "exchange/text_decoding.h"
#include "exchange/xlsx.h"
#include "l10n/l10n.h"
#include "store/shop_errors.h"
#include "util/worker.h"

namespace {

/// Spreadsheet programs mark text that looks like a number or formula by an apostrophe. The one of "'t Wiel" is a letter's.
QString withoutTextMark(const QString& cell) {
    static const QRegularExpression marked("\\A'(?=[^\\p{L}\\s]|\\p{L}+\\d)");
    return cell.startsWith(u'\'') ? QString(cell).remove(marked) : cell;
}

/// Whether rows keep the empty cells at their ends.
enum class Ends { Kept, Cut };

/// Collects cells into rows.
class TableBuilder {
public:
    explicit TableBuilder(Ends ends) : m_ends(ends) {}
    QString cell;

    void endCell() {
        const QString text = withoutTextMark(std::exchange(cell, {}).trimmed());
        if (m_row.size() == kMostColumns) return;
        m_row << text;
        if (!text.isEmpty()) m_filled = m_row.size();
    }
    void endRow() {
        endCell();
        m_cells += m_filled;
        if (m_cells > kMostCells) throw UnreadableTable{kTooLargeTable};
        if (m_ends == Ends::Cut) m_row.resize(m_filled);
        if (m_filled > 0) m_table << m_row;
        m_row.clear();
        m_filled = 0;
    }
    Table finish() {
        endRow();
        return std::move(m_table);
    }

private:
    const Ends m_ends;
    QStringList m_row;
    qsizetype m_filled = 0;  ///< cells of the row up to the last that holds something
    qsizetype m_cells = 0;
    Table m_table;
};

Table split(QStringView text, QChar separator, Ends ends = Ends::Cut) {
    TableBuilder table(ends);
    bool quoted = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        const bool doubled = c == u'"' && i + 1 < text.size() && text[i + 1] == u'"';
        if (quoted && doubled)
            table.cell += text[i++];
        else if (c == u'"' && (quoted || table.cell.isEmpty()))
            quoted = !quoted;
        else if (!quoted && c == separator)
            table.endCell();
        else if (!quoted && c == u'\n')
            table.endRow();
        else
            table.cell += c;
    }
    return table.finish();
}

/// The separator that gives the most rows of one width. Titles above the table and commas in its texts don't matter.
QChar separatorOf(const QString& text) {
    constexpr qsizetype Sample = 20'000;
    QChar best = u',';
    qsizetype most = 0;
    for (const QChar candidate : {u'\t', u';', u',', u'|'}) {
        const Table table = split(QStringView(text).first(std::min(text.size(), Sample)), candidate, Ends::Kept);
        if (table.isEmpty()) return candidate;  // it separates nothing but blanks
        QHash<qsizetype, qsizetype> cells;      // in all rows of a width
        for (const QStringList& row : table) cells[row.size()] += row.size() - 1;
        const qsizetype regular = *std::ranges::max_element(cells);
        if (regular > most) {
            most = regular;
            best = candidate;
        }
    }
    return best;
}

Table tableIn(QString text) {
    text.replace("\r\n", "\n").replace(u'\r', u'\n');
    if (text.startsWith(QChar::ByteOrderMark)) text.remove(0, 1);
    // Spreadsheet programs may name the separator in a line of its own.
    static const QRegularExpression named("\\A\"?sep=(.)\"?\n");
    if (const auto match = named.match(text); match.hasMatch())
        return split(QStringView(text).mid(match.capturedEnd()), match.captured(1).front());
    return split(text, separatorOf(text));
}

Table read(const QString& fileName, const QByteArray& bytes, const QString& language) {
    const QString type = QFileInfo(fileName.trimmed()).suffix().toLower();
    if (type == "xls" || bytes.startsWith("\xD0\xCF\x11\xE0"))
        throw UnreadableTable{
            TL_TEXT("Old Excel files (.xls) cannot be read. Open the file in Excel and save it as CSV or XLSX.")};
    if (type == "xlsx" || type == "xlsm" || bytes.startsWith("PK\3\4")) return readXlsx(bytes);
    const QString text = decodeText(bytes, language);
    // No list holds this: it is UTF-16 without its mark, or a picture.
    if (text.contains(QChar::Null))
        throw UnreadableTable{TL_TEXT("This file holds no list that can be read. Save the list as CSV or XLSX and try again.")};
    return tableIn(text);
}

}  // namespace

Table parseCsv(QString text) {
    try {
        return tableIn(text);
    } catch (const UnreadableTable& unreadable) {
        throw ShopFormatError(tr(unreadable.reason));
    }
}

QCoro::Task<Table> readTable(QString fileName, QByteArray bytes) {
    const char* reason = nullptr;
    try {
        co_return co_await onWorker([=, language = L10n::active()] { return read(fileName, bytes, language); });
    } catch (const UnreadableTable& unreadable) {
        reason = unreadable.reason;
    }
    throw ShopFormatError(tr(reason));
}
