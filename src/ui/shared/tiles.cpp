#include "ui/shared/tiles.h"

#include "models/format.h"
#include "rules/health_score.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/score_ring.h"
#include "ui/shared/shop.h"
#include "util/joined.h"

namespace ui {
namespace {

constexpr int badgeSize = 40;
constexpr QColor openWork = color::warn;

/// What the three kinds of tile have in common.
struct TileFrame {
    Action onTap;
    View leading;
    QString title;
    QStringList summary;  // what is blank is left out
    Views trailing;
    bool selected = false;

    void showIn(StackWidget& w) const {
        const QString told = joined(summary);
        const View texts = Column{{Text{title, type::label.bold(), color::text, 2},
                                   when(!told.isEmpty(), [&] { return oneLine(told, type::small, color::dim); })},
                                  2}
                               .expand();
        const View row = Row{{leading, texts, Row{trailing, 10}}, 14};
        Stack{{Panel{.child = row, .padding = {16, 12, 16, 12}, .onTap = onTap, .label = title},
               when(selected, [&] { return selectionFrame(w); })}}
            .update(w);
    }
    /// Follows the outline of the panel below it.
    static View selectionFrame(const StackWidget& tile) {
        return Canvas{{}, [&tile](QPainter& painter, QSizeF size) {
                          const int radius = static_cast<PanelWidget*>(tile.box.widgets().first())->radius();
                          painter.setRenderHint(QPainter::Antialiasing);
                          painter.setPen(QPen(argb(0xFF6A70FF), 1.5));
                          painter.setBrush(faded(color::seed, 0.14));
                          painter.drawRoundedRect(QRectF({}, size).adjusted(0.75, 0.75, -0.75, -0.75), radius, radius);
                      }};
    }
};

QString dueText(const Job& job) {
    if (!store().isUnpaid(job)) return {};
    const TextValues amount{{"amount", fmtMoney(store().balance(job))}};
    if (job.invoiceNumber.isEmpty()) return joined({label(PayState::none), ::tr("{amount} due", amount)});
    return store().isOverdue(job) ? ::tr("{amount} due (overdue)", amount) : ::tr("{amount} due", amount);
}

View avatar(const Customer& customer) {
    const bool business = customer.kind == CustomerKind::business;
    const QColor ink = business ? color::gold : color::accentSoft;
    const View disc = Canvas{{badgeSize, badgeSize}, [ink](QPainter& painter, QSizeF size) {
                                 drawSurface(painter, {{}, size}, size.width() / 2, faded(ink, 0.14));
                             }};
    const View mark = business ? View(Icon{"business", 20, ink}) : View(Text{customer.initials(), type::label.bold(), ink});
    return Stack{{disc, View(mark).align(Qt::AlignCenter)}}.width(badgeSize);
}

/// A business is also told by its contact person and its registration.
QStringList summaryOf(const Customer& customer) {
    QStringList summary;
    if (customer.kind == CustomerKind::business) {
        summary << customer.contactPerson;
        if (!customer.registrationNo.isEmpty())
            summary << store().settings().registrationTitle(customer.registrationNo) + " " + customer.registrationNo;
    }
    summary << customer.phone << customer.email;
    summary.removeAll({});
    return summary.isEmpty() ? QStringList(label(customer.kind)) : summary;
}

View workPill(const char* text, const QList<const Job*>& jobs, bool (*isCounted)(JobStatus)) {
    const auto count = std::ranges::count_if(jobs, isCounted, [](const Job* job) { return job->status; });
    return when(count > 0, [&] { return Pill{::tr(text, {{"count", count}}), openWork}; });
}

}  // namespace

void JobTile::update(StackWidget& w) const {
    const Device* device = store().device(job.deviceId);
    const Customer* customer = store().customer(job.customerId);
    const QString customerName = customer ? customer->name : nobodyOf(job);
    Views trailing{Pill{label(job.status), stageColor(job.status), stageTextColor(job.status)}};
    if (w.window()->width() >= 900 * textScale()) {
        trailing.insert(trailing.begin(), dim(relativeTime(job.updatedAt, DateTime::now())));
        trailing.push_back(scoreRing(HealthScore::evaluate(job.checks).score, 34));
    }
    TileFrame{.onTap = onTap ? onTap : Action([&w, id = job.id] { return openJob(&w, id); }),
              .leading = IconBadge{iconOf(device ? device->type : DeviceType::other), stageColor(job.status), badgeSize},
              .title = job.number + "  ·  " + (device ? device->title() : ::tr("Unknown device")),
              .summary = {namesCustomer ? customerName : QString(), dueText(job), job.problem.trimmed().section('\n', 0, 0)},
              .trailing = std::move(trailing),
              .selected = selected}
        .showIn(w);
}

void DeviceTile::update(StackWidget& w) const {
    const Customer* owner = namesOwner && !store().boughtIn(device) ? store().customer(device.customerId) : nullptr;
    TileFrame{.onTap = [&w, id = device.id] { return openDevice(&w, id); },
              .leading = IconBadge{iconOf(device.type), color::accentSoft, badgeSize},
              .title = device.title(),
              .summary = {label(device.type), systemText(device.os, device.osVersion),
                          device.serial.isEmpty() ? QString() : "S/N " + device.serial, owner ? owner->name : QString()},
              .trailing = {workPill(TL_TEXT("{count} open"), store().jobsOfDevice(device.id), isOpen),
                           scoreRing(store().latestScore(device.id), 34)}}
        .showIn(w);
}

void CustomerTile::update(StackWidget& w) const {
    const auto isActive = [](JobStatus status) { return status < JobStatus::ready; };
    const qsizetype devices = store().devicesOf(customer.id).size();
    TileFrame{.onTap = [&w, id = customer.id] { return openCustomer(&w, id); },
              .leading = avatar(customer),
              .title = customer.name,
              .summary = summaryOf(customer),
              .trailing = {workPill(TL_TEXT("{count} active"), store().jobsOfCustomer(customer.id), isActive),
                           Pill{::trn(double(devices), "{n} device", "{n} devices"), color::dim}}}
        .showIn(w);
}

}  // namespace ui
