#include "ui/today/today_page.h"

#include <QResizeEvent>
#include <QUrl>

#include "insights/today_prefs.h"
#include "messaging/updates.h"
#include "models/format.h"
#include "ui/kit/into.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/documents_to_send.h"
#include "ui/shared/item_search.h"
#include "ui/shared/links.h"
#include "ui/shared/network_news.h"
#include "ui/shared/sample_data.h"

namespace ui {
namespace {

constexpr int gap = 16;
const QString readyKey = QStringLiteral("ready");

// ---- one-line notices ------------------------------------------------------------------------

struct Notice {
    QString key, icon;
    QColor accent;
    QString text;
    View button = {};
    Action onTap = {};
};

View noticeLine(Notice notice, int width) {
    const View text = Row{{Icon{notice.icon, 20, notice.accent}, Text{notice.text, type::small.sized(13.5)}.expand(),
                           when(bool(notice.onTap),
                                [] {
                                    return Icon{"chevron_right", 20, color::dim};
                                })},
                          12};
    const bool beside = width >= 520;
    const View line = !notice.button ? View(text).minHeight(24)
                      : beside       ? View(Row{{View(text).expand(), notice.button}})
                                     : View(Column{{text, View(notice.button).align(Qt::AlignRight)}});
    return Panel{line, {18, 10, 18, 10}, std::move(notice.onTap), notice.text}.key(notice.key);
}

Notice sampleNotice(QWidget* page) {
    return {"samples", "science", color::gold,
            ::tr("You are looking at sample data. Remove it when you are ready to start."),
            OutlinedButton{::tr("Remove sample data"), [page] { return removeSamples(page); }}};
}

/// It goes by the last backup of any kind: most shops are backed up every night without anybody's doing.
Notice backupNotice(QWidget* page) {
    const auto backUp = [&] { return OutlinedButton{::tr("Back up now"), [page] { return backupNow(page); }}; };
    const std::optional<DateTime> last = store().lastAnyBackupAt();
    return {"backup", "backup", color::warn,
            last                   ? ::tr("Last backup {date}. Make one at least once a week.", {{"date", fmtDate(*last)}})
            : store().memberClient() ? ::tr("Not backed up yet")  // the main computer has everything too
                                     : ::tr("No backup yet. Everything is on this computer only."),
            when(store().can(Permission::reports), backUp)};
}

Notice updateNotice(QWidget* page, const UpdateInfo& update) {
    const auto download = [page, url = update.url] { openLink(page, QUrl(url)); };
    return {"update", "update", color::accentSoft, ::tr("Version {version} is available", {{"version", update.version}}),
            OutlinedButton{::tr("Download"), download}};
}

}  // namespace

View todayPage() { return part<TodayPage>(); }

TodayPage::TodayPage() {
    followWidth();  // the cards are laid out for what the sidebar leaves
    documentsToSend().onChange(this, [this] { rebuild(); });
    availableUpdate().onChange(this, [this] { rebuild(); });
    networkNews().onChange(this, [this] { rebuild(); });
    onScan({.take = [this](const QString& code) { return showScanned(this, code); },
            .knows = [](const QString& code) { return jobOfLabel(code) || isCounterCode(code); }});
}

View TodayPage::build() {
    const DateTime now = DateTime::now();
    const TodayModel model = buildToday(store(), store().actor(), now, resolveTodayView(store()));
    const Today today{model, now, this};
    const QMargins padding = pagePadding(this);
    const int width = this->width() - padding.left() - padding.right();

    const View actions = mainActions(this, [this] { return collect(); });
    const View top =
        isWide(this) ? View(Row{{searchBar(this).expand(), actions}, 12}) : View(Column{{searchBar(this), actions}, 10});
    return Scroll{Column{{
                             top,
                             Wrap{{greeting(now), viewSwitch(model.view)}, gap, 12, Spread::Between}.pad(0, 8, 0, 0),
                             headlineRow(model.headlines, width),
                             notices(width),
                             cards(today, width),
                         },
                         gap}
                      .pad(padding.left())};
}

View TodayPage::notices(int width) {
    Views lines;
    if (const QString news = networkNews().get(); !news.isEmpty())
        lines.push_back(noticeLine({.key = "network",
                                    .icon = "dns",
                                    .accent = color::warn,
                                    .text = news,
                                    .onTap = [this] { return showNetworkStatus(this); }},
                                   width));
    if (const auto& update = availableUpdate().get()) lines.push_back(noticeLine(updateNotice(this, *update), width));
    if (whatsNewDue())
        lines.push_back(noticeLine({.key = "new",
                                    .icon = "auto_awesome",
                                    .accent = color::seed,
                                    .text = tr("What's new in {version}", {{"version", ownVersion()}}),
                                    .onTap = [this] { return showWhatsNew(this); }},
                                   width));
    if (store().hasDemoData())
        lines.push_back(noticeLine(sampleNotice(this), width));
    else if (store().backupDue())
        lines.push_back(noticeLine(backupNotice(this), width));
    return Column{std::move(lines), 12};
}

// ---- the cards of each view --------------------------------------------------------------------

Views TodayPage::cards(const Today& today, int width) {
    const bool wide = isWide(this);
    const bool owner = today.model.view == TodayView::owner;
    // The owner's wide page has two columns, of eight and four parts.
    const int main = owner && wide ? (width - gap) * 8 / 12 : width;
    const View attention = this->attention(today, main);
    const auto ready = [&] { return readyCard(today, main).key(readyKey); };
    const auto money = [&] { return moneyCard(today, m_series, into(this, m_series)); };
    const View benches = benchesCard(today), waiting = waitingCard(today), list = checklistCard(today),
               activity = activityCard(today);

    switch (today.model.view) {
        case TodayView::owner:
            if (wide)
                return {Row{{Column{{attention, ready()}, gap}.expand(8),
                             Column{{stagesCard(today, width - gap - main), money()}, gap}.expand(4)},
                            gap,
                            Cross::Start},
                        besideEachOther({{4, benches}, {4, waiting}, {4, list}}), activity};
            return {attention, ready(), stagesCard(today, width), besideEachOther({{4, benches}, {4, waiting}, {4, list}}),
                    money(),   activity};
        case TodayView::counter:
            return {attention, ready(), besideEachOther({{6, waiting}, {6, list}}),
                    besideEachOther({{6, benches}, {6, stagesCard(today, width / 2)}}), activity};
        case TodayView::bench:
            return {attention, besideEachOther({{7, myBenchCard(today)}, {5, myQueueCard(today)}}),
                    besideEachOther({{6, unassignedCard(today)}, {6, list}}), besideEachOther({{6, benches}, {6, waiting}}),
                    activity};
    }
    return {};
}

View TodayPage::attention(const Today& today, int width) {
    return Column{{needsCard(today, width), selfCheckInCard(today, width), appointmentsCard(), receiptsToSendCard(today),
                   gettingStartedCard(today)},
                  gap};
}

View TodayPage::besideEachOther(std::vector<std::pair<int, View>> cards) {
    const bool wide = isWide(this);
    Views views;
    for (auto& [share, card] : cards) views.push_back(wide ? std::move(card).expand(share) : std::move(card));
    if (wide) return Row{std::move(views), gap, Cross::Start};
    return Column{std::move(views), gap};
}

// ---- collecting ----------------------------------------------------------------------------------

Task<> TodayPage::collect() {
    const auto waiting = std::ranges::count(store().jobs(), JobStatus::ready, &Job::status);
    if (waiting > 1 && resolveTodayView(store()) != TodayView::bench)  // which doesn't show them
        reveal(readyKey);
    else
        co_await collectRepair(this);
}

}  // namespace ui
