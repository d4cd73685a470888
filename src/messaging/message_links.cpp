/*
 * Builds SMS, WhatsApp and mail links, and checks that a text is one mail address. The links are
 * joined from parts that are already percent-encoded.
 */
#include "messaging/message_links.h"

#include <QRegularExpression>

#include "messaging/sms_letters.h"
#include "models/phone_number.h"

namespace {

// Strict parsing gives an invalid QUrl for a malformed address, where the tolerant mode would try
// to mend it.
QUrl encoded(const QByteArray& address) { return QUrl::fromEncoded(address, QUrl::StrictMode); }

}  // namespace

QByteArray uriComponent(const QString& text) { return QUrl::toPercentEncoding(text, "!*'()"); }

QUrl smsUri(const QString& number, const QString& countryCode, const QString& text) {
    return encoded("sms:" + smsNumber(number, countryCode).toLatin1() + "?body=" + uriComponent(smsLetters(text)));
}

QUrl whatsAppUri(const QString& number, const QString& countryCode, const QString& text) {
    return encoded("https://wa.me/" + internationalDigits(number, countryCode).toLatin1() + "?text=" + uriComponent(text));
}

QUrl emailUri(const QString& address, const QString& subject, const QString& body) {
    // Encoded, so that an address cannot bring a "?" with recipients of its own.
    return encoded("mailto:" + QUrl::toPercentEncoding(address.trimmed(), "@") + "?subject=" + uriComponent(subject) +
                   "&body=" + uriComponent(body));
}

bool isOneAddress(const QString& text) {
    // \z is used since $ would also match before a final line end. A colon is refused only before
    // the "@", and the part after it needs no dot.
    static const QRegularExpression form(R"(\A[^\p{C}\p{Z}@<>()\\",;:]+@[^\p{C}\p{Z}@<>()\\",;]+\z)");
    return form.match(text).hasMatch();
}
