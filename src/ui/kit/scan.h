#pragma once
#include "ui/kit/action.h"

namespace ui {

/// What a screen does with a scanned code. A barcode scanner is a keyboard: it types into whatever
/// has the focus, faster than any hand, and ends with Enter. What it typed there is taken back, and
/// the code goes to the top screen that takes it.
struct Scans {
    Handler<QString> take;
    /// Short codes, which might as well be typed, count only when they are known.
    std::function<bool(const QString&)> knows = {};
    bool belowDialogs = false;  // also while a dialog lies over the screen
};

/// Long enough, and made as codes are, that nobody typed it as a name or an amount.
bool looksLikeCode(const QString& text);

/// Tells a scanned code that looks like any number, such as an article's "10400", from an amount that was typed.
void setKnownCodes(std::function<bool(const QString&)> knows);

/// Gives the code to the top screen of the window that takes it; false when there is none.
bool handScan(QWidget* window, const QString& code);

/// Begins to listen; once is enough.
void watchScanner();

}  // namespace ui
