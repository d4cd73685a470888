#pragma once
#include <QString>

/// A translated label as it stands within a sentence: "Phone" becomes "phone", but "DJ equipment" and
/// German nouns keep their capitals.
QString inSentence(const QString& label);
/// "Pay online: …", with the colon as the language sets it.
QString labelled(const QString& label, const QString& value);
