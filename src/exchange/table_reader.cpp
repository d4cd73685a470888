#include "exchange/table_reader.h"

#include <QFileInfo>

#include "exchange/text_decoding.h"
#include "exchange/xlsx.h"
#include "l10n/l10n.h"
#include "store/shop_errors.h"
#include "util/worker.h"

namespace {

QChar separatorOf(const QString& text) {
    QStringView sample;
    for (const QStringView line : QStringTokenizer(text, u'\n'))
        if (!line.trimmed().isEmpty()) {
            sample = line;
            break;
        }
    QChar best = u',';
    int most = 0;
    for (const QChar candidate : {u'\t', u';', u','}) {
        bool quoted = false;
        int count = 0;
        for (const QChar c : sample) {
            if (c == u'"') quoted = !quoted;
            count += !quoted && c == candidate;
        }
        if (count > most) {
            most = count;
            best = candidate;
        }
    }
    return best;
}

/// Collects cells into rows.
class TableBuilder {
public:
    QString cell;

    void endCell() { m_row << std::exchange(cell, {}).trimmed(); }
    void endRow() {
        endCell();
        if (std::ranges::any_of(m_row, [](const QString& text) { return !text.isEmpty(); })) m_table << m_row;
        m_row.clear();
    }
    Table finish() {
        endRow();
        return std::move(m_table);
    }

private:
    QStringList m_row;
    Table m_table;
};

Table read(const QString& fileName, const QByteArray& bytes, const QString& language) {
    const QString type = QFileInfo(fileName.trimmed()).suffix().toLower();
    if (type == "xls" || bytes.startsWith("\xD0\xCF\x11\xE0"))
        throw UnreadableTable{
            TL_TEXT("Old Excel files (.xls) cannot be read. Open the file in Excel and save it as CSV or XLSX.")};
    if (type == "xlsx" || type == "xlsm" || bytes.startsWith("PK\3\4")) return readXlsx(bytes);
    return parseCsv(decodeText(bytes, language));
}

}  // namespace

Table parseCsv(QString text) {
    text.replace("\r\n", "\n").replace(u'\r', u'\n');
    if (text.startsWith(QChar::ByteOrderMark)) text.remove(0, 1);
    const QChar separator = separatorOf(text);

    TableBuilder table;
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

QCoro::Task<Table> readTable(QString fileName, QByteArray bytes) {
    const char* reason = nullptr;
    try {
        co_return co_await onWorker([=, language = L10n::active()] { return read(fileName, bytes, language); });
    } catch (const UnreadableTable& unreadable) {
        reason = unreadable.reason;
    }
    throw ShopFormatError(tr(reason));
}
