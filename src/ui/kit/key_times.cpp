#include "ui/kit/key_times.h"

#ifdef Q_OS_WIN
#define WIN32_LEAN_AND_MEAN
#include <windows.h>

#include <QCoreApplication>
#undef near

namespace ui {

KeyTimes::KeyTimes() { qApp->installNativeEventFilter(this); }

quint64 KeyTimes::of(const QKeyEvent& key) {
    const auto told = std::ranges::find_if(m_told, [&](const Told& one) {
        return one.key == key.nativeVirtualKey() && one.isDown == (key.type() == QEvent::KeyPress);
    });
    if (told == m_told.end()) return key.timestamp() + m_offset;
    const quint64 at = told->at;
    m_told.erase(m_told.begin(), told + 1);  // those before it were shortcuts
    m_offset = at - key.timestamp();
    return at;
}

bool KeyTimes::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
    const MSG& told = *static_cast<const MSG*>(message);
    const bool isDown = told.message == WM_KEYDOWN || told.message == WM_SYSKEYDOWN;
    const bool isUp = told.message == WM_KEYUP || told.message == WM_SYSKEYUP;
    if (type == "windows_generic_MSG" && (isDown || isUp))
        m_told.push_back({quint32(told.wParam), isDown, quint32(GetMessageTime())});
    return false;
}

}  // namespace ui
#endif
