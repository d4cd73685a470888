/*
 * Shows the devices that wait for their customers as coloured tiles in a grid of at most two rows,
 * with a last tile for the jobs promised today. readyCard derives the number of columns from the
 * width, and from that how many devices fit; those left over are only counted, with a way to the
 * list of jobs. A tile takes its colour from its tone, opens the job when tapped and offers one
 * button for the next step. Tile describes what is to be shown, and TileWidget is the lasting
 * widget that update fills with it.
 */
#include "insights/message_templates.h"
#include "models/format.h"
#include "models/money.h"
#include "ui/pages.h"
#include "ui/shared/tinted.h"
#include "ui/today/cards.h"

namespace ui {
namespace {

constexpr int gap = 12;
constexpr int tileRadius = 20;

// ---- a device that waits for its customer -------------------------------------------------------

struct TileWidget : Control {
    StackLayout box{this};
    QColor tone;

protected:
    bool isRow() const override { return true; }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        // Mixes the tone into the surface, stronger at the top left than at the bottom right.
        // Hover lifts both ends alike: at 1 the parts are 0.48 and 0.18 instead of 0.42 and 0.12.
        const auto over = [&](double part) { return blend(color::surface, tone, part); };
        QLinearGradient tint(0, 0, width(), height());
        tint.setColorAt(0, over(0.42 + 0.06 * hover));
        tint.setColorAt(1, over(0.12 + 0.06 * hover));
        drawSurface(painter, rect(), tileRadius, tint, faded(tone, 0.35));
        if (showsFocus()) drawFocusRing(painter, rect(), tileRadius);
    }
};
struct Tile {
    View child;
    QColor tone;
    Action onTap;
    QString label;
    using Widget = TileWidget;
    void update(TileWidget& w) const {
        w.setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
        w.tone = tone;
        w.box.setContentsMargins(14, 10, 14, 14);
        w.box.show(child);
        w.setAccessibleName(label);
        w.setAction(onTap);
        // The tone is a plain field, and setting it paints nothing, so the repaint is asked for
        // here, after all values are in.
        w.QWidget::update();
    }
    UI_MODIFIERS
};

QColor colorOf(ReadyTone tone) {
    switch (tone) {
        case ReadyTone::long_:
            return color::warn;
        case ReadyTone::due:
            return color::seed;
        case ReadyTone::paid:
            return color::good;
    }
    return {};
}

/// The one thing that moves the job on.
View nextStep(const ReadyTile& tile, QWidget* page) {
    const QString id = tile.job->id;
    // The reminder takes the place of the usual button rather than joining it. A job that has
    // waited long but does not suit the message falls through to the choice below.
    if (tile.tone == ReadyTone::long_ && suits(MessageKind::collect, *tile.job, store()))
        return OutlinedButton{::tr("Remind"), [page, id] { return showMessageDialog(page, id, MessageKind::collect); }}.fill();
    return OutlinedButton{tile.job->byPost ? ::tr("Send back") : ::tr("Collect"),
                          [page, id] { return showCollectPage(page, id); }}
        .fill();
}

QString moneyOf(const ReadyTile& tile) {
    // The order matters: money to give back goes before money still due, and only when neither is
    // owed does it tell a paid job from one that cost nothing.
    const double back = store().owedBack(*tile.job);
    if (isOwed(back)) return ::tr("{amount} to give back", {{"amount", fmtMoney(back)}});
    if (isOwed(tile.due)) return fmtMoney(tile.due);
    return isOwed(tile.job->netPaid()) ? ::tr("Paid") : ::tr("Nothing to pay");
}

View tileOf(const ReadyTile& tile, QWidget* page) {
    const QString id = tile.job->id;
    const DateTime now = DateTime::now();
    // Without a moment of becoming ready, the last change to the job stands in for it.
    const bool isFresh = sameDay(tile.job->readyAt.value_or(tile.job->updatedAt), now);
    // At least 1: if the date has changed but tile.days is still 0, it says 1 day and not 0 days.
    const QString wait = isFresh ? ::tr("Ready today") : ::trn(qMax(1, tile.days), "1 day", "{n} days");
    const View chip = Tinted{oneLine(wait, type::tiny).pad(8, 4, 8, 4), argb(0x33000000), 10};
    // Changes only the icon, as a sign that the customer has a time today.
    const bool comesToday = tile.job->pickupAt && sameDay(*tile.job->pickupAt, now);
    const auto pickup = [&] {
        return IconButton{comesToday ? "event_available" : "schedule", ::tr("Customer comes at…"),
                          [page, id] { return pickPickupTime(page, id); }};
    };
    const auto refused = [] { return Text{::tr("Declined by the customer."), type::small.sized(12.5), color::text, 2}; };
    return Tile{Column{{
                           Row{{chip, Spacer{}.expand(), when(!tile.job->byPost, pickup)}},
                           oneLine(tile.device, type::label),
                           oneLine(tile.customer, type::small.sized(12.5), argb(0xCCFFFFFF)),
                           oneLine(tile.job->number, type::tiny, argb(0xCCFFFFFF)),
                           when(tile.job->isRefused(), refused),
                           oneLine(moneyOf(tile), type::section).pad(0, 4, 0, 8),
                           Spacer{}.expand(),
                           nextStep(tile, page),
                       },
                       2},
                colorOf(tile.tone), [page, id] { return openJob(page, id); }, tile.device + ", " + tile.customer}
        .key(id);
}

// ---- promises for today ---------------------------------------------------------------------------

void drawDashedFrame(QPainter& painter, QSizeF size) {
    painter.setRenderHint(QPainter::Antialiasing);
    QPen pen(argb(0x40FFFFFF), 1.2, Qt::CustomDashLine, Qt::FlatCap);
    // The pattern counts in pen widths, so 5 / 1.2 times the width of 1.2 gives dashes and gaps of
    // 5 each. Flat caps keep the dashes from growing into the gaps.
    pen.setDashPattern({5 / 1.2, 5 / 1.2});  // in widths of the line
    painter.setPen(pen);
    // Half of the line, 0.6, falls outside its path. Drawing it 1 further in keeps it from being
    // cut off at the edge.
    painter.drawRoundedRect(QRectF({}, size).adjusted(1, 1, -1, -1), tileRadius, tileRadius);
}

QList<CheckItem> promisesOf(const QList<CheckItem>& day) {
    QList<CheckItem> promises = day;
    promises.removeIf([](const CheckItem& item) {
        const auto* job = std::get_if<const Job*>(&item.source);
        // A job can be on the day's list for another reason than its promise; only an entry at the
        // promised time is kept. Notes go too.
        return !job || (*job)->promisedAt != item.at;
    });
    return promises;
}

View comingUp(QList<CheckItem> promises) {
    constexpr int shown = 4;
    while (promises.size() > shown) {  // what is still to come goes before what is done
        // Searched anew each round, as erase makes the old iterator invalid. Of 6 promises with 3
        // done, the first two done ones go and 4 are left. Of 7 with 1 done, one goes, the loop
        // ends at 6, and the first 4 are shown.
        const auto done = std::ranges::find_if(promises, &CheckItem::done);
        if (done == promises.end()) break;
        promises.erase(done);
    }
    const auto line = [](const CheckItem& item) {
        const Type face = type::small;
        return Text{fmtTime(item.at) + " · " + item.title, item.done ? face.struckOut() : face,
                    item.done ? color::dim : color::text, 2};
    };
    const View list = Column{{Text{::tr("Coming up today"), type::label}, each(promises.mid(0, shown), line)}, 6};
    // The frame comes first in the stack, with the list over it and 14 in from its edge.
    return Stack{{Canvas{{}, drawDashedFrame, true}, View(list).pad(14)}};
}

}  // namespace

