/*
 * Makes temporary document numbers, finds them in texts and remembers which real numbers replaced
 * them. A PC's numbers start with a mark cut from the hash of its id, and withRealNumbers looks
 * for such marks. NumberMap reads its file once, when constructed, and writes it anew after each
 * addition.
 */
#include "link/number_map.h"

#include <QDir>
#include <QRegularExpression>

#include "link/crypto.h"
#include "models/json_read.h"
#include "store/app_store.h"
#include "store/data_folder.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace {

QString markOf(const QString& pcId, int at = 0) {
    return "T-" + QString::fromLatin1(sha256Hex(pcId.toUtf8()).mid(at, 4)).toUpper() + "-";
}

}  // namespace

QString temporaryNumber(const QString& pcId, int counter) {
    // Moves along the hash until the mark cannot be taken for a year: if the hash began with
    // 2024a, the mark T-2024- would be passed over for T-024A-.
    int at = 0;
    while (!AppStore::isTempNumber(markOf(pcId, at) + "1000")) ++at;  // four digits like a year's
    return markOf(pcId, at) + QString::number(counter);
}

QString withRealNumbers(const QString& text, const QString& pcId, const std::function<QString(const QString&)>& real) {
    if (!text.contains("T-")) return text;  // nearly always
    // The mark holds only letters, digits and hyphens, so it needs no escaping here. The outer
    // conditions keep a match from starting or ending inside a longer word or number.
    const QRegularExpression number("(?<![A-Za-z0-9-])(?:" + markOf(pcId) +
                                    "|T-(?!20[0-9]{2}-)[0-9A-F]{4}-)[0-9]+(?![A-Za-z0-9])");
    QString replaced;
    qsizetype done = 0;
    for (auto found = number.globalMatch(text); found.hasNext();) {
        const auto match = found.next();
        const QString known = real(match.captured());
        // In "Job T-3FA2-17 done" this adds "Job " and the real number, and `done` moves from 0 to
        // 13. What was put in is not searched again.
        replaced += text.mid(done, match.capturedStart() - done) + (known.isEmpty() ? match.captured() : known);
        done = match.capturedEnd();
    }
    return replaced + text.mid(done);
}

NumberMap::NumberMap(const QString& folder) : m_path(folder.isEmpty() ? QString() : QDir(folder).filePath(fileName)) {
    QFile file(m_path);
    if (m_path.isEmpty() || !file.exists()) return;
    try {
        if (!file.open(QFile::ReadOnly)) throw FileError(m_path, file.errorString());
        const boost::json::value stored = parseJson(std::string_view(file.readAll()));
        for (const auto& entry : stored.as_object())
            m_real[QString::fromUtf8(entry.key().data(), qsizetype(entry.key().size()))] = models::text(&entry.value());
    } catch (const std::exception& error) {
        qWarning("shop link: %s: %s", qUtf8Printable(m_path), error.what());
        setAside(m_path);
    }
}

QString NumberMap::find(const QString& pcId, const QString& temporary) const { return m_real.value(pcId + " " + temporary); }

void NumberMap::add(const QString& pcId, const QMap<QString, QString>& real) {
    if (real.isEmpty()) return;
    for (auto i = real.begin(); i != real.end(); ++i) m_real[pcId + " " + i.key()] = i.value();
    if (m_path.isEmpty()) return;
    // The file is written whole, with the older numbers too. Memory has the new ones already, even
    // if writing throws.
    JsonWriter out;
    out.beginObject();
    for (auto i = m_real.begin(); i != m_real.end(); ++i) out.key(i.key()).value(i.value());
    out.endObject();
    writeFile(m_path, out.take(), {.ownerOnly = true});
}
