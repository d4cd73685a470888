#include "ui/pages.h"

namespace ui {
namespace {

/// The window covers the whole screen for as long as this lives.
class WholeScreen {
public:
    explicit WholeScreen(QWidget* from) : m_window(from->window()), m_before(m_window->windowState()) {
        m_window->setWindowState(m_before | Qt::WindowFullScreen);
    }
    ~WholeScreen() {
        if (m_window) m_window->setWindowState(m_before);
    }

private:
    const QPointer<QWidget> m_window;
    const Qt::WindowStates m_before;
};

// ---- touch -------------------------------------------------------------------------------------

constexpr int gridColumns = 8, mostRows = 40;

/// Zones of the screen, which are touched one by one.
class GridWidget : public QWidget, public FollowsFingers {
public:
    int rows() const { return m_rows; }

    const QSet<int>* touched = nullptr;
    std::function<void(int rows)> onRows;
    std::function<void(int zone)> onTouch;

protected:
    void resizeEvent(QResizeEvent*) override {
        m_rows = std::clamp(width() ? height() * gridColumns / width() : 1, 1, mostRows);
        onRows(m_rows);
    }
    void mousePressEvent(QMouseEvent* event) override { touch(event->position()); }
    void mouseMoveEvent(QMouseEvent* event) override { touch(event->position()); }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        const double wide = double(width()) / gridColumns, high = double(height()) / m_rows;
        for (int zone = 0; zone < m_rows * gridColumns; ++zone)
            painter.fillRect(QRectF(zone % gridColumns * wide, zone / gridColumns * high, wide, high).adjusted(1, 1, -1, -1),
                             touched->contains(zone) ? color::good : color::surface);
    }

private:
    void touch(QPointF at) {
        if (!QRectF(rect()).contains(at) || at.x() >= width() || at.y() >= height()) return;
        onTouch(int(at.y() * m_rows / height()) * gridColumns + int(at.x() * gridColumns / width()));
    }
    int m_rows = 1;
};

struct Grid {
    const QSet<int>* touched;
    std::function<void(int)> onRows, onTouch;
    using Widget = GridWidget;
    void update(GridWidget& w) const {
        w.touched = touched;
        w.onRows = onRows;
        w.onTouch = onTouch;
        w.QWidget::update();
    }
    UI_MODIFIERS
};

class TouchTest : public ScreenWith<bool> {
protected:
    View build() override {
        const auto setRows = [this](int rows) {
            m_zones = rows * gridColumns;
            m_touched.removeIf([this](int zone) { return zone >= m_zones; });
            rebuild();
        };
        const auto touch = [this](int zone) {
            m_touched.insert(zone);
            rebuild();
            if (m_touched.size() == m_zones) finish(true);
        };
        return PageFrame{.title = tr("Touch test  {done}/{total}", {{"done", m_touched.size()}, {"total", m_zones}}),
                         .body = Grid{&m_touched, setRows, touch}.name(tr("Touch test")),
                         .actions = {TextButton{tr("Mark failed"), [this] { finish(false); }}},
                         .picture = true};
    }

private:
    QSet<int> m_touched;
    int m_zones = gridColumns;
};

// ---- colours -----------------------------------------------------------------------------------

struct TestColor {
    const char* name;
    QColor color;
};
constexpr TestColor testColors[] = {{TL_TEXT("White"), argb(0xFFFFFFFF)}, {TL_TEXT("Black"), argb(0xFF000000)},
                                    {TL_TEXT("Red"), argb(0xFFFF0000)},   {TL_TEXT("Green"), argb(0xFF00FF00)},
                                    {TL_TEXT("Blue"), argb(0xFF0000FF)},  {TL_TEXT("Grey"), argb(0xFF808080)}};

class ColorTest : public Screen {
public:
    ColorTest() {
        for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return, Qt::Key_Right}) shortcut(key, [this] { next(); });
    }

protected:
    View build() override {
        const TestColor& shown = testColors[m_index];
        const QString caption = QString("%1  ·  %2/%3  ·  %4")
                                    .arg(tr(shown.name))
                                    .arg(m_index + 1)
                                    .arg(std::size(testColors))
                                    .arg(tr("tap for next"));
        const auto paint = [shown, caption](QPainter& painter, QSizeF size) {
            // At 125 % a screen may end within a point. A row that is mixed with what lies below looks like a fault of it.
            painter.fillRect(QRectF({}, size + QSizeF(1, 1)), shown.color);
            const bool isLight = shown.color == QColor(Qt::white) || shown.color == QColor(Qt::green);
            painter.setPen(isLight ? argb(0x8A000000) : argb(0x8AFFFFFF));
            painter.setFont(fontOf(type::small.sized(12)));
            painter.drawText(QRectF(0, 0, size.width(), size.height() - 28), Qt::AlignHCenter | Qt::AlignBottom, caption);
        };
        return Canvas{.size = {}, .paint = paint, .state = m_index, .onPress = [this](QPointF) { next(); }}.name(caption);
    }

private:
    void next() {
        if (m_index + 1 == int(std::size(testColors))) return close();
        ++m_index;
        rebuild();
    }
    int m_index = 0;
};

}  // namespace

Task<std::optional<bool>> showTouchTest(Caller from) {
    const WholeScreen whole(from);
    co_return co_await pushPage<TouchTest>(from);
}

Task<> showColorTest(Caller from) {
    const WholeScreen whole(from);
    co_await pushPage<ColorTest>(from);
}

}  // namespace ui
