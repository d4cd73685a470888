#pragma once
#include <QString>

constexpr QChar leftToRight(0x200E);  ///< a mark without width

/// A text as it is laid out. Behind an Arabic or Hebrew name such a mark begins the amount, whose digits would go to the name's
/// other side: "149 ,0 name 0 kr.".
QString inReadingOrder(QString text);
