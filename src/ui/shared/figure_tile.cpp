#include "ui/shared/figure_tile.h"

#include "ui/shared/fitted_text.h"

namespace ui {

View figureTile(const QString& icon, const QString& label, const QString& value, QColor ink) {
    const View texts =
        Column{{Text{label, type::small.sized(12), color::dim, 3}, FittedText{value, type::section.sized(18).bold()}}, 2}
            .expand();
    return Panel{Row{{IconBadge{icon, ink, 36}, texts}, 12}, {14, 14, 14, 14}};
}

View figureTiles(const QWidget* page, Views tiles) { return ResponsiveGrid{std::move(tiles), isWide(page) ? 190 : 150}; }

}  // namespace ui
