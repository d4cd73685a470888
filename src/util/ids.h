#pragma once
#include <QString>

/// A new record id: the time in microseconds and a random number, both in base 36.
QString newId();
