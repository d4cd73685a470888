#pragma once
#include <QString>
#include <QUrl>

// Links that open a finished message in the customer's messaging apps.

QUrl smsUri(const QString& number, const QString& text);
/// The click-to-chat link of WhatsApp.
QUrl whatsAppUri(const QString& number, const QString& countryCode, const QString& text);
QUrl emailUri(const QString& address, const QString& subject, const QString& body);
/// One plain address: neither a list nor anything that could write into the mail's headers.
bool isOneAddress(const QString& text);

/// The digits of a phone number as other countries dial it, without "+"; empty when it has none.
QString internationalDigits(const QString& number, const QString& countryCode);
/// What a phone can dial of a number as typed: its digits and "+".
QString smsNumber(const QString& number);

/// Percent-encoded for one value of an address: everything but letters, digits and -_.!~*'()
QByteArray uriComponent(const QString& text);
