#include "messaging/sms_letters.h"

#include <QHash>
#include <algorithm>

namespace {

constexpr qsizetype ShortestWorthIt = 71;

bool fits(QChar c) {
    static const QString letters =
        "@£$¥èéùìòÇ\nØø\rÅåΔ_ΦΓΛΩΠΨΣΘΞÆæßÉ !\"#¤%&'()*+,-./0123456789:;<=>?¡ABCDEFGHIJKLMNOPQRSTUVWXYZÄÖÑÜ§¿"
        "abcdefghijklmnopqrstuvwxyzäöñüà^{}\\[~]|€";
    return letters.contains(c);
}

QString plain(QChar c) {
    static const QHash<QChar, QString> others{
        {u'ł', "l"},  {u'Ł', "L"},  {u'đ', "d"},  {u'Đ', "D"},   {u'œ', "oe"}, {u'Œ', "OE"}, {u'„', "\""},
        {u'“', "\""}, {u'”', "\""}, {u'«', "\""}, {u'»', "\""},  {u'‘', "'"},  {u'’', "'"},  {u'‚', "'"},
        {u'–', "-"},  {u'—', "-"},  {u'−', "-"},  {u'…', "..."}, {u'·', "-"},
    };
    if (c.isSpace()) return " ";
    if (const auto other = others.find(c); other != others.end()) return *other;
    return c.decompositionTag() == QChar::Canonical ? c.decomposition().left(1) : QString();
}

/// "1½ h" is "1 1/2 h".
QString withPlainFractions(const QString& text) {
    QString result;
    for (const QChar c : text) {
        const bool isFraction = c.decompositionTag() == QChar::Fraction;
        if (isFraction && !result.isEmpty() && result.back().isDigit()) result += ' ';
        result += isFraction ? c.decomposition().replace(QChar(0x2044), '/') : QString(c);
    }
    return result;
}

}  // namespace

bool fitsSmsLetters(const QString& text) { return std::ranges::all_of(text, fits); }

QString smsLetters(const QString& text) {
    if (text.size() < ShortestWorthIt) return text;
    QString result;
    for (const QChar c : withPlainFractions(text.normalized(QString::NormalizationForm_C))) {
        const QString letter = fits(c) ? QString(c) : plain(c);
        if (letter.isEmpty() || !std::ranges::all_of(letter, fits)) return text;
        result += letter;
    }
    return result;
}
