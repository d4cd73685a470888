#include <QAccessible>
#include <QApplication>
#include <QLoggingCategory>
#include <QTimer>
#include <limits>

#include "ui/kit/dialogs.h"
#include "ui/kit/focus.h"
#include "ui/kit/layer.h"
#include "ui/kit/text.h"

namespace ui {
namespace {

/// The white bar at the bottom of the window.
struct SnackBar : QWidget {
    BoxLayout box{this, Qt::Horizontal};
    const bool isMereText;

    SnackBar(QWidget* window, const Message& message)
        : QWidget(window), isMereText(message.actionLabel.isEmpty() && !message.stays) {
        box.setContentsMargins(18, 8, isMereText ? 18 : 8, 8);
        box.setSpread(Spread::Between, Cross::Center);
        box.setGap(12);
        setAccessibleName(message.text);
        setProperty("role", int(QAccessible::AlertMessage));
        setAttribute(Qt::WA_DeleteOnClose);
        m_before.note(window->focusWidget());
        const auto act = [this, action = message.action] {
            m_isUsed = true;
            close();
            action(parentWidget());
        };
        box.show(Views{Text{message.text, type::body.medium(), color::onLight}.expand().minHeight(28),
                       when(!message.actionLabel.isEmpty(), [&] { return SnackAction{message.actionLabel, act}; }),
                       when(message.stays, [&] { return SnackAction{::tr("Close"), [this] { close(); }, "close"}; })});
    }

    bool focusNextPrevChild(bool next) override {
        return Navigator::of(this).moveFocus(next) || QWidget::focusNextPrevChild(next);
    }
    /// Whoever used it goes on where he was, and an Enter by habit presses nothing there.
    void closeEvent(QCloseEvent*) override {
        QWidget* window = this->window();
        const bool hasFocus = isAncestorOf(window->focusWidget());
        if (hasFocus && !m_before.restore()) window->setFocus();
        if (QWidget* focus = window->focusWidget(); focus && (hasFocus || m_isUsed))
            standBefore(focus)->setFocus(Qt::PopupFocusReason);
    }
    /// Whoever needs what lies below it need not wait.
    void mousePressEvent(QMouseEvent* press) override { isMereText ? void(close()) : press->ignore(); }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawSurface(painter, rect(), 12, color::text);
    }

    struct ActionWidget : Control {
        QString icon;  // in place of the text
        QSize sizeHint() const override {
            return {icon.isEmpty() ? QFontMetrics(fontOf(type::label)).horizontalAdvance(text()) + 24 : 32, 32};
        }
        void paintEvent(QPaintEvent*) override {
            QPainter painter(this);
            drawSurface(painter, rect(), 8, faded(argb(0x14000000), hover));
            if (showsFocus()) drawFocusRing(painter, rect(), 8);
            if (!icon.isEmpty()) return drawIcon(painter, rect().adjusted(6, 6, -6, -6), icon, color::secondary);
            drawLine(painter, *this, rect(), text(), type::label, color::seed);
        }
    };
    struct SnackAction {
        QString label;
        Action onClick;
        QString icon = {};
        using Widget = ActionWidget;
        void update(ActionWidget& w) const {
            w.setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
            w.setFocusPolicy(Qt::TabFocus);  // after a click the keys are still the page's
            w.icon = icon;
            w.setText(label);
            w.setAccessibleName(label);
            w.setAction(onClick);
        }
    };

private:
    FocusPlace m_before;
    bool m_isUsed = false;
};

QString plainText(const std::exception_ptr& error) {
    try {
        std::rethrow_exception(error);
    } catch (const std::exception& e) {
        return QString::fromUtf8(e.what());
    } catch (...) {
        return QStringLiteral("unknown error");
    }
}

ErrorText& friendlyText() {
    static ErrorText text = [](const std::exception_ptr& error) {
        qWarning("error: %s", qPrintable(plainText(error)));
        return ::tr("Something went wrong. Try again.");
    };
    return text;
}

}  // namespace

QWidget* Navigator::snack(const Message& message, const QWidget* from) {
    if (!message.isPublic && !mayOpen(from)) return nullptr;
    closeSnack();
    if (message.text.isEmpty()) return nullptr;
    m_snack = new SnackBar(m_window, message);
    const QWidget* page = around<Layer>(from);
    m_offeredOn = message.actionLabel.isEmpty() || from == m_window ? nullptr : page ? page : m_window;
    // What can be pressed belongs to what is open now; a mere text is seen on whatever opens next.
    const bool canBePressed = message.stays || !message.actionLabel.isEmpty();
    m_belowSnack = canBePressed ? m_layers.size() : std::numeric_limits<size_t>::max();
    placeSnack();
    m_snack->show();
    m_snack->raise();
    QAccessibleEvent told(m_snack, QAccessible::Alert);
    QAccessible::updateAccessibility(&told);
    if (!message.stays) QTimer::singleShot(message.seconds * 1000, m_snack, &QWidget::close);
    return m_snack;
}

void setFriendlyError(ErrorText text) { friendlyText() = std::move(text); }

void reportError(const QPointer<QWidget>& from, const std::exception_ptr& error) {
    const QString text = friendlyText()(error);
    snack(from ? from.data() : QApplication::activeWindow(), text);
}

}  // namespace ui
