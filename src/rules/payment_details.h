#pragma once
#include <QString>

struct AppSettings;

/// An IBAN in capitals and groups of four.
QString formatIban(const QString& text);
/// Well formed and with the right check digits, in any case and spacing.
bool validIban(const QString& text);
bool validBic(const QString& text);
/// The shop's, which some write into the payment details instead of its own field; empty: none.
QString ibanOf(const AppSettings& settings);
/// The shop's mobile payment app and its number there; empty: none.
QString mobilePayText(const AppSettings& settings);
/// Whether a customer who pays later learns from the invoice how.
bool saysHowToPay(const AppSettings& settings);

/// The text of the payment QR code for a SEPA credit transfer in euro; empty when it cannot be paid that way.
QString epcQrPayload(const QString& bic, const QString& iban, const QString& name, const QString& text, double amount);

/// The shop's payment link for a document; empty without one or with nothing to pay.
QString paymentLinkFor(const AppSettings& settings, const QString& number, double amount);
