/*
 * Turns an invite into a link of six escaped fields for the QR code and back, giving none for text
 * that lacks a field, has a broken escape or a port that is no number.
 */
#include "link/join_invite.h"

#include <QMap>
#include <QUrl>

namespace {

const QString kStart = QStringLiteral("tinkerloft://join?");

// A plus in the text itself becomes %2B, so a bare one can stand for a space.
QString encoded(const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text, " ")).replace(' ', '+'); }

/// None for a broken "%" sequence or bytes that are not UTF-8.
std::optional<QString> decoded(QString text) {
    const QByteArray raw = text.replace('+', ' ').toUtf8();
    for (qsizetype i = raw.indexOf('%'); i >= 0; i = raw.indexOf('%', i + 3)) {
        bool isHex = false;
        raw.mid(i + 1, 2).toInt(&isHex, 16);
        // A lone digit at the end parses as hex, so the length is checked too: in "ab%4" the sign
        // is at 2, and 2 + 2 reaches the size of 4.
        if (!isHex || i + 2 >= raw.size()) return {};
    }
    const QByteArray bytes = QByteArray::fromPercentEncoding(raw);
    if (!QUtf8StringView(bytes).isValidUtf8()) return {};
    return QString::fromUtf8(bytes);
}

}  // namespace

QString JoinInvite::toQr() const {
    const std::pair<const char*, QString> parts[] = {
        {"s", shopId}, {"n", shopName},   {"a", addresses.join(',')}, {"p", QString::number(port)},
        {"c", code},   {"f", fingerprint}};
    QStringList query;
    for (const auto& [key, value] : parts) query << QString(key) + "=" + encoded(value);
    return kStart + query.join('&');
}

std::optional<JoinInvite> JoinInvite::fromQr(const QString& text) {
    const QString link = text.trimmed();
    if (!link.startsWith(kStart)) return {};
    QMap<QString, QString> values;
    for (const QString& part : link.mid(kStart.size()).split('&')) {
        const auto name = decoded(part.section('=', 0, 0)), value = decoded(part.section('=', 1));
        if (!name || !value) return {};
        values[*name] = *value;
    }
    // A field must be present but may be empty: without a fingerprint, joinShop() has the digits
    // compared.
    for (const char* key : {"s", "n", "a", "p", "c", "f"})
        if (!values.contains(key)) return {};
    bool isNumber = false;
    const int port = values["p"].toInt(&isNumber);
    if (!isNumber) return {};
    return JoinInvite{.shopId = values["s"],
                      .shopName = values["n"],
                      .addresses = values["a"].split(',', Qt::SkipEmptyParts),
                      .port = port,
                      .code = values["c"],
                      .fingerprint = values["f"]};
}
