#pragma once
#include <QtGlobal>
#include <vector>

namespace ui {

/// A key that wrote a sign: ms since the one before, and until it was let go.
struct KeyTimes {
    quint64 wait = 0, held = 0;
    bool overlaps = false;  ///< the next one was pressed before
};

/// Who typed. A barcode scanner is a keyboard, too. Between the two nobody knows: a keyboard on the screen lets go at once, as
/// scanners do, and some scanners take their time.
enum class Typist { Finger, Scanner, Unknown };
Typist typistOf(const std::vector<KeyTimes>& keys);

}  // namespace ui
