#pragma once
#include "ui/kit/boxes.h"
#include "ui/kit/control.h"

namespace ui {

enum class ButtonLook { Filled, Outlined, Text, Icon };

class ButtonWidget : public Control {
    Q_OBJECT
public:
    void show(ButtonLook look, const QString& label, const QString& icon, bool destructive, QColor ink = color::text);
    /// What a dialog is there for, and what an Enter anywhere in it means.
    bool isMain() const { return m_look == ButtonLook::Filled && !m_destructive && !onlyItself; }
    bool onlyItself = false;
    bool leadsBack = false;  // to where one came from, which risks nothing
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void timerEvent(QTimerEvent*) override { update(); }
    void showWork(bool works) override;
    bool mayStart() override;

private:
    QColor paintSurface(QPainter& painter);
    void paintIcon(QPainter& painter, const QRectF& area, const QColor& ink);
    void paintLabel(QPainter& painter, const QColor& ink);
    int m_turning = 0;  // the timer of the ring that stands for the icon while it works
    ButtonLook m_look = ButtonLook::Filled;
    QString m_icon;
    bool m_destructive = false;
    QColor m_ink = color::text;
};

/// Button{tr("Save"), [this] { save(); }, "check"}. Without an action it is disabled.
template <ButtonLook look>
struct ButtonOf {
    QString label;
    Action onClick;
    QString icon = {};
    bool destructive = false;  // red, as it can't be undone; nor is it pressed by an Enter elsewhere
    bool onlyItself = false;   // the same for what has consequences; an Enter in a field leads to the next one
    using Widget = ButtonWidget;
    void update(ButtonWidget& w) const {
        w.onlyItself = onlyItself;
        w.show(look, label, icon, destructive);
        w.setAction(onClick);
    }
    UI_MODIFIERS
};
using Button = ButtonOf<ButtonLook::Filled>;
using OutlinedButton = ButtonOf<ButtonLook::Outlined>;
using TextButton = ButtonOf<ButtonLook::Text>;

/// An icon alone; its label is its tooltip and its name.
struct IconButton {
    QString icon;
    QString label;
    Action onClick;
    QColor color = color::text;
    UI_ELEMENT(ButtonWidget)
};

class ClickableWidget : public Control {
    Q_OBJECT
public:
    StackLayout box{this};
    int radius = 12;
    bool marked = false;

protected:
    bool isRow() const override { return true; }
    void paintEvent(QPaintEvent*) override;
};

/// Makes any view clickable as a whole, with hover, press and focus ring.
struct Clickable {
    View child;
    Action onClick;
    QString label;  // its accessible name
    int radius = 12;
    bool marked = false;  // shown as the chosen one
    UI_ELEMENT(ClickableWidget)
};

/// A row of a list: something in front, two texts, something behind.
struct ListTile {
    QString title;
    QString subtitle;
    View leading;
    View trailing;
    Action onClick;
    bool marked = false;
    UI_ELEMENT(ClickableWidget)
};

}  // namespace ui
