#pragma once
#include <QStringList>
#include <algorithm>

/// By this two names or codes that people typed are the same, whatever their capitals and blanks. An empty one names nothing.
inline QString textKey(const QString& typed) { return typed.simplified().toLower(); }

enum class Word { Part, Start, Whole };  ///< of one in the text

/// Whether a text has all these words, in any order. Both come in the same plain form, with one blank between words.
inline bool hasWords(const QString& text, const QString& words, Word as = Word::Part) {
    const QString all = ' ' + text + ' ', before = as == Word::Part ? "" : " ", after = as == Word::Whole ? " " : "";
    return std::ranges::all_of(words.split(' ', Qt::SkipEmptyParts),
                               [&](const QString& word) { return all.contains(before + word + after); });
}
