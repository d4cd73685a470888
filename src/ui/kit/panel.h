#pragma once
#include "ui/kit/buttons.h"
#include "ui/kit/text.h"

/// The building blocks of a page.
namespace ui {

class PanelWidget : public Control {
public:
    StackLayout box{this};
    /// A panel inside another one is flatter, and has no shadow.
    bool isOutermost() const;
    int radius() const;

protected:
    bool isRow() const override { return true; }
    void paintEvent(QPaintEvent*) override;
};

/// The glass card that holds a block of a page.
struct Panel {
    View child;
    QMargins padding{18, 18, 18, 18};
    Action onTap = {};
    QString label = {};  // the accessible name of a clickable panel
    UI_ELEMENT(PanelWidget)
};

/// A section's heading with something at its right end.
struct SectionTitle {
    QString title;
    View trailing = {};
    UI_ELEMENT(WrapWidget)
};

struct FoldWidget : ColumnWidget {
    std::optional<bool> open;  // none: not shown yet
};
/// A part of a page that is folded away until it is wanted; it stays as the user left it.
/// The content is built only while it can be seen.
struct Fold {
    QString title;
    std::function<View()> content;
    QString subtitle = {};  // what it holds, for those who leave it closed
    bool open = false;      // at first
    UI_ELEMENT(FoldWidget)
};

struct PillWidget : QWidget {
    QString text;
    QColor color, textColor;
    PillWidget() { setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed); }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    void paintEvent(QPaintEvent*) override;
};
/// A small rounded label tinted with a colour.
struct Pill {
    QString text;
    QColor color;
    QColor textColor = {};  // none: the tint itself
    UI_ELEMENT(PillWidget)
    bool operator==(const Pill&) const = default;
};

struct IconBadgeWidget : QWidget {
    QString icon;
    QColor color;
    int size = 40;
    IconBadgeWidget() { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }
    QSize sizeHint() const override { return {size, size}; }
    void paintEvent(QPaintEvent*) override;
};
/// An icon on a tinted square.
struct IconBadge {
    QString icon;
    QColor color;
    int size = 40;
    UI_ELEMENT(IconBadgeWidget)
    bool operator==(const IconBadge&) const = default;
};

/// What a list shows while it has nothing to show.
struct EmptyState {
    QString icon;
    QString title;
    QString message;
    View action = {};
    UI_ELEMENT(ColumnWidget)
};

constexpr int infoGap = 12;
int infoLabelWidth();  ///< of all labels, so that the values stand in line
/// A label and its value; nothing at all when the value is blank.
struct InfoRow {
    QString label;
    QString value;
    UI_ELEMENT(RowWidget)
};

}  // namespace ui
