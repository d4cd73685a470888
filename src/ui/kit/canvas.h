#pragma once
#include <QTimer>
#include <QVariant>

#include "ui/kit/boxes.h"
#include "ui/kit/control.h"
#include "ui/kit/fingers.h"

/// Own painting, and things that are dragged.
namespace ui {

class CanvasWidget : public QWidget, public FollowsFingers {
public:
    void show(const struct Canvas& canvas);
    /// A chart, which only tells what lies under the pointer, scrolls with its page.
    bool followsFingers() const override { return bool(m_onRelease); }
    QSize sizeHint() const override { return m_size; }

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent*) override { m_onLeave(this); }

private:
    QSize m_size;
    QVariant m_state;
    std::function<void(QPainter&, QSizeF)> m_paint;
    Handler<QPointF> m_onPress, m_onMove, m_onRelease;
    Action m_onLeave;
};

/// Paints for itself. It is painted anew when `state` differs, so that must
/// name whatever the picture depends on; without a state, at each rebuild.
struct Canvas {
    QSize size;
    std::function<void(QPainter&, QSizeF)> paint;
    QVariant state = {};
    Handler<QPointF> onPress = {};
    Handler<QPointF> onMove = {};  // also without a button held
    Handler<QPointF> onRelease = {};
    Action onLeave = {};  // the pointer left the picture
    UI_ELEMENT(CanvasWidget)
};

class DropWidget : public QWidget {
public:
    DropWidget() { setAcceptDrops(true); }
    /// Lit while something that fits is held over it.
    void light(bool on) { m_over.to(on); }

    StackLayout box{this};
    Handler<QStringList> onFiles;
    Handler<QString> onItem;
    std::function<bool(const QString&)> accepts;
    QColor tint;

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent*) override { light(false); }
    void dropEvent(QDropEvent* event) override;
    void paintEvent(QPaintEvent*) override;

private:
    Glide m_over{*this};
};

/// Takes files from the desktop, or the id that a Draggable carries.
struct DropArea {
    View child;
    Handler<QStringList> onFiles = {};  // their paths
    Handler<QString> onItem = {};
    std::function<bool(const QString& item)> accepts = {};  // none: every item
    QColor tint = color::focus;                             // while something that fits is held over it
    UI_ELEMENT(DropWidget)
};

class DragWidget : public QWidget {
public:
    DragWidget();
    ~DragWidget() override { drop(); }
    /// Whether it is dragged from here, a widget within it.
    bool isDraggedAt(const QWidget* pressed) const;

    StackLayout box{this};
    QString item, handle;

protected:
    void mousePressEvent(QMouseEvent*) override {}
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void watch(QObject* child);
    bool follow(QObject* pressed, QEvent* event);
    void lift(QObject* pressed);
    void carry(QPoint at);
    void hover(DropWidget* target);
    void drop();

    std::optional<QPoint> m_from;  // where the button went down
    QPoint m_grip;                 // and where on this widget
    QPoint m_pointer;              // where it is now; a finger moves no cursor
    QTimer m_scrolling;            // while the pointer is near an edge
    QPointer<QWidget> m_ghost;     // what the pointer carries
    QPointer<DropWidget> m_target;
};

/// Can be dragged onto a DropArea of the same window, which is handed the item's id.
struct Draggable {
    View child;
    QString item;
    QString handle = {};  // the name of the control by which alone it is dragged; none: anywhere
    UI_ELEMENT(DragWidget)
};

}  // namespace ui
