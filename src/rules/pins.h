#pragma once
#include <QString>

// What the shop's PINs, codes and tokens are made of. Hashing takes a while on
// purpose: call it from a worker.

/// Easy to read aloud: A to Z without I and O, and 2 to 9.
QString randomCode(int length);
QString newSalt();

QString hashPin(const QString& salt, const QString& pin);
/// The form of earlier versions, only ever compared with.
QString legacyHashPin(const QString& salt, const QString& pin);
bool isLegacyHash(const QString& hash);

/// Takes as long for a near miss as for a match.
bool sameHash(const QString& a, const QString& b);
