#include "util/check_digit.h"

#include <algorithm>

bool hasCheckDigit(const QString& code) {
    const bool isPhone = code.size() == 15, isBarcode = code.size() == 8 || (code.size() >= 12 && code.size() <= 14);
    if ((!isPhone && !isBarcode) || !std::ranges::all_of(code, [](QChar sign) { return sign.isDigit(); })) return false;
    int sum = 0;
    for (qsizetype i = 0; i < code.size(); ++i) {
        const int digit = code[i].digitValue(), times = (code.size() - i) % 2 ? 1 : isPhone ? 2 : 3;
        sum += isPhone && digit * times > 9 ? digit * times - 9 : digit * times;
    }
    return sum % 10 == 0;
}

bool isImei(const QString& code) { return code.size() == 15 && hasCheckDigit(code) && code != QString(15, '0'); }
