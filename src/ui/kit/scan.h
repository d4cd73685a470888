#pragma once
#include "ui/kit/action.h"

namespace ui {

/// What a screen does with a scanned code. A barcode scanner is a keyboard: it types into whatever has the focus, faster
/// than any hand, and ends with Enter. Where it goes says goalOf() in scan.cpp; what was typed elsewhere is taken back.
struct Scans {
    Handler<QString> take;
    /// Short codes, which might as well be typed, count only when they are known.
    std::function<bool(const QString&)> knows = {};
};

/// Long enough, and made as codes are, that nobody typed it as a name or an amount.
bool looksLikeCode(const QString& text);

/// Tells a scanned code that looks like any number, such as an article's "10400", from an amount that was typed.
void setKnownCodes(std::function<bool(const QString&)> knows);

/// How this PC's scanner is set, if that is known, and who remembers what its codes tell of it: from the factory on it types as if
/// the PC had a US keyboard.
void recallScanner(std::optional<bool> forUsKeyboard, std::function<void(bool)> note);

/// For who was shown a code that is meant for the page below.
void handScan(QWidget* window, const QString& code);

/// Begins to listen; once is enough.
void watchScanner();
/// Whether keys wait until it is known that no scanner typed them; tests wait for them, too.
bool scannerKeepsKeys();

}  // namespace ui
