#pragma once
#include <QObject>
#include <chrono>
#include <map>

class QInputEvent;

namespace ui {

/// By which the program judges input. Tests that tell of presses at times of their own let it go on to them.
struct InputClock {
    using time_point = std::chrono::steady_clock::time_point;
    static time_point now() { return std::chrono::steady_clock::now() + skipped; }
    static inline std::chrono::milliseconds skipped{0};
};

/// Tells by that clock when a key or a button was pressed, however late the program heard of it.
class InputDates {
public:
    InputClock::time_point dateOf(const QInputEvent& input);

private:
    struct Device {
        InputClock::time_point heard;
        InputClock::time_point::duration apart;  // its clock and ours: the least of late, as a busy program hears of input late
    };
    std::map<const void*, Device> m_devices;
};

/// `listener` filters the program's events from now on. The timestamp of a key or a click tells it when that was pressed, on
/// every system, however busy the program was.
void hearInput(QObject* listener);

}  // namespace ui
