#pragma once
#include <QStringList>

/// What there is to say, in one line: "Anna Berg · Ready". Blank texts are left out.
inline QString joined(QStringList texts, const QString& by = QStringLiteral(" · ")) {
    for (QString& text : texts) text = text.trimmed();
    texts.removeAll({});
    return texts.join(by);
}
