#include <QAccessibleWidget>

#include "ui/kit/choices.h"
#include "ui/kit/feedback.h"
#include "ui/kit/panel.h"

// Screen readers learn what our own widgets are.
namespace ui {
namespace {

class AccessibleControl : public QAccessibleWidget {
public:
    explicit AccessibleControl(Control& control) : QAccessibleWidget(&control, roleOf(control)), m_control(control) {}

    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        const QVariant on = m_control.property("on");
        if (const auto* row = dynamic_cast<const ClickableWidget*>(&m_control)) state.selected = row->marked;
        state.checkable = on.isValid();
        state.checked = on.toBool();
        const QVariant open = m_control.property("open");
        state.expandable = open.isValid();
        state.expanded = open.toBool();
        state.collapsed = open.isValid() && !open.toBool();
        state.busy = m_control.isWorking();
        return state;
    }
    /// A drop-down tells what is chosen.
    QString text(QAccessible::Text kind) const override {
        return kind == QAccessible::Value && role() == QAccessible::ComboBox ? m_control.text() : QAccessibleWidget::text(kind);
    }
    QAccessible::Role role() const override {
        return m_control.isOnlySurface() ? QAccessible::Grouping : QAccessibleWidget::role();
    }
    QStringList actionNames() const override {
        return (m_control.isOnlySurface() ? QStringList{} : QStringList{pressAction()}) + QAccessibleWidget::actionNames();
    }
    void doAction(const QString& name) override {
        if (name == pressAction())
            m_control.click();
        else
            QAccessibleWidget::doAction(name);
    }

private:
    static QAccessible::Role roleOf(const Control& control) {
        if (dynamic_cast<const DropDownWidget*>(&control)) return QAccessible::ComboBox;
        if (dynamic_cast<const MarkWidget*>(&control)) return QAccessible::CheckBox;
        return QAccessible::Button;
    }
    Control& m_control;
};

QAccessibleInterface* accessible(const QString&, QObject* object) {
    auto* widget = qobject_cast<QWidget*>(object);
    if (!widget) return nullptr;
    if (auto* control = dynamic_cast<Control*>(widget)) return new AccessibleControl(*control);
    // A role that only this widget has: a dialog, a message.
    if (const QVariant role = widget->property("role"); role.isValid())
        return new QAccessibleWidget(widget, QAccessible::Role(role.toInt()));
    if (dynamic_cast<TextWidget*>(widget) || dynamic_cast<PillWidget*>(widget))
        return new QAccessibleWidget(widget, QAccessible::StaticText);
    if (dynamic_cast<ProgressWidget*>(widget)) return new QAccessibleWidget(widget, QAccessible::ProgressBar);
    return nullptr;
}

}  // namespace

void installAccessibility() { QAccessible::installFactory(accessible); }

}  // namespace ui
