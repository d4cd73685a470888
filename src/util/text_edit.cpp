#include "util/text_edit.h"

TextEdit::TextEdit(const QString& before, const QString& after) {
    const qsizetype shorter = qMin(before.size(), after.size());
    qsizetype first = 0, last = 0;
    while (first < shorter && before[first] == after[first]) ++first;
    while (last < shorter - first && before[before.size() - 1 - last] == after[after.size() - 1 - last]) ++last;
    head = before.first(first);
    removed = before.sliced(first, before.size() - first - last);
    added = after.sliced(first, after.size() - first - last);
    tail = before.last(last);
}

/// -1: nowhere.
qsizetype TextEdit::placeIn(const QString& other) const {
    if (other.startsWith(head)) return head.size();
    if (!tail.isEmpty() && other.endsWith(tail)) return other.size() - tail.size() - removed.size();
    // Both sides of it were changed too: it goes on after the same words.
    for (qsizetype letters = qMin<qsizetype>(head.size(), 12); letters >= 3; --letters)
        if (const qsizetype found = other.lastIndexOf(head.last(letters)); found >= 0) return found + letters;
    return tail.isEmpty() ? other.size() - removed.size() : -1;
}

std::optional<QString> TextEdit::madeIn(const QString& other) const {
    qsizetype at = placeIn(other);
    if (at < 0 || other.mid(at, removed.size()) != removed) return {};
    // What somebody else goes on writing is not cut: amid a word, or at all by what two people's texts were joined with.
    if (tail.isEmpty() && removed.isEmpty()) {
        const QString joint = QStringLiteral(", ");
        if (added.startsWith(joint))
            at = other.indexOf(joint, at) < 0 ? other.size() : other.indexOf(joint, at);
        else if (!added.isEmpty() && !added.front().isLetterOrNumber())
            while (at < other.size() && other[at].isLetterOrNumber()) ++at;
    }
    return QString(other).replace(at, removed.size(), added);
}
