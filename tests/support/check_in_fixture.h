#pragma once
#include <QCoroTimer>
#include <QMouseEvent>

#include "reports/document_outlet.h"
#include "support/ui_fixture.h"
#include "ui/check_in/check_in_page.h"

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

// What a customer does during a check-in, in any window.

inline void drawPattern(QWidget& window) {  // 1-2-3-6-9
    drive::click(window, "Pattern");
    drive::click(window, "Draw pattern");
    QWidget& pad = *drive::find(window, "Draw the unlock pattern");
    const double third = pad.width() / 3.0;
    drag(pad, {QPointF(0.5, 0.5) * third, QPointF(2.5, 0.5) * third, QPointF(2.5, 2.5) * third});
}
/// Gives the size of the paper.
inline QSize sign(QWidget& window) {
    drive::click(window, "Customer signs and finish");
    QWidget& paper = *drive::find(window, "Customer signature");
    drag(paper, {{60, 200}, {120, 120}, {200, 220}, {260, 150}});
    return paper.size();
}

/// Goes on with the check-in whose row begins like this; false: none does.
inline bool continueCheckIn(QWidget& window, const QString& begins) {
    for (QWidget* button : drive::findAll(window, "Continue")) {
        const QList<QWidget*> row = button->parentWidget()->findChildren<QWidget*>();
        if (std::ranges::none_of(row, [&](QWidget* text) { return text->accessibleName().startsWith(begins); })) continue;
        drive::look();
        static_cast<ui::Control*>(button)->click();
        drive::settle();
        return true;
    }
    return false;
}

/// A photo as a phone takes it.
inline QString aPhoto(const QString& path) {
    QImage picture(1600, 1200, QImage::Format_RGB32);
    picture.fill(QColor(60, 90, 140));
    picture.save(path);
    return path;
}

/// The printer beside the counter.
class Printer : public DocumentOutlet {
public:
    Printer() { replace(this); }
    ~Printer() override { replace(nullptr); }
    QCoro::Task<bool> print(FinishedDocument document) override {
        asked << document.fileName;
        paper = document.pages;
        told = document.told;
        while (waits) co_await QCoro::sleepFor(std::chrono::milliseconds(1));
        if (std::exchange(jams, false)) throw std::runtime_error("jam");
        co_return !std::exchange(isDismissed, false);
    }
    QCoro::Task<bool> share(QString, QUrl) override { co_return false; }
    QCoro::Task<> reveal(QString) override { co_return; }

    /// Whether a job's papers, and only these, were to be printed.
    bool gotPapersOf(const Job& job) const {
        return asked == QStringList{"Receipt_" + job.number + ".pdf", "Label_" + job.number + ".pdf"};
    }
    QStringList asked;
    std::optional<page::Document> paper;  ///< the last
    QString told;                         ///< beside it
    bool jams = false;                    ///< at the next page
    bool isDismissed = false;             ///< the next preview is closed without printing
    bool waits = false;                   ///< for paper
};

/// The window from which a device is checked in.
class Counter : public ui::Screen {
public:
    ui::Flow checkIn(QString customerId = {}, QString deviceId = {}, QString appointmentId = {}) {
        const ui::Alive here(this);
        isCheckingIn = true;
        const auto made = co_await ui::showCheckIn(this, customerId, deviceId, appointmentId);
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
    void open(QSize size = {1280, 800}, const QString& customerId = {}, const QString& deviceId = {},
              const QString& appointmentId = {}) {
        if (!counter.isVisible()) drive::show(counter, size.isValid() ? size : QSize(1280, 800));
        counter.checkIn(customerId, deviceId, appointmentId);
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
    void tabTo(const QString& name) { drive::tabTo(counter, name); }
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
