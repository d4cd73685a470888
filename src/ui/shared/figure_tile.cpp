#include "ui/shared/figure_tile.h"

#include "ui/shared/fitted_text.h"

namespace ui {

View figureTile(const QString& icon, const QString& label, const QString& value, QColor ink) {
    const View texts =
        Column{{Text{label, type::small.sized(12), color::dim, 3}, FittedText{value, type::section.sized(18).bold()}}, 2}
            .expand();
    return Panel{Row{{IconBadge{icon, ink, 36}, texts}, 12}, {14, 14, 14, 14}};
}

View figureTiles(const QWidget* page, Views tiles) {
    return evenTiles(std::move(tiles), qRound((isWide(page) ? 190 : 150) * textScale()));
}

View evenTiles(Views tiles, int least) {
    const auto columns = [least, count = int(tiles.size())](int width) { return evenColumns(count, width / least); };
    return ResponsiveGrid{.children = std::move(tiles), .columns = columns};
}

int evenColumns(int tiles, int most) {
    most = std::clamp(most, 1, std::max(1, tiles));
    const int lines = (tiles + most - 1) / most;
    return lines ? (tiles + lines - 1) / lines : 1;
}

}  // namespace ui
