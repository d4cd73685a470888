#pragma once
#include <QString>

/// A translated label as it stands within a sentence: "Phone" becomes "phone", but German nouns keep their capital.
QString inSentence(const QString& label);
