#pragma once
#include <QString>
#include <optional>

/// What somebody changed in a text: at one place something was removed, added or both.
struct TextEdit {
    TextEdit(const QString& before, const QString& after);

    /// The same change in another version of the text. None where the changed place is not the same there.
    std::optional<QString> madeIn(const QString& other) const;

    QString head, removed, added, tail;

private:
    qsizetype placeIn(const QString& other) const;
};
