#pragma once
#include "reports/page/block.h"

namespace page {

/// A stretch of text in one style.
struct Run {
    QString text;
    TextStyle style = {};
};

/// A paragraph. Line ends in the text begin a new line; an empty text is an empty line.
class Text : public Block {
public:
    explicit Text(const QString& text, const TextStyle& style = {});
    /// Several styles in one paragraph; the first says how it is aligned and how long it may be.
    explicit Text(const QList<Run>& runs);
};

/// The text as documents print it: what their font lacks is replaced, and control characters too.
QString printable(QString text);

}  // namespace page
