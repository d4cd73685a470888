#pragma once
#include "ui/kit/boxes.h"

/// How a page names itself, and the program's own mark.
namespace ui {

struct PageTitle {
    QString title;
    std::optional<QString> subtitle;
    bool operator==(const PageTitle&) const = default;
};

/// Lies over the content of a shell that shows the page's title in its own toolbar:
/// a member `ToolbarScope m_scope{this};` of the shell's screen.
class ToolbarScope : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
    /// The scope around a widget, or none.
    static ToolbarScope* maybeOf(const QWidget* widget);

    const std::optional<PageTitle>& title() const { return m_title; }
    void setTitle(const std::optional<PageTitle>& title);
    /// The narrow layout has no toolbar; pages then show their own heading.
    void setActive(bool active) { m_active = active; }

signals:
    void changed();

private:
    std::optional<PageTitle> m_title;
    bool m_active = true;
};

/// A page's heading with its controls. With `toolbar` it hands the title to the
/// shell's toolbar, if there is one, and shows only the controls. What the page begins with, such as
/// its search, stands in line with them.
struct PageHeader {
    QString title;
    std::optional<QString> subtitle = {};
    Views actions = {};
    bool toolbar = false;
    View lead = {};
    UI_ELEMENT(ColumnWidget)
};

struct GlassWidget : QWidget {
    StackLayout box{this};
    void paintEvent(QPaintEvent*) override;
};
/// A translucent pill behind a view.
struct Glass {
    View child;
    UI_ELEMENT(GlassWidget)
};

/// The mark and the two lines of the name.
struct BrandMark {
    bool compact = false;
    UI_ELEMENT(RowWidget)
    bool operator==(const BrandMark&) const = default;
};

}  // namespace ui
