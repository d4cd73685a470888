#pragma once
#include "boardview/board_lens.h"
#include "ui/kit/kit.h"
#include "util/change_notifier.h"

namespace ui {

/// From where the user looks at something large: a board or a drawing. It is a member of the screen, so that it
/// outlives rebuilds.
class Look {
public:
    const BoardLens& lens() const { return m_lens; }
    QSizeF view() const { return m_view; }
    void setLens(const BoardLens& lens);
    /// The size of the widget that shows it. What was all in sight stays so, and so does the place that matters.
    void setView(QSizeF view);
    void fit();  ///< all of it
    void zoom(double factor);
    void turnOver();  ///< to the other side; what is in the middle stays there
    void turn();      ///< by a quarter
    void mirror();
    /// Plus, minus and the arrows; false: the key means nothing here.
    bool take(const QKeyEvent& key);
    /// Brings this place into sight, and near enough to see it.
    void goTo(const QRectF& area);
    /// The place that matters now; it lies in sight already.
    void keep(QPointF place) { m_place = place; }

    QRectF bounds;  ///< of what is looked at

    template <class Listener>
    void onChange(const QObject* owner, Listener listener) {
        QObject::connect(&m_notifier, &ChangeNotifier::changed, owner, std::move(listener));
    }

private:
    BoardLens fitted() const;
    bool sees(QPointF place) const { return QRectF(QPointF(), m_view).contains(m_lens.toView(m_view).map(place)); }

    BoardLens m_lens;
    QSizeF m_view;
    std::optional<QPointF> m_place;
    ChangeNotifier m_notifier;
};

/// Paints what the lens shows in an image of this size. Called on a worker.
using LensPainter = std::function<QImage(const BoardLens& lens, QSize size, double pixelRatio)>;

/// Something large to look at: dragged, zoomed at the pointer, and clicked. A worker paints it, so that millions of pins
/// never hold up the hand; until it is done, the last picture follows the pointer.
class LensCanvasWidget : public QWidget, public FollowsFingers {
public:
    LensCanvasWidget();
    void show(const struct LensCanvas& canvas);
    void spread(double factor, QPointF at, QPointF way) override;
    QSize sizeHint() const override { return {600, 400}; }

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    Flow draw();

    Look* m_look = nullptr;
    std::shared_ptr<const LensPainter> m_painter;
    Handler<QPointF> m_onPick;
    Handler<QRectF> m_onMark;
    QImage m_image;  // somewhat larger than the widget, so that a drag shows no gap
    BoardLens m_imageLens;
    double m_pixelRatio = 0;  // for which it was painted last
    bool m_drawing = false, m_stale = false, m_dragged = false;
    QPointF m_grip, m_start;
};

struct LensCanvas {
    Look* look;
    std::shared_ptr<const LensPainter> painter;  // another one: what it shows has changed
    Handler<QPointF> onPick = {};                // a click, on this point
    Handler<QRectF> onMark = {};  // with it a drag marks, from its top left corner to the other one, and moves nothing
    UI_ELEMENT(LensCanvasWidget)
};

}  // namespace ui
