#include "ui/kit/typist.h"

#include <algorithm>

namespace ui {
namespace {

// All in ms.
constexpr quint64 fingersTouch = 50;   // a finger stays on a key, at least
constexpr quint64 quickestTouch = 30;  // of a few keys that a quick hand strikes lightly
constexpr quint64 scannersPace = 75;   // between two keys, at most
constexpr quint64 nobodysPace = 50;    // of a hand that lets go of each key before it presses the next

quint64 usualTouch(const std::vector<KeyTimes>& keys) {
    std::vector<quint64> touches;
    for (const KeyTimes& key : keys) touches.push_back(key.held);
    const auto middle = touches.begin() + touches.size() / 2;
    std::ranges::nth_element(touches, middle);
    return *middle;
}

/// A radio, or a busy PC, may halt once amid a code.
quint64 paceOf(const std::vector<KeyTimes>& keys) {
    quint64 took = 0, longest = 0, waits = keys.size() - 1;
    for (size_t i = 1; i < keys.size(); ++i) took += keys[i].wait, longest = std::max(longest, keys[i].wait);
    if (waits >= 3) took -= longest, --waits;
    return waits ? took / waits : 0;
}

}  // namespace

Typist typistOf(const std::vector<KeyTimes>& keys) {
    if (keys.empty()) return Typist::Unknown;
    const quint64 touch = usualTouch(keys), pace = paceOf(keys);
    const bool isBrief = touch < fingersTouch;
    if (pace <= scannersPace && touch < quickestTouch) return Typist::Scanner;
    const size_t burst = !isBrief ? 12 : pace <= nobodysPace ? 3 : 8;  // keys for which no hand keeps that up
    const bool isOneByOne = std::ranges::none_of(keys, &KeyTimes::overlaps);
    if (pace <= scannersPace && isOneByOne && keys.size() >= burst) return Typist::Scanner;
    return isBrief ? Typist::Unknown : Typist::Finger;
}

}  // namespace ui
