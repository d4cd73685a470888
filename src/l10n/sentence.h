#pragma once
#include <QString>

/// A translated label as it stands within a sentence: "Phone" becomes "phone", but "DJ equipment" and
/// German nouns keep their capitals.
QString inSentence(const QString& label);
