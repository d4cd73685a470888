#include "ui/frame/first_frame.h"

#ifdef Q_OS_WIN
#include <dwmapi.h>

#include <QEvent>
#include <QTimer>

namespace ui {

namespace {

/// Hides a window from the screen, though it is shown and painted, until its first frame is there.
class Curtain : public QObject {
public:
    explicit Curtain(QWidget& window) : QObject(&window), m_window(HWND(window.winId())) {
        draw(true);
        m_opening.callOnTimeout(this, [this] {
            draw(false);
            deleteLater();
        });
        m_opening.setSingleShot(true);
        m_opening.start(1000);  // whatever happens
        window.installEventFilter(this);
    }
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Paint) m_opening.start(0);
        return false;
    }

private:
    void draw(BOOL closed) { DwmSetWindowAttribute(m_window, DWMWA_CLOAK, &closed, sizeof closed); }

    const HWND m_window;
    QTimer m_opening;
};

}  // namespace

void showPainted(QWidget& window) {
    new Curtain(window);
    window.show();
}

}  // namespace ui
#else
void ui::showPainted(QWidget& window) { window.show(); }
#endif
