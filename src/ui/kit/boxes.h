#pragma once
#include "ui/kit/theme.h"
#include "ui/kit/view.h"

/// Elements that put views beside, below or upon each other.
namespace ui {

/// Where the views stand when their container has space left over.
enum class Spread { Start, Center, End, Between };
/// How they stand across the container's direction.
enum class Cross { Start, Center, End, Fill };

class BoxLayout final : public ViewLayout {
public:
    BoxLayout(QWidget* parent, Qt::Orientation direction) : ViewLayout(parent), m_direction(direction) {}
    void setSpread(Spread spread, Cross cross);
    void setDirection(Qt::Orientation direction);

protected:
    QSize natural() const override;
    QSize least() const override;
    int heightFor(int width) const override;
    void arrange(const QRect& area) const override;

private:
    int solid() const;  // how many views take a place
    int gaps() const;
    std::vector<int> widthsWithin(int width) const;
    std::vector<int> heightsWithin(int width, int height) const;
    QSize sum(QSize (Slot::*measure)() const) const;
    /// How the views of a row stand in line: the middle from the top, and the height that it takes.
    std::pair<int, int> lineOf(const std::vector<int>& widths) const;

    Qt::Orientation m_direction;
    Spread m_spread = Spread::Start;
    Cross m_cross = Cross::Fill;
};

/// Fills lines from left to right and goes on below.
class WrapLayout final : public ViewLayout {
public:
    using ViewLayout::ViewLayout;
    void setSpread(Spread spread);
    void setLineGap(int px);

protected:
    QSize natural() const override;
    int heightFor(int width) const override { return flow(QRect(0, 0, width, 0), false); }
    void arrange(const QRect& area) const override { flow(area, true); }

private:
    int flow(const QRect& area, bool move) const;
    Spread m_spread = Spread::Start;
    int m_lineGap = 8;
};

/// Views upon each other, the last one on top.
class StackLayout final : public ViewLayout {
public:
    using ViewLayout::ViewLayout;

protected:
    QSize natural() const override;
    int heightFor(int width) const override;
    void arrange(const QRect& area) const override;
};

/// As many equal columns as fit.
class GridLayout final : public ViewLayout {
public:
    using ViewLayout::ViewLayout;
    void setColumns(int tileWidth, std::function<int(int width)> columns);

protected:
    QSize natural() const override;
    int heightFor(int width) const override { return flow(QRect(0, 0, width, 0), false); }
    void arrange(const QRect& area) const override { flow(area, true); }

private:
    int flow(const QRect& area, bool move) const;
    int columnsWithin(int width) const;
    int share(size_t index) const;
    int m_tileWidth = 200;
    std::function<int(int)> m_columns;
};

struct RowWidget : QWidget {
    BoxLayout box{this, Qt::Horizontal};
};
struct ColumnWidget : QWidget {
    BoxLayout box{this, Qt::Vertical};
};
struct WrapWidget : QWidget {
    WrapLayout box{this};
};
struct StackWidget : QWidget {
    StackLayout box{this};
};
struct GridWidget : QWidget {
    GridLayout box{this};
};

/// Beside each other. Without expand(), a view is as wide as its content and
/// gives way when space is short.
struct Row {
    Views children;
    int gap = 8;
    Cross cross = Cross::Center;
    Spread spread = Spread::Start;
    UI_ELEMENT(RowWidget)
};

/// Below each other, as wide as the column.
struct Column {
    Views children;
    int gap = 8;
    Cross cross = Cross::Fill;
    Spread spread = Spread::Start;
    UI_ELEMENT(ColumnWidget)
};

/// A row where there is room for it, else a column; its views live on when that changes.
struct RowOrColumn {
    bool isRow;
    Views children;
    int gap = 8;
    UI_ELEMENT(RowWidget)
};

/// Beside each other, going on below when the line is full.
struct Wrap {
    Views children;
    int gap = 8;
    int lineGap = 8;
    Spread spread = Spread::Start;
    UI_ELEMENT(WrapWidget)
};

/// Upon each other, the last on top; align() places one in a corner.
struct Stack {
    Views children;
    UI_ELEMENT(StackWidget)
};

/// Equal tiles in as many columns as the width allows; one with expand(2) is twice as wide.
/// Fields get fewer and wider ones before their labels are cut.
struct ResponsiveGrid {
    Views children;
    int minTileWidth = 220;
    int spacing = 12;
    std::function<int(int width)> columns = {};  // instead of the tile width
    UI_ELEMENT(GridWidget)
};

/// Takes the space that is left over in a row or column, or a fixed length.
struct Spacer {
    int length = 0;
    UI_ELEMENT(QWidget)
    bool operator==(const Spacer&) const = default;
};

struct DividerWidget : QWidget {
    DividerWidget() { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); }
    int space = 0;
    QSize sizeHint() const override { return {1, space * 2 + 1}; }
    void paintEvent(QPaintEvent*) override;
};
/// A hairline across a column with `space` above and below it.
struct Divider {
    int space = 12;
    UI_ELEMENT(DividerWidget)
    bool operator==(const Divider&) const = default;
};

}  // namespace ui
