#pragma once
#include <QTimer>

namespace ui {

/// The keyboard on a touch screen lies over the lower part of the window. What stands there goes above it meanwhile.
class GlassKeyboard : public QObject {
public:
    explicit GlassKeyboard(QObject* parent);
    /// A finger may have asked for it. No system tells each time.
    void lookOut() { m_looks.start(250); }

private:
    void makeRoom();
    QTimer m_looks;
};

}  // namespace ui
