#include <QAccessibleWidget>

#include "ui/kit/choices.h"

// Screen readers learn that our own controls are buttons, boxes and switches.
namespace ui {
namespace {

class AccessibleControl : public QAccessibleWidget {
public:
    explicit AccessibleControl(Control& control) : QAccessibleWidget(&control, roleOf(control)), m_control(control) {}

    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        const QVariant on = m_control.property("on");
        state.checkable = on.isValid();
        state.checked = on.toBool();
        return state;
    }
    QStringList actionNames() const override { return QStringList{pressAction()} + QAccessibleWidget::actionNames(); }
    void doAction(const QString& name) override {
        if (name == pressAction())
            m_control.click();
        else
            QAccessibleWidget::doAction(name);
    }

private:
    static QAccessible::Role roleOf(const Control& control) {
        if (dynamic_cast<const PickerWidget*>(&control)) return QAccessible::ComboBox;
        return dynamic_cast<const MarkWidget*>(&control) ? QAccessible::CheckBox : QAccessible::Button;
    }
    Control& m_control;
};

QAccessibleInterface* accessibleControl(const QString&, QObject* object) {
    auto* control = dynamic_cast<Control*>(object);
    return control ? new AccessibleControl(*control) : nullptr;
}

}  // namespace

void installAccessibility() { QAccessible::installFactory(accessibleControl); }

}  // namespace ui
