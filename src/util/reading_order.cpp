#include "util/reading_order.h"

#include <QRegularExpression>
#include <algorithm>

QString inReadingOrder(QString text) {
    const auto runsLeft = [](QChar sign) { return sign.direction() == QChar::DirR || sign.direction() == QChar::DirAL; };
    if (std::ranges::none_of(text, runsLeft)) return text;
    static const QRegularExpression beforeNumber("(?<=[\\p{Arabic}\\p{Hebrew}])(?=[^\\p{L}\\d]*\\d)");
    return text.replace(beforeNumber, leftToRight);
}
