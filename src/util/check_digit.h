#pragma once
#include <QString>

/// Whether the last of these digits checks the others, as in an article's barcode and in the IMEI of a phone.
bool hasCheckDigit(const QString& code);
/// The number of a phone. Some tell 15 zeros when they don't know theirs.
bool isImei(const QString& code);
/// What carriers print on a parcel's label, where nothing else is numbered like it.
bool isParcelNumber(const QString& code);
