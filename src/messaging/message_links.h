#pragma once
#include <QString>
#include <QUrl>

// Links that open a finished message in the customer's messaging apps.

QUrl smsUri(const QString& number, const QString& countryCode, const QString& text);
/// The click-to-chat link of WhatsApp.
QUrl whatsAppUri(const QString& number, const QString& countryCode, const QString& text);
QUrl emailUri(const QString& address, const QString& subject, const QString& body);
/// One plain address: neither a list nor anything that could write into the mail's headers.
bool isOneAddress(const QString& text);

/// Percent-encoded for one value of an address: everything but letters, digits and -_.!~*'()
QByteArray uriComponent(const QString& text);
