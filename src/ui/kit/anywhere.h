#pragma once
#include <QString>
#include <functional>

class QKeyEvent;
class QWidget;

namespace ui {

/// What works on every page that lies over the window's own content, whichever it is; dialogs keep all for themselves.
struct Anywhere {
    std::function<bool(QWidget* page, const QKeyEvent& key)> takeKey;  ///< true: it was one of these
    std::function<bool(const QString& code)> knowsCode;
    std::function<void(QWidget* page, const QString& code)> takeCode;
};
Anywhere& anywhere();

}  // namespace ui
