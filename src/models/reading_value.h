#pragma once
#include <QString>

// Measured numbers and typed values as readings store them, so that every part
// of the program writes and compares the same texts.

/// A typed or stored diode value in millivolts: "0,512" gives "512".
QString diodeMillivolts(const QString& text);
/// The stored text of a measured diode value.
QString storedDiode(double millivolts);
/// A short plain decimal: 0.1 + 0.2 gives "0.3", 2 gives "2".
QString plainNumber(double value);
