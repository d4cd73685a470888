#include "insights/today_prefs.h"
#include "models/format.h"
#include "ui/shared/destinations.h"
#include "ui/shared/fitted_text.h"
#include "ui/shared/shortcuts.h"
#include "ui/shared/ui_prefs.h"
#include "ui/today/cards.h"

namespace ui {

View searchBar(QWidget* page) {
    const auto keys = [] {
        const View text = oneLine(keyText(searchKeys[0]).replace('+', ' '), type::small.sized(11.5), color::dim).pad(8, 3, 8, 3);
        const auto frame = [](QPainter& painter, QSizeF size) {
            drawSurface(painter, {{}, size}, 6, color::none, argb(0x29FFFFFF));
        };
        return Stack{{Canvas{{}, frame}, text}};
    };
    const View line =
        Row{{
                Icon{"search", 20, color::dim},
                oneLine(::tr("Find a customer, phone number, job no. or IMEI"), type::body.sized(14.5), color::dim).expand(),
                when(isWide(page), keys),
            },
            12}
            .pad(18, 0, 14, 0);
    return Glass{Clickable{line, [page] { return showGlobalSearch(page); }, ::tr("Search"), 26}}.height(52);
}

View mainActions(QWidget* page, Action collect) {
    const bool compact = !isWide(page);
    const auto tall = [](auto button) { return std::move(button).fill().minHeight(52); };
    const View collects = tall(OutlinedButton{::tr("Collect"), std::move(collect), "handshake"}).expand(compact);
    const View sells = when(destinationVisible(Destination::counter), [&] {
        return tall(OutlinedButton{compact ? ::tr("Sell") : ::tr("Sell at the counter{#button}"),
                                   [] { shellGoTo().set(Destination::counter); }, "point_of_sale"})
            .expand(compact);
    });
    const auto checksIn = [&] { return tall(Button{::tr("Check in a device"), [page] { return startNewJob(page); }, "add"}); };
    if (!compact) return Row{{sells, collects, when(!hasSidebar(page), checksIn)}};
    return Column{{checksIn(), Row{{collects, sells}}}};
}

View greeting(DateTime now) {
    const int hour = now.hour();
    QString words = hour < 5    ? ::tr("Working late")
                    : hour < 12 ? ::tr("Good morning")
                    : hour < 18 ? ::tr("Good afternoon")
                                : ::tr("Good evening");
    if (store().lockEnabled() && !store().signedIn().isEmpty()) words += ", " + store().signedIn();
    return Column{{Text{words, type::headline.sized(26)}, oneLine(fmtDate(now), type::body, color::dim).key("today-date")}, 4};
}

View viewSwitch(TodayView view) {
    Options<TodayView> options;
    if (store().can(Permission::reports)) options.emplace_back(TodayView::owner, ::tr("Owner"));
    options.emplace_back(TodayView::bench, ::tr("Bench"));
    options.emplace_back(TodayView::counter, ::tr("Counter"));
    const bool offered = std::ranges::any_of(options, [&](const auto& option) { return option.first == view; });
    return Segmented<TodayView>{offered ? view : options.front().first, options,
                                [](TodayView chosen) { setTodayView(store(), chosen); }};
}

// ---- headlines ---------------------------------------------------------------------------------

namespace {

QColor inkOf(DeltaTone tone) {
    switch (tone) {
        case DeltaTone::bad:
            return color::errorSoft;
        case DeltaTone::warn:
            return color::text;
        case DeltaTone::neutral:
            break;
    }
    return color::dim;
}

View headlineChip(const Headline& headline, bool stacked) {
    const bool alarms = headline.tone == DeltaTone::bad && headline.value != "0";
    const View value = FittedText{headline.value, Type{20, QFont::DemiBold, -0.3}, alarms ? color::errorSoft : color::text};
    const View label = Text{headline.label, type::small.sized(13.5), color::dim, stacked ? 4 : 2};
    const Type face = type::small.sized(12.5);
    const View delta = when(!headline.delta.isEmpty(), [&] {
        return FittedText{headline.delta, headline.tone == DeltaTone::warn ? face.semibold() : face, inkOf(headline.tone)};
    });
    const View top = stacked ? View(Column{{value, label}, 0}) : Row{{value, View(label).expand()}, 12};
    const auto showMore = [jobs = headline.jobs] { jobs.isEmpty() ? shellGoTo().set(Destination::reports) : showJobs(jobs); };
    return Panel{.child = Column{{top, delta}, 2, Cross::Fill, stacked ? Spread::Start : Spread::Center},
                 .padding = {16, 10, 16, 10},
                 .onTap = showMore,
                 .label = headline.label}
        .key(headline.label);
}

}  // namespace

View headlineRow(const QList<Headline>& headlines, int width) {
    constexpr int gap = 10;
    const qsizetype count = headlines.size();
    const bool single = width >= 720;
    const bool stacked = !single || (width - (count - 1) * gap) / double(count) < 280 * textScale();
    const qsizetype perLine = single ? count : 2;
    Views lines;
    for (qsizetype first = 0; first < count; first += perLine)
        lines.push_back(Row{each(headlines.mid(first, perLine),
                                 [&](const Headline& headline) { return headlineChip(headline, stacked).expand(); }),
                            gap, Cross::Fill});
    return Column{std::move(lines), gap};
}

}  // namespace ui
