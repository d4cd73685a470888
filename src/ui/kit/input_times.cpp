#include "ui/kit/input_times.h"

#include <QApplication>
#include <QInputEvent>

namespace ui {

InputClock::time_point InputDates::dateOf(const QInputEvent& input) {
    const auto now = std::chrono::steady_clock::now();
    const auto apart = now.time_since_epoch() - std::chrono::milliseconds(input.timestamp());
    Device& device = m_devices.try_emplace(input.device(), Device{now, apart}).first->second;
    constexpr std::chrono::seconds longestHalt{10};  // what seems longer is a clock that began anew
    const auto drift = (now - device.heard) / 3600;  // a second an hour
    device.apart = apart > device.apart + longestHalt ? apart : std::min(apart, device.apart + drift);
    device.heard = now;
    return InputClock::now() - (apart - device.apart);
}

}  // namespace ui

#ifdef Q_OS_WIN
#define WIN32_LEAN_AND_MEAN
#include <windows.h>

#include <QAbstractEventDispatcher>
#include <QAbstractNativeEventFilter>
#include <QKeyEvent>
#include <QPointer>
#include <vector>
#undef near

namespace ui {
namespace {

/// Qt for Windows dates input when the program gets to it. After a halt all would seem to come at once: what a finger typed as
/// fast as a scanner's code, and a press as if its button had long been seen. The system's message tells the real time.
class InputTimes : public QObject, public QAbstractNativeEventFilter {
public:
    InputTimes() : QObject(qApp) {
        qApp->installNativeEventFilter(this);
        // Who waits has told all that it will; the rest were shortcuts, or presses beside an open dialog.
        connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this, [this] { m_told.clear(); });
        qApp->installEventFilter(&m_last);
    }

private:
    /// Hears after all listeners, and gives a press Qt's own time again: by that of the last one Qt tells a double click.
    struct Last : QObject {
        quint64 late = 0;  // ms; less than nothing by the rounding of the system's clock
        bool eventFilter(QObject* watched, QEvent* event) override {
            const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
            if (!isPress || !watched->isWindowType() || !event->spontaneous()) return false;
            auto& press = *static_cast<QInputEvent*>(event);
            press.setTimestamp(press.timestamp() + late);
            return false;
        }
    };

    /// A mouse button has a key's code, too.
    struct Told {
        quint32 key;
        bool isDown;
        quint32 at;  // ms
    };

    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
        if (type != "windows_generic_MSG") return false;
        const auto note = [this](WPARAM key, bool isDown) {
            m_told.push_back({quint32(key), isDown, quint32(GetMessageTime())});
        };
        const MSG& told = *static_cast<const MSG*>(message);
        switch (told.message) {
            case WM_KEYDOWN:
            case WM_SYSKEYDOWN:
                note(told.wParam, true);
                break;
            case WM_KEYUP:
            case WM_SYSKEYUP:
                note(told.wParam, false);
                break;
            case WM_LBUTTONDOWN:
            case WM_LBUTTONDBLCLK:
                note(VK_LBUTTON, true);
                break;
            case WM_RBUTTONDOWN:
            case WM_RBUTTONDBLCLK:
                note(VK_RBUTTON, true);
                break;
            default:
                break;
        }
        return false;
    }

    bool eventFilter(QObject* watched, QEvent* event) override {
        if (!watched->isWindowType() || !event->spontaneous()) return false;  // it hears of all input once, before its widgets do
        switch (event->type()) {
            case QEvent::KeyPress:
            case QEvent::KeyRelease: {
                const auto& key = *static_cast<QKeyEvent*>(event);
                const bool isDown = event->type() == QEvent::KeyPress;
                if (isDown || !key.isAutoRepeat())
                    match(key, key.nativeVirtualKey(), isDown);  // Qt adds a release to each repeat
                break;
            }
            case QEvent::MouseButtonPress: {
                const auto& press = *static_cast<QMouseEvent*>(event);
                m_last.late = 0;                     // no message need tell of a finger's press
                match(press, press.button(), true);  // Qt numbers the left and the right one as the system does
                break;
            }
            case QEvent::MouseButtonDblClick:
                break;  // it follows the press that it is
            default:
                return false;
        }
        auto& input = *static_cast<QInputEvent*>(event);
        input.setTimestamp(input.timestamp() - m_last.late);
        return false;
    }

    /// By Qt's clock, on which a finger's moves are dated, too.
    void match(const QInputEvent& input, quint32 key, bool isDown) {
        const auto isIt = [&](const Told& one) { return one.key == key && one.isDown == isDown; };
        const auto told = std::ranges::find_if(m_told, isIt);
        if (told == m_told.end()) return;
        constexpr quint32 pause = 1000;  // the clocks drift apart, but must not move against each other amid a scan
        if (told->at - m_lastAt > pause) m_now = {input.timestamp(), quint32(GetTickCount())};
        m_lastAt = told->at;
        m_last.late = input.timestamp() - m_now.qt + qint32(m_now.system - told->at);
        m_told.erase(m_told.begin(), told + 1);
    }

    std::vector<Told> m_told;  // and not heard of from Qt yet
    struct {
        quint64 qt;
        quint32 system;
    } m_now{};  // what both clocks said at one moment
    quint32 m_lastAt = 0;
    Last m_last;
};

}  // namespace

void hearInput(QObject* listener) {
    static QPointer<InputTimes> times;
    if (!times) times = new InputTimes;
    qApp->installEventFilter(listener);
    qApp->installEventFilter(times);  // who was installed last hears first, even if it was installed before
}

}  // namespace ui
#else
void ui::hearInput(QObject* listener) { qApp->installEventFilter(listener); }
#endif
