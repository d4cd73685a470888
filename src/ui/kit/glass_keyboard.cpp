#include "ui/kit/glass_keyboard.h"

#include <QApplication>
#include <QInputMethod>
#include <QScreen>

#include "ui/kit/navigator.h"

#ifdef Q_OS_WIN
#define WIN32_LEAN_AND_MEAN
#include <windows.h>

#include <shobjidl.h>
#undef near
#undef small
#endif

namespace ui {
namespace {

#ifdef Q_OS_WIN
/// Qt asks for a window that Windows 10 keeps in sight all day.
QRect keyboardOver(const QWidget& window) {
    constexpr CLSID inputPane{0xd5120aa3, 0x46ba, 0x44c5, {0x82, 0x2d, 0xca, 0x80, 0x92, 0xc1, 0xfc, 0x72}};
    static IFrameworkInputPane* const pane = [&] {
        IFrameworkInputPane* made = nullptr;
        CoCreateInstance(inputPane, nullptr, CLSCTX_INPROC_SERVER, __uuidof(IFrameworkInputPane),
                         reinterpret_cast<void**>(&made));
        return made;
    }();
    RECT told{};
    if (!pane || FAILED(pane->Location(&told)) || told.bottom <= told.top) return {};
    const QPoint origin = window.screen()->geometry().topLeft();  // the same in the system's pixels
    const double ratio = window.screen()->devicePixelRatio();
    const auto ours = [&](LONG x, LONG y) { return origin + (QPointF(x, y) - origin).toPoint() / ratio; };
    return {window.mapFromGlobal(ours(told.left, told.top)), window.mapFromGlobal(ours(told.right, told.bottom))};
}
#else
QRect keyboardOver(const QWidget&) {
    const QInputMethod& input = *QGuiApplication::inputMethod();
    return input.isVisible() ? input.keyboardRectangle().toRect() : QRect();
}
#endif

}  // namespace

GlassKeyboard::GlassKeyboard(QObject* parent) : QObject(parent) {
    m_looks.callOnTimeout(this, &GlassKeyboard::makeRoom);
    for (const auto signal : {&QInputMethod::keyboardRectangleChanged, &QInputMethod::visibleChanged})
        connect(QGuiApplication::inputMethod(), signal, this, &GlassKeyboard::makeRoom);
}

void GlassKeyboard::makeRoom() {
    QWidget* window = QApplication::activeWindow();
    if (!window) return;
    const QRect keyboard = keyboardOver(*window) & window->rect();
    const bool isDocked = keyboard.width() > window->width() / 2 && keyboard.bottom() > window->height() * 3 / 4;
    const int covered = isDocked ? window->height() - keyboard.top() : 0;
    if (covered != window->contentsMargins().bottom()) Navigator::of(window).standAbove(covered);
    const QWidget* focus = QApplication::focusWidget();
    if (!isDocked && !(focus && focus->testAttribute(Qt::WA_InputMethodEnabled))) m_looks.stop();
}

}  // namespace ui
