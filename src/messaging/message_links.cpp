#include "messaging/message_links.h"

#include <QRegularExpression>
#include <algorithm>
#include <iterator>

#include "messaging/sms_letters.h"
#include "util/numbers.h"

namespace {

struct CallingCode {
    const char* country;
    const char* code;
};
constexpr CallingCode callingCodes[] = {
    {"AL", "355"}, {"AT", "43"},  {"AU", "61"},  {"BA", "387"}, {"BE", "32"},  {"BG", "359"}, {"CA", "1"},
    {"CH", "41"},  {"CY", "357"}, {"CZ", "420"}, {"DE", "49"},  {"DK", "45"},  {"EE", "372"}, {"ES", "34"},
    {"FI", "358"}, {"FR", "33"},  {"GB", "44"},  {"GR", "30"},  {"HR", "385"}, {"HU", "36"},  {"IE", "353"},
    {"IN", "91"},  {"IS", "354"}, {"IT", "39"},  {"JP", "81"},  {"LT", "370"}, {"LU", "352"}, {"LV", "371"},
    {"ME", "382"}, {"MK", "389"}, {"MT", "356"}, {"MX", "52"},  {"NL", "31"},  {"NO", "47"},  {"NZ", "64"},
    {"PL", "48"},  {"PT", "351"}, {"RO", "40"},  {"RS", "381"}, {"SE", "46"},  {"SG", "65"},  {"SI", "386"},
    {"SK", "421"}, {"TR", "90"},  {"UA", "380"}, {"AE", "971"}, {"SA", "966"}, {"US", "1"},   {"ZA", "27"},
};

QString callingCode(const QString& country) {
    const auto found = std::ranges::find_if(callingCodes, [&](const CallingCode& c) { return country == c.country; });
    return found == std::end(callingCodes) ? QString() : QString(found->code);
}

/// Of several numbers in one field, "20 30 40 50, 86 11 22 33", the first is dialled.
QString firstOf(const QString& numbers) {
    static const QRegularExpression between("[,;]");
    return numbers.section(between, 0, 0);
}

QUrl encoded(const QByteArray& address) { return QUrl::fromEncoded(address, QUrl::StrictMode); }

}  // namespace

QByteArray uriComponent(const QString& text) { return QUrl::toPercentEncoding(text, "!*'()"); }

QString smsNumber(const QString& number) {
    static const QRegularExpression undialled("[^0-9+]");
    return firstOf(number).remove(undialled);
}

QString internationalDigits(const QString& number, const QString& countryCode) {
    // The national trunk zero, as in "+44 (0)20".
    static const QRegularExpression trunkZero("\\(\\s*0\\s*\\)", QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression plusFirst("\\A[^0-9]*\\+");  // "+45 …" and "(+45) …"
    const QString typed = firstOf(number).remove(trunkZero);
    const QString digits = digitsOf(typed);
    if (digits.isEmpty() || typed.contains(plusFirst)) return digits;
    if (digits.startsWith("00")) return digits.mid(2);

    const QString country = countryCode.toUpper();
    const QString code = callingCode(country);
    if (code.isEmpty()) return digits;
    if (code == "1") return digits.size() == 11 && digits.startsWith('1') ? digits : code + digits;
    if (country == "HU" && digits.startsWith("06")) return code + digits.mid(2);
    // Italian numbers keep their leading zero.
    const bool hasTrunkZero = digits.startsWith('0') && country != "IT";
    return code + digits.mid(hasTrunkZero ? 1 : 0);
}

QUrl smsUri(const QString& number, const QString& text) {
    return encoded("sms:" + smsNumber(number).toLatin1() + "?body=" + uriComponent(smsLetters(text)));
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
    static const QRegularExpression form(R"(\A[^\p{C}\p{Z}@<>()\\",;:]+@[^\p{C}\p{Z}@<>()\\",;]+\z)");
    return form.match(text).hasMatch();
}
