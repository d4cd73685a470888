#include <QApplication>
#include <QHelpEvent>

#include "ui/kit/boxes.h"
#include "ui/kit/paint.h"
#include "ui/kit/text.h"
#include "ui/kit/theme.h"

// Tooltips are drawn inside the window, with the program's own look and text size.
namespace ui {
namespace {

class Tip : public QWidget {
public:
    Tip(QWidget& owner, const QString& text) : QWidget(owner.window()) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        m_box.setContentsMargins(12, 7, 12, 7);
        m_box.show(Text{text, type::small});
        constexpr int edge = 8, most = 340;
        const QSize room = parentWidget()->size();
        const int width = qMin(m_box.totalSizeHint().width(), qMin(most, room.width() - 2 * edge));
        const int height = m_box.totalHeightForWidth(width);
        const QRect at(owner.mapTo(parentWidget(), QPoint()), owner.size());
        const int x = qBound(edge, at.center().x() - width / 2, qMax(edge, room.width() - width - edge));
        const bool below = at.bottom() + edge + height <= room.height() - edge;
        setGeometry(x, below ? at.bottom() + edge : qMax(edge, at.top() - edge - height), width, height);
        show();
        raise();
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawSurface(painter, rect(), 10, color::raised, color::line);
    }

private:
    StackLayout m_box{this};
};

class Tooltips : public QObject {
public:
    Tooltips() : QObject(qApp) { qApp->installEventFilter(this); }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        switch (event->type()) {
            case QEvent::ToolTip:
                return offer(qobject_cast<QWidget*>(watched));
            case QEvent::Leave:
            case QEvent::Hide:
                if (watched == m_owner) close();
                break;
            case QEvent::MouseButtonPress:
            case QEvent::KeyPress:
            case QEvent::Wheel:
            case QEvent::WindowDeactivate:
                close();
                break;
            default:
                break;
        }
        return false;
    }

private:
    /// False when the widget has none; those around it are asked then.
    bool offer(QWidget* widget) {
        if (!widget || widget->toolTip().isEmpty()) return false;
        if (m_tip && m_owner == widget) return true;
        close();
        m_owner = widget;
        m_tip = new Tip(*widget, widget->toolTip());
        return true;
    }
    void close() {
        if (m_tip) m_tip->hide(), m_tip->deleteLater();
        m_tip = nullptr;
        m_owner = nullptr;
    }

    QPointer<QWidget> m_owner, m_tip;
};

}  // namespace

void installTooltips() {
    static QPointer<Tooltips> tooltips;
    if (!tooltips) tooltips = new Tooltips;
}

}  // namespace ui
