#include "exchange/text_decoding.h"

#include <QStringDecoder>

namespace {

// What the bytes from 0x80 up stand for; U+FFFD: nothing.
constexpr char16_t western[] =  // Windows-1252
    u"€\uFFFD‚ƒ„…†‡ˆ‰Š‹Œ\uFFFDŽ\uFFFD\uFFFD‘’“”•–—˜™š›œ\uFFFDžŸ"
    u"\u00A0¡¢£¤¥¦§¨©ª«¬\u00AD®¯°±²³´µ¶·¸¹º»¼½¾¿"
    u"ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖ×ØÙÚÛÜÝÞß"
    u"àáâãäåæçèéêëìíîïðñòóôõö÷øùúûüýþÿ";
constexpr char16_t central[] =  // Windows-1250
    u"€\uFFFD‚\uFFFD„…†‡\uFFFD‰Š‹ŚŤŽŹ\uFFFD‘’“”•–—\uFFFD™š›śťžź"
    u"\u00A0ˇ˘Ł¤Ą¦§¨©Ş«¬\u00AD®Ż°±˛ł´µ¶·¸ąş»Ľ˝ľż"
    u"ŔÁÂĂÄĹĆÇČÉĘËĚÍÎĎĐŃŇÓÔŐÖ×ŘŮÚŰÜÝŢß"
    u"ŕáâăäĺćçčéęëěíîďđńňóôőö÷řůúűüýţ˙";

// Letters that are frequent in one of the two and rare signs in the other.
constexpr QByteArrayView centralMarks = "\x8C\x8F\x9C\x9F\xAF\xB3\xB9\xDE\xFE";
constexpr QByteArrayView westernMarks = "\xC5\xD8\xE0\xE5\xE8\xEC\xF2\xF8\xF9";

bool isCentral(const QByteArray& bytes, const QString& language) {
    int more = 0;
    for (const char byte : bytes) more += int(centralMarks.contains(byte)) - int(westernMarks.contains(byte));
    return more > 0 || (more == 0 && (language == "pl" || language == "ro"));
}

QString decodeWindows(const QByteArray& bytes, const char16_t* table) {
    QString text(bytes.size(), Qt::Uninitialized);
    std::transform(bytes.begin(), bytes.end(), text.begin(), [&](char c) {
        const auto byte = uchar(c);
        return QChar(byte < 0x80 ? char16_t(byte) : table[byte - 0x80]);
    });
    return text;
}

}  // namespace

QString decodeText(const QByteArray& bytes, const QString& language) {
    auto encoding = QStringConverter::Utf8;
    if (bytes.startsWith("\xFF\xFE")) encoding = QStringConverter::Utf16LE;
    if (bytes.startsWith("\xFE\xFF")) encoding = QStringConverter::Utf16BE;
    QStringDecoder decoder(encoding, QStringDecoder::Flag::Stateless);
    const QString text = decoder(bytes);
    if (encoding != QStringConverter::Utf8 || !decoder.hasError()) return text;
    return decodeWindows(bytes, isCentral(bytes, language) ? central : western);
}
