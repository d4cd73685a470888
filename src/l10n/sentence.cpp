#include "l10n/sentence.h"

#include <algorithm>

#include "l10n/l10n.h"

QString inSentence(const QString& label) {
    const QStringView first = QStringView(label).left(label.indexOf(u' '));
    const bool isName = std::ranges::any_of(first.mid(1), [](QChar c) { return c.isUpper(); });
    return isName || L10n::active() == "de" ? label : label.left(1).toLower() + label.mid(1);
}

QString labelled(const QString& label, const QString& value) {
    return tr("{label}: {value}", {{"label", label}, {"value", value}});
}
