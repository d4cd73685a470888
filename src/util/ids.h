#pragma once
#include <QString>

/// A new record id: the time in microseconds and a random number, both in base 36.
QString newId();

/// A code as people type it, in the form in which two are compared: upper case, only A to Z and 0 to 9.
QString plainCode(const QString& typed);
