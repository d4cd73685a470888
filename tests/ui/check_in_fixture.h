#pragma once
#include <QMouseEvent>

#include "support/ui_fixture.h"
#include "ui/check_in/check_in_page.h"
#include "ui/files.h"

/// Draws a line over a widget with the button held.
inline void drag(QWidget& over, const QList<QPointF>& points) {
    QTest::mousePress(&over, Qt::LeftButton, {}, points.first().toPoint());
    for (const QPointF& at : points) {
        QMouseEvent move(QEvent::MouseMove, at, over.mapToGlobal(at), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(&over, &move);
    }
    QTest::mouseRelease(&over, Qt::LeftButton, {}, points.last().toPoint());
    drive::settle();
}

/// Somebody who chooses these files whenever they are asked.
class Chooser : public ui::FileDialogs {
public:
    Chooser() { replace(this); }
    ~Chooser() override { replace(nullptr); }
    ui::Task<QStringList> open(QWidget*, ui::FileGroup, bool, QString) override { co_return paths; }
    QStringList paths;
};

/// The window from which a device is checked in.
class Counter : public ui::Screen {
public:
    ui::Flow checkIn(QString customerId = {}, QString deviceId = {}) {
        const ui::Alive here(this);
        isCheckingIn = true;
        const auto made = co_await ui::showCheckIn(this, customerId, deviceId);
        if (!here) co_return;
        result = made;
        isCheckingIn = false;
    }
    std::optional<ui::CheckInResult> result;
    bool isCheckingIn = false;

protected:
    ui::View build() override { return ui::Column{}; }
};

class CheckInTest : public ScreenTest {
protected:
    void open(QSize size = {1280, 800}, const QString& customerId = {}, const QString& deviceId = {}) {
        if (!counter.isVisible()) drive::show(counter, size.isValid() ? size : QSize(1280, 800));
        counter.checkIn(customerId, deviceId);
        drive::settle();
    }
    void click(const QString& name) { drive::click(counter, name); }
    void type(const QString& field, const QString& text) { drive::type(counter, field, text); }
    bool shows(const QString& text) { return drive::shows(counter, text); }
    QString focused() { return counter.focusWidget() ? counter.focusWidget()->accessibleName() : QString(); }
    void keys(const QString& text) {
        QTest::keyClicks(counter.focusWidget(), text);
        drive::settle();
    }
    /// Reaches a control as somebody does who never touches the mouse.
    void tabTo(const QString& name) {
        QStringList passed{focused()};
        while (passed.last() != name && passed.size() < 90) {
            drive::press(counter, Qt::Key_Tab);
            passed << focused();
        }
        ASSERT_EQ(passed.last(), name) << passed.join(", ").toStdString();
    }
    QString textOf(const QString& field) {
        const auto* line = qobject_cast<QLineEdit*>(drive::findField(counter, field));
        return line ? line->text() : QString();
    }
    /// Waits until the page was left, and gives the job that it made.
    const Job* finished() {
        EXPECT_TRUE(drive::waitUntil([&] { return !counter.isCheckingIn; }, 10000));
        return counter.result ? store->job(counter.result->jobId) : nullptr;
    }
    Customer addCustomer(const QString& name, const QString& phone = {}) {
        Customer customer;
        customer.name = name;
        customer.phone = phone;
        store->upsertCustomer(customer);
        return customer;
    }
    Device addDevice(const Customer& owner, const QString& model) {
        Device device;
        device.customerId = owner.id;
        device.model = model;
        store->upsertDevice(device);
        return device;
    }
    void describe(const QString& name, const QString& model) {
        type("Name, phone or email", name);
        drive::press(counter, Qt::Key_Return);
        type("Model", model);
    }

    Counter counter;
};
