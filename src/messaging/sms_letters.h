#pragma once
#include <QString>

/// The text in the letters of which one SMS holds 160. A single other letter, such as "ł", a no-break space or
/// a curly quote, would leave room for 70 and make the shop pay twice, so longer texts are written without them:
/// "Dzień dobry" becomes "Dzien dobry". A text that needs another alphabet stays as it is.
QString smsLetters(const QString& text);
/// Whether these letters are enough for the text.
bool fitsSmsLetters(const QString& text);