View readyCard(const Today& today, int width) {
    const QList<ReadyTile>& tiles = today.model.readyTiles;
    const QList<CheckItem> promises = promisesOf(today.model.dayList);
    // Columns need one gap fewer than their number, so one gap is added before dividing by 222,
    // which is 210 for a tile and 12 for the gap. With 900 inside the card, 912 / 222 gives 4
    // columns. The result stays between 2 and 6.
    const int columns = qBound(2, (width - 2 * cardSide + gap) / 222, 6);
    // The promises take one place: 4 columns give 8 tiles, or 7 beside them.
    const int places = 2 * columns - (promises.isEmpty() ? 0 : 1);  // two rows
    const qsizetype shown = qMin<qsizetype>(tiles.size(), places);

    Views views = each(tiles.mid(0, shown), [&](const ReadyTile& tile) { return tileOf(tile, today.page); });
    if (!promises.isEmpty()) views.push_back(comingUp(promises).key("coming-up"));
    if (views.empty()) return card({::tr("Ready to collect")}, {cardRow(dimText(::tr("Nothing waiting to be collected.")))});
    while (int(views.size()) < columns) views.push_back(Spacer{});  // a few tiles are no wider than many

    const qsizetype more = tiles.size() - shown;
    // The number stands in the title only if every tile is shown; otherwise moreInJobs gets the
    // rest, such as 3 for 10 tiles in 7 places.
    const View count = when(more == 0 && shown > 0, [&] { return Pill{QString::number(shown), color::goodSoft}; });
    // Ignores the width it is handed and keeps to the columns that the number of tiles was worked
    // out from, or the grid could get more than two rows.
    const View grid = ResponsiveGrid{.children = std::move(views), .spacing = gap, .columns = [columns](int) { return columns; }};
    return card({::tr("Ready to collect"), count, moreInJobs(more, "ready")}, {View(grid).pad(8, 4, 8, 4)});
}

}  // namespace ui
