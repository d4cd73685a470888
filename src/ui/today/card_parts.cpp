#include <QUrl>

#include "models/phone_number.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/links.h"
#include "ui/today/cards.h"

namespace ui {
namespace {
constexpr int rowSide = 8;     // a row's highlight reaches out beyond its texts
constexpr int buttonSide = 6;  // and the space within a text button farther still
}  // namespace

View card(Heading heading, Views content) {
    View title = Text{heading.title, type::section};
    if (heading.info) title = Wrap{{title, heading.info}, 8, 0, Spread::Between}.pad(0, 0, rowSide, 0);
    const View head = Row{{std::move(title).expand(), heading.button}, 4}
                          .minHeight(44)           // as high as a button, so that headings side by side are on one line
                          .pad(rowSide, 0, 0, 0);  // a button's own space ends the row
    return Panel{Column{{head, Column{std::move(content), 2}}, 0}, {cardSide - rowSide, 8, cardSide - rowSide, 14}};
}

View cardRow(View content, Action onTap, const QString& label) {
    View padded = std::move(content).pad(rowSide, 8, rowSide, 8);
    return onTap ? Clickable{std::move(padded), std::move(onTap), label, 10} : padded;
}

View cardButton(const QString& label, Action onClick, const QString& icon) {
    return TextButton{label, std::move(onClick), icon}.pad(-buttonSide, 0, -buttonSide, 0);
}

View callButton(QWidget* page, const QString& customerId, bool isNarrow) {
    const Customer* customer = store().customer(customerId);
    const QString number = customer ? smsNumber(customer->phone, store().settings().countryCode) : QString();
    const Action call = number.isEmpty() ? Action() : Action([page, number] { openLink(page, QUrl("tel:" + number)); });
    const View button = isNarrow ? View(IconButton{"call", ::tr("Call"), call}) : View(OutlinedButton{::tr("Call"), call});
    return call ? button : View(button).tooltip(::tr("This customer has no phone number."));
}

View avatar(const QString& person) {
    const QString initials = initialsOf(person);
    return Canvas{.size = {30, 30},
                  .paint =
                      [initials](QPainter& painter, QSizeF size) {
                          drawSurface(painter, {{}, size}, size.width() / 2, argb(0x26C9CBFF));
                          QFont face = fontOf(type::tiny.sized(11).bold());
                          face.setPixelSize(qMin(face.pixelSize(), 13));  // the disc doesn't grow with large text
                          painter.setFont(face);
                          painter.setPen(argb(0xFFC9CBFF));
                          painter.drawText(QRectF({}, size), Qt::AlignCenter, initials);
                      },
                  .state = initials}
        .width(30)
        .height(30);
}

void showJobs(const QString& filter) {
    jobFilterRequest().set(filter);
    shellGoTo().set(Destination::jobs);
}

View moreInJobs(qsizetype count, const QString& filter) {
    if (count <= 0) return {};
    return cardButton(::trn(double(count), "1 more in Jobs", "{n} more in Jobs"), [filter] { showJobs(filter); });
}

}  // namespace ui
