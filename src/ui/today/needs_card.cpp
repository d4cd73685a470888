/*
 * Lists what needs attention now, each entry with a coloured bar and, where there is something to
 * do on the spot, its buttons. needsCard puts a backup problem first, then overdrawn balances,
 * then the jobs, in the order the model gives them. The three kinds of row build their own texts
 * and buttons, and needRow lays them out by the width left inside the card. With none of the three
 * present, a single calm line takes the card's place.
 */
#include "insights/message_templates.h"
#include "models/payment_note.h"
#include "ui/pages.h"
#include "ui/shared/tinted.h"
#include "ui/today/cards.h"
#include "util/joined.h"

namespace ui {
namespace {

// How a kind of need is named and coloured. The label is marked for translation but kept as plain
// text; jobRow translates it when it builds the row.
struct KindLook {
    const char* label;  // none: the detail says it
    QColor accent;
};
KindLook lookOf(NeedKind kind) {
    switch (kind) {
        case NeedKind::untold:
            return {nullptr, color::errorSoft};
        case NeedKind::late:
            return {TL_TEXT("Late"), color::errorSoft};
        case NeedKind::readyLong:
            return {TL_TEXT("Ready a long time"), color::warnSoft};
        case NeedKind::quoteExpired:
            return {nullptr, color::warnSoft};
        case NeedKind::owedBack:
            return {TL_TEXT("Closed{#jobs}"), color::warnSoft};
        case NeedKind::unpaid:
            return {TL_TEXT("Unpaid"), color::notice};
    }
    // Reached only by a value outside the list: no label and an invalid colour.
    return {};
}

/// What can be done about it from here.
Views buttonsFor(const Need& need, QWidget* page) {
    // The buttons act on a later click, so they hold the job's id and not the need, which is only
    // a reference here.
    const QString id = need.job->id;
    const auto message = [&](const char* label, MessageKind kind) {
        return OutlinedButton{::tr(label), [page, id, kind] { return showMessageDialog(page, id, kind); }};
    };
    switch (need.kind) {
        case NeedKind::untold:
            return {callButton(page, need.job->customerId), untoldButtons(page, *need.job)};
        case NeedKind::late:
            return {callButton(page, need.job->customerId), message(TL_TEXT("Message"), MessageKind::delay)};
        case NeedKind::readyLong: {
            Views ways;
            // Both buttons can show, or neither: a job that is not sent by post and does not suit
            // the message gives an empty list, and needRow then leaves out the place for buttons.
            if (suits(MessageKind::collect, *need.job, store())) ways.push_back(message(TL_TEXT("Remind"), MessageKind::collect));
            if (need.job->byPost)
                ways.push_back(OutlinedButton{::tr("Send back"), [page, id] { return showCollectPage(page, id); }});
            return ways;
        }
        case NeedKind::quoteExpired:
            return {OutlinedButton{::tr("Send quote again"), [page, id] { return sendQuoteFlow(page, id); }}};
        case NeedKind::owedBack:
            // Two ways out of the same need: if the job counts as paid after all, only the invoice
            // is lacking, otherwise the money has to go back.
            if (need.job->isPaidAfterAll(store().settings()))
                return {OutlinedButton{::tr("Issue invoice"), [page, id] { return issueInvoice(page, id); }}};
            return {OutlinedButton{::tr("Give money back"), [page, id] { return giveMoneyBack(page, id); }}};
        case NeedKind::unpaid:
            return {message(TL_TEXT("Send reminder"), MessageKind::reminder)};
    }
    return {};
}

/// The coloured bar, the texts, and the buttons beside or, where it is narrow, below them.
View needRow(QColor accent, Views texts, Views buttons, int width) {
    // The bar has a width but no height of its own; the rows below stretch it to the height of the
    // texts with Cross::Fill.
    const View bar = Tinted{Spacer{}, accent, 2}.width(3);
    View told = Column{std::move(texts), 2, Cross::Fill, Spread::Center};
    // Asked before the buttons are moved away. The texts can be moved in each branch because each
    // one returns.
    if (buttons.empty()) return Row{{bar, std::move(told).expand()}, 12, Cross::Fill};
    const View actions = Wrap{std::move(buttons)};
    // The width is that inside the card: at 419 the buttons go below the texts, at 420 beside
    // them.
    if (width < 420) return Row{{bar, Column{{std::move(told), actions}, 10}.expand()}, 12, Cross::Fill};
    return Row{{bar, std::move(told).expand(), View(actions).align(Qt::AlignVCenter)}, 12, Cross::Fill};
}

View jobRow(const Need& need, QWidget* page, int width) {
    const KindLook look = lookOf(need.kind);
    // Used twice, as the coloured line and, after the customer's name, as the text for the whole
    // row.
    const QString what = joined({look.label ? ::tr(look.label) : QString(), need.detail});
    Views texts{Text{what, type::small.semibold(), look.accent, 3}, oneLine(need.customer, type::label),
                oneLine(need.device, type::small, color::dim)};
    const View row = needRow(look.accent, std::move(texts), buttonsFor(need, page), width);
    return cardRow(
        row, [page, id = need.job->id] { return openJob(page, id); }, need.customer + ", " + what);
}

void showBackupSettings() {
    // The topic is set before the destination, so it is already in place when the settings are
    // called up.
    settingsRequest().set(SettingsTopic::data);
    shellGoTo().set(Destination::settings);
}

View backupRow(BackupProblem problem, int width) {
    const bool failed = problem == BackupProblem::failed;
    const QColor accent = failed ? color::errorSoft : color::warnSoft;
    // Decides three things together: the advice, the button and whether the row can be tapped.
    // Without the permission the row only informs.
    const bool mayMend = store().can(Permission::prices);  // others see only a part of the settings
    const QString title = failed ? ::tr("The automatic backup failed") : ::tr("The second copy of the backup was not made");
    const QString advice = !mayMend ? ::tr("Tell the owner. Only the owner can open the backup settings.")
                           : failed ? ::tr("No new backup was saved. Open the backup settings to see why.")
                                    : ::tr("The backup itself was made. Check the folder for the second copy.");
    Views texts{Text{title, type::label, accent, 2}, dim(advice, 3)};
    Views buttons;
    if (mayMend) buttons.push_back(OutlinedButton{::tr("Backup settings"), showBackupSettings});
    const View row = needRow(accent, std::move(texts), std::move(buttons), width);
    return cardRow(row, mayMend ? Action(showBackupSettings) : Action(), title).key("today-backup-problem");
}

/// Where it can be mended: by taking back one of the payments, or with the customer.
Task<> showOverdrawn(QWidget* page, Overdrawn overdrawn) {
    // A sale has no page to open from here, so this leads to the counter as a whole.
    if (overdrawn.kind == Overdrawn::Kind::sale) {
        shellGoTo().set(Destination::counter);
        co_return;
    }
    if (overdrawn.kind == Overdrawn::Kind::job) co_return co_await openJob(page, overdrawn.id, JobTab::money);
    const GiftCard* card = store().giftCards().find(overdrawn.id);
    // What is neither sale nor job carries the id of a gift card or of a customer. An id that no
    // gift card has is taken for a customer's.
    if (!card) co_return co_await openCustomer(page, overdrawn.id);
    const auto isPaidWithIt = [&](const Job& job) {
        return std::ranges::any_of(job.payments,
                                   [&](const Payment& payment) { return isPaidWith(*card, payment, store().settings()); });
    };
    const Records<Job>& jobs = store().jobs();
    // Searched from the back, so it finds the job nearest the end of the list that has a payment
    // with this card. If there is none, the tap opens nothing.
    const auto last = std::find_if(jobs.rbegin(), jobs.rend(), isPaidWithIt);
    if (last != jobs.rend()) co_await openJob(page, last->id, JobTab::money);
}

View overdrawnRow(const Overdrawn& overdrawn, QWidget* page, int width) {
    const QString text = overdrawn.text(store());
    const View row = needRow(color::errorSoft, {Text{text, type::label, color::errorSoft, 3}}, {}, width);
    // Captured by value, as the tap comes after the model's list may have changed.
    return cardRow(
               row, [page, overdrawn] { return showOverdrawn(page, overdrawn); }, text)
        .key("overdrawn" + QString::number(int(overdrawn.kind)) + overdrawn.id);
}

}  // namespace

View needsCard(const Today& today, int width) {
    const TodayModel& model = today.model;
    if (model.needs.isEmpty() && model.overdrawn.isEmpty() && !model.backupProblem)
        return Panel{Row{{Icon{"check_circle_outline", 20, color::goodSoft}, Text{::tr("Nothing urgent.")}.expand()}, 12},
                     {cardSide, 14, cardSide, 14}};

    // cardSide is taken off on both sides, so that needRow compares the room it really has.
    const int inner = width - 2 * cardSide;
    Views rows;
    const auto add = [&](View row) {
        // Puts a divider before every row but the first: three rows make five views, with no line
        // at the top or the end.
        if (!rows.empty()) rows.push_back(Divider{2}.pad(8, 0, 8, 0));
        rows.push_back(std::move(row));
    };
    if (model.backupProblem) add(backupRow(*model.backupProblem, inner));
    for (const Overdrawn& overdrawn : model.overdrawn) add(overdrawnRow(overdrawn, today.page, inner));
    // The kind is part of the key, so one job with two needs gets two different keys.
    for (const Need& need : model.needs) add(jobRow(need, today.page, inner).key(QString::number(int(need.kind)) + need.job->id));

    const View more = when(model.moreNeeds > 0, [&] {
        return cardButton(::tr("+{n} more", {{"n", model.moreNeeds}}), [] { showJobs("attention"); });
    });
    return card({::tr("Needs you now"), {}, more}, std::move(rows));
}

}  // namespace ui
