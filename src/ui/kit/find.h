#pragma once
#include <QWidget>

/// Widgets by their class. Qt's own findChildren() takes a class without Q_OBJECT for its nearest base that has it.
namespace ui {

/// The widget itself if it is a T, else the nearest around it; null when there is none.
template <class T>
T* around(const QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        if (const auto* found = dynamic_cast<const T*>(widget)) return const_cast<T*>(found);
    return nullptr;
}

/// All that lie in it, at any depth.
template <class T>
QList<T*> allIn(const QWidget& place) {
    QList<T*> found;
    for (QWidget* widget : place.findChildren<QWidget*>())
        if (auto* part = dynamic_cast<T*>(widget)) found << part;
    return found;
}

}  // namespace ui
