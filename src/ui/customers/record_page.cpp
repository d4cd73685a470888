#include "ui/customers/record_page.h"

namespace ui {
namespace {
constexpr int gap = 16;
constexpr int floatingRoom = 96;  // below the last row, so that the button never covers it
}  // namespace

View recordPage(QWidget* page, RecordPage content) {
    const int space = pagePadding(page).left();
    const auto columns = [&]() -> View {
        if (!isWide(page)) return Column{{View(content.left), View(content.right)}, gap};
        return Row{{Column{content.left, gap}.expand(4), Column{content.right, gap}.expand(6)}, gap, Cross::Start};
    };
    const auto checkIn = [&] {
        return View(Button{::tr("Check in a device"), content.onCheckIn, "add"})
            .pad(space)
            .align(Qt::AlignRight | Qt::AlignBottom);
    };
    const auto edit = [&] { return IconButton{"edit", ::tr("Edit"), content.onEdit}; };
    return Column{{PageBar{.title = content.title,
                           .actions = {when(bool(content.onEdit), edit),
                                       IconButton{"delete", ::tr("Delete"), content.onDelete}}},
                   Stack{{Scroll{.child = columns().pad(space, space, space, floatingRoom), .covered = floatingRoom - 24},
                          when(bool(content.onCheckIn), checkIn)}}
                       .expand()},
                  0};
}

View deletedRecordPage(const QString& text) {
    return Column{{PageBar{}, Text{.text = text, .textAlign = Qt::AlignHCenter}.pad(24)}, 0};
}

}  // namespace ui
