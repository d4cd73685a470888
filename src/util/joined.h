#pragma once
#include <QStringList>

/// What there is to say, in one line: "Anna Berg · Ready". Empty texts are left out.
inline QString joined(QStringList texts, const QString& by = QStringLiteral(" · ")) {
    texts.removeAll({});
    return texts.join(by);
}
