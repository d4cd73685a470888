#include "models/format.h"
#include "ui/shared/common.h"
#include "ui/shared/tinted.h"
#include "ui/today/cards.h"

namespace ui {
namespace {

constexpr int barWidth = 72, dotSize = 8, countWidth = 26, rowGap = 10;

/// Whether bars leave room for the longest word of the labels in a card of this width.
bool hasRoomForBars(const QList<Stage>& stages, int width) {
    const QFontMetricsF metrics(fontOf(type::body));
    double widest = 0;
    for (const Stage& stage : stages)
        for (const QString& word : stage.label.split(' ')) widest = std::max(widest, metrics.horizontalAdvance(word));
    constexpr int others = 2 * cardSide + dotSize + countWidth + 3 * rowGap;
    return widest + barWidth + others <= width;
}

View stageRow(const Stage& stage, int largest, bool hasBar) {
    const bool none = stage.count == 0;
    const QColor ink = stageColor(stage.status);
    const QString filter = QStringLiteral("stage:") + nameOf(stage.status);
    const int filled = none ? 0 : qMax(4, barWidth * stage.count / largest);
    const auto drawn = [&] {
        return Row{{when(!none, [&] { return Tinted{Spacer{}, ink, 3}.width(filled).height(6); })}}.width(barWidth);
    };
    const View row = Row{{
                             Tinted{Spacer{}, none ? color::faint : ink, 4}.width(dotSize).height(dotSize),
                             Text{stage.label, type::body, none ? color::dim : color::text, 2}.expand(),
                             when(hasBar, drawn),
                             Text{QString::number(stage.count), none ? type::body : type::label, none ? color::dim : color::text,
                                  1, Qt::AlignRight}
                                 .minWidth(countWidth),
                         },
                         rowGap};
    return cardRow(
               row, [filter] { showJobs(filter); }, stage.label)
        .key(filter);
}

View figure(const QString& value, const QString& label, QColor ink = color::text) {
    return Column{{oneLine(value, type::title, ink), Text{label, type::small.sized(12.5), color::dim}}, 2};
}

QString daysText(std::optional<double> days) {
    if (!days) return QStringLiteral("–");
    return ::tr("{n} days", {{"n", fmtNumber(*days, *days < 10 ? 1 : 0)}});
}

}  // namespace

View stagesCard(const Today& today, int width) {
    const TodayModel& model = today.model;
    int total = 0, largest = 0;
    for (const Stage& stage : model.stages) {
        total += stage.count;
        largest = qMax(largest, stage.count);
    }
    const View figures = Row{{figure(daysText(model.daysToReady), ::tr("Check-in to ready, this month")).expand(),
                              figure(QString::number(model.lateThisMonth), ::tr("Late repairs this month"),
                                     model.lateThisMonth > 0 ? color::errorSoft : color::text)
                                  .expand()},
                             12,
                             Cross::Start};
    const bool bars = hasRoomForBars(model.stages, width);
    return card({::tr("Jobs by stage"), dimText(::tr("{n} in the shop", {{"n", total}}))},
                {each(model.stages, [&](const Stage& stage) { return stageRow(stage, largest, bars); }),
                 Divider{8}.pad(8, 0, 8, 0), cardRow(figures)});
}

}  // namespace ui
