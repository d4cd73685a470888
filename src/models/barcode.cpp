#include "models/barcode.h"

#include <algorithm>

#include "util/text_key.h"

QString barcodeKey(const QString& typed) {
    constexpr qsizetype shortest = 8;  // what is shorter is the shop's own code
    const QString key = textKey(typed);
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    if (!std::ranges::all_of(key, isDigit)) return key;
    const qsizetype zeros = std::ranges::find_if(key, [](QChar c) { return c != u'0'; }) - key.begin();
    return key.size() - zeros < shortest ? key : key.mid(zeros);
}
