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
    Tip(const QWidget& owner, const QString& text) : QWidget(owner.window()) {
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
                return offer(qobject_cast<QWidget*>(watched), static_cast<QHelpEvent*>(event)->globalPos());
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
    /// False when the widget has none, and nothing in it is cut; those around it are asked then.
    bool offer(QWidget* widget, QPoint at) {
        if (!widget) return false;
        const QWidget* place = widget->toolTip().isEmpty() ? cutAt(*widget, at) : widget;
        if (!place) return false;
        if (m_tip && m_place == place) return true;
        close();
        m_owner = widget;
        m_place = place;
        m_tip = new Tip(*place, place == widget && !widget->toolTip().isEmpty() ? widget->toolTip() : cutText(*place));
        return true;
    }
    /// Texts let the pointer through to what they stand on.
    static const QWidget* cutAt(const QWidget& widget, QPoint at) {
        if (!cutText(widget).isEmpty()) return &widget;
        if (widget.window()->childAt(widget.window()->mapFromGlobal(at)) != &widget) return nullptr;
        for (const QWidget* part : widget.findChildren<QWidget*>())
            if (part->isVisible() && !cutText(*part).isEmpty() && part->rect().contains(part->mapFromGlobal(at))) return part;
        return nullptr;
    }
    void close() {
        if (m_tip) m_tip->hide(), m_tip->deleteLater();
        m_tip = nullptr;
        m_owner = nullptr;
        m_place = nullptr;
    }

    QPointer<QWidget> m_owner, m_tip;
    QPointer<const QWidget> m_place;
};

}  // namespace

void installTooltips() {
    static QPointer<Tooltips> tooltips;
    if (!tooltips) tooltips = new Tooltips;
}

}  // namespace ui
