#pragma once
#include <QPointer>
#include <QWidget>

/// Where the keyboard goes: through a page as it is read, with a single stop at each group.
namespace ui {

/// The next or last widget in reading order that Tab reaches below `root`, and `then` below others.
QWidget* nextTabStop(QWidget* root, QWidget* from, bool forward, const QList<QWidget*>& then = {});

/// What shall have the focus in place of `stop`, when nobody went there by himself. An Enter by habit, or a bench's pedal,
/// presses nothing then: what lies around a control takes the focus, and the next Tab leads to the control.
QWidget* standBefore(QWidget* stop);

/// Where the focus was: the control, or what is left of the place around it.
class FocusPlace {
public:
    void note(QWidget* focus);
    bool isWithin(const QWidget* widget) const;
    /// False when nothing there takes it.
    bool restore() const;

private:
    QList<QPointer<QWidget>> m_places;  // from the control outwards
};

}  // namespace ui
