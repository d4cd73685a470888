#pragma once
#include <QAbstractButton>

#include "ui/kit/action.h"
#include "ui/kit/paint.h"
#include "ui/kit/theme.h"
#include "ui/kit/view.h"

namespace ui {

/// The base of everything that is clicked: hover, press, a focus ring for the
/// keyboard only, Enter and Space, and the guard around what it starts.
/// While a flow runs that a press began, it can't be pressed again and keeps the focus. After a moment one sees that it works.
class Control : public QAbstractButton {
public:
    Control();
    /// Without an action the control is disabled.
    void setAction(const Action& action);
    /// For what holds other controls: without an action these still work.
    void setOptionalAction(const Action& action);
    /// Nothing to click, only a surface around others.
    bool isOnlySurface() const { return isEnabled() && !m_action && m_press.expired(); }
    /// With another name it has another meaning by now, such as "Stop".
    bool isWorking() const { return !m_press.expired() && m_pressedAs == accessibleName(); }

    /// Chosen already: Enter presses nothing here but goes to the page, for its main button. Space still presses it.
    virtual bool isSettled() const { return false; }
    /// Tells that a press didn't count, as nobody can have seen yet what came under the hand.
    void blink();

    bool hasHeightForWidth() const override { return layout() != nullptr; }
    int heightForWidth(int width) const override { return layout() ? layout()->totalHeightForWidth(width) : -1; }
    QSize sizeHint() const override { return layout() ? layout()->totalSizeHint() : QSize(44, 44); }
    QSize minimumSizeHint() const override { return layout() ? layout()->totalMinimumSize() : QSize(); }

    /// One of several side by side: Tab stops once at all of them, and the arrows go from one to the next.
    bool inGroup = false;

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool hitButton(const QPoint& at) const override { return rect().contains(at); }
    void paintEvent(QPaintEvent*) override {}

    /// Whether what it acts on is in order.
    virtual bool mayStart() { return true; }
    /// Rows of a list are walked through with the arrows.
    virtual bool isRow() const { return false; }
    virtual void showWork(bool works);
    /// Whether a ring shall turn on it.
    bool showsWork() const { return m_showsWork && isWorking(); }
    bool looksDisabled() const { return !isEnabled() || showsWork() || (m_showsWork && m_goesOff); }
    bool showsFocus() const { return m_showsFocus; }
    bool isPressed() const { return m_action && isDown(); }
    Glide hover{*this};

private:
    class Press;
    friend std::shared_ptr<void> pressWithin(const QObject* widget);
    void start();
    void endWork();
    void moveToRow(bool down);
    bool moveInGroup(int key);
    Action m_action;
    std::weak_ptr<Press> m_press;  // the last one, until all is done that it began
    QString m_pressedAs;
    bool m_showsWork = false;
    bool m_goesOff = false;  // once its work has ended
    bool m_showsFocus = false;
};

}  // namespace ui
