#include "rules/payment_details.h"

#include <QRegularExpression>
#include <QStringList>
#include <QUrl>
#include <algorithm>

#include "l10n/l10n.h"
#include "l10n/sentence.h"
#include "models/money.h"
#include "models/settings.h"
#include "util/numbers.h"

namespace {

QString compact(const QString& text) {
    static const QRegularExpression space("\\s", QRegularExpression::UseUnicodePropertiesOption);
    return QString(text).remove(space).toUpper();
}

bool hasRightCheckDigits(const QString& iban) {
    int remainder = 0;
    for (const QChar c : iban.mid(4) + iban.left(4)) {
        const int value = c.isDigit() ? c.unicode() - '0' : c.unicode() - 'A' + 10;
        remainder = (remainder * (value < 10 ? 10 : 100) + value) % 97;
    }
    return remainder == 1;
}

/// The first characters as people count them: a pair of surrogates is never cut apart.
QString firstCharacters(const QString& text, int count) {
    const auto characters = text.toUcs4();
    return characters.size() <= count ? text : QString::fromUcs4(reinterpret_cast<const char32_t*>(characters.data()), count);
}

}  // namespace

QString formatIban(const QString& text) {
    QString grouped = compact(text);
    for (qsizetype at = 4; at < grouped.size(); at += 5) grouped.insert(at, ' ');
    return grouped;
}

bool validIban(const QString& text) {
    static const QRegularExpression form("\\A[A-Z]{2}[0-9]{2}[A-Z0-9]{10,30}\\z");
    const QString iban = compact(text);
    return form.match(iban).hasMatch() && hasRightCheckDigits(iban);
}

bool validBic(const QString& text) {
    static const QRegularExpression form("\\A[A-Z]{6}[A-Z0-9]{2}([A-Z0-9]{3})?\\z");
    return form.match(compact(text)).hasMatch();
}

QString ibanOf(const AppSettings& settings) {
    if (!settings.iban.trimmed().isEmpty()) return settings.iban;
    // In groups of four, or without blanks; a word behind it may look like the last group.
    static const QRegularExpression groups("\\b[A-Z]{2}[0-9]{2}(?: ?[A-Z0-9]{4}){2,7}(?: ?[A-Z0-9]{1,3})?\\b");
    for (auto found = groups.globalMatch(settings.paymentInfo.toUpper()); found.hasNext();)
        for (QString iban = found.next().captured(); !iban.isEmpty();
             iban.truncate(std::max<qsizetype>(iban.lastIndexOf(' '), 0)))
            if (validIban(iban)) return iban;
    return {};
}

QString mobilePayText(const AppSettings& settings) {
    const QString name = settings.mobilePayName.trimmed(), number = settings.mobilePayNumber.trimmed();
    return number.isEmpty() ? QString() : labelled(name.isEmpty() ? tr("Mobile payment") : name, number);
}

bool saysHowToPay(const AppSettings& settings) {
    return !(settings.iban + settings.mobilePayNumber + settings.paymentInfo + settings.paymentLink).trimmed().isEmpty();
}

QString epcQrPayload(const QString& bic, const QString& iban, const QString& name, const QString& text, double amount) {
    const QString payee = name.simplified();
    if (payee.isEmpty() || !validIban(iban) || !(amount > 0 && amount <= 999999999.99)) return {};
    const QString sum = "EUR" + fixedText(amount, 2);
    const QString purpose, structuredReference;
    return QStringList{"BCD",
                       "002",
                       "1",
                       "SCT",
                       validBic(bic) ? compact(bic) : QString(),
                       firstCharacters(payee, 70),
                       compact(iban),
                       sum,
                       purpose,
                       structuredReference,
                       firstCharacters(text.simplified(), 140)}
        .join('\n');
}

QString paymentLinkFor(const AppSettings& settings, const QString& number, double amount) {
    QString link = settings.paymentLink.trimmed();
    if (link.isEmpty() || !isOwed(amount)) return {};
    return link.replace("{amount}", fixedText(amount, settings.currencyDecimals))
        .replace("{invoice}", QUrl::toPercentEncoding(number));
}
