#pragma once
#include <QObject>

/// Tells listeners at once, in the order in which they came. The store has one
/// instead of being a QObject, so that tr() keeps its meaning inside it.
class ChangeNotifier : public QObject {
    Q_OBJECT
signals:
    void changed();
};
