#include "models/format.h"
#include "ui/appointments/appointment_flows.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"
#include "util/joined.h"

namespace ui {
namespace {

class AppointmentsCard : public ShopScreen {
    View build() override;
};

View AppointmentsCard::build() {
    const DateTime now = DateTime::now();
    Views today, coming;
    for (const Appointment* visit : store().upcomingAppointments(now)) {
        if (daysBetween(now, visit->at) > 7) continue;
        const bool isToday = sameDay(visit->at, now);
        (isToday ? today : coming).push_back(appointmentRow(this, *visit, true, !isToday));
    }
    if (today.empty() && coming.empty()) return {};
    const View count = Pill{QString::number(today.size()), color::accentSoft};
    const View none = when(today.empty(), [] { return Text{tr("No appointments today."), type::body, color::dim}; });
    const auto comingDays = [&] {
        return Column{{Text{tr("Coming days"), type::small.semibold(), color::dim}.pad(0, 6, 0, 2), View(coming)}, 2};
    };
    const View title = SectionTitle{tr("Appointments"), count}.pad(0, 0, 10, 0);  // ends above the rows' last icon
    return Panel{Column{{title, none, View(std::move(today)), when(!coming.empty(), comingDays)}, 4}, {18, 18, 8, 18}};
}

/// Opens the job for which the visit's device is here, or starts one. Where the customer may be coming for another, it asks.
View arrivalButton(QWidget* page, const Appointment& visit) {
    const Device* expected = store().device(visit.deviceId);
    // Maybe somebody else brought the device, or it was registered anew.
    QList<const Job*> jobs = expected ? QList<const Job*>() : store().jobsOfCustomer(visit.customerId);
    for (const Device* same : expected ? store().sameDevices(*expected) : QList<const Device*>())
        jobs += store().jobsOfDevice(same->id);
    jobs.removeIf([&](const Job* job) { return expected ? !isOpen(job->status) : job->status != JobStatus::ready; });
    const QString label = ::tr("Customer is here: start the job");
    const auto arrive = [page, id = visit.id](const QString& jobId) {
        return [=] { return arriveForAppointment(page, id, jobId); };
    };
    if (jobs.isEmpty()) return IconButton{"login", label, arrive({})};
    if (expected && jobs.size() == 1) return IconButton{"login", label, arrive(jobs.first()->id)};

    std::vector<MenuItem> items;
    if (!expected) items.push_back({::tr("Check in a device"), arrive({}), "add"});  // above what may fill the window
    for (const Job* job : jobs) {
        const Device* device = store().device(job->deviceId);
        const QString what = device ? device->title() : QString();
        items.push_back({joined({job->number, what, ::label(job->status)}), arrive(job->id), "work"});
    }
    return MenuButton{std::move(items), label, "login"};
}

View visitMenu(QWidget* page, const Appointment& visit) {
    std::vector<MenuItem> items;
    if (store().customer(visit.customerId))
        items.push_back(
            {::tr("Change"),
             [page, customerId = visit.customerId, id = visit.id] { return showAppointmentDialog(page, customerId, id); },
             "edit"});
    items.push_back(
        {::tr("Cancel appointment"), [page, id = visit.id] { return askToCancelAppointment(page, id); }, "event_busy"});
    return MenuButton{std::move(items), ::tr("More")};
}

}  // namespace

View appointmentRow(QWidget* page, const Appointment& visit, bool namesCustomer, bool showsDate) {
    const Customer* customer = namesCustomer ? store().customer(visit.customerId) : nullptr;
    const Device* device = store().device(visit.deviceId);
    const QString title = joined({customer ? customer->name : QString(), device ? device->title() : QString()});
    const QString length = ::tr("{n} min", {{"n", visit.minutes}}), reminded = visit.remindedAt ? ::tr("reminded") : QString();

    const QString time = fmtTime(visit.at);
    const bool hasJob = !visit.jobId.isEmpty();  // and so the customer has come
    const auto remind = [&] {
        return IconButton{"notifications", ::tr("Send a reminder"),
                          [page, id = visit.id] { return remindAppointment(page, id); }};
    };
    const auto open = [&] {
        return IconButton{"work", ::tr("Open the job"), [page, id = visit.id] { return arriveForAppointment(page, id); }};
    };
    return Row{
        {
            Text{showsDate ? fmtDate(visit.at) + '\n' + time : time, type::small.bold()}.width(qRound(82 * textScale())),
            Column{{when(!title.isEmpty(), [&] { return oneLine(title, type::label); }),
                    oneLine(joined({visit.reason, length, reminded}), type::small, color::dim)},
                   2}
                .pad(8, 0, 0, 0)
                .expand(),
            when(!hasJob && visit.at > DateTime::now(), remind),
            when(hasJob, open),
            when(!hasJob, [&] { return arrivalButton(page, visit); }),
            when(!hasJob, [&] { return visitMenu(page, visit); }),
        },
        4}
        .pad(0, 4, 0, 4)
        .key(visit.id);
}

View appointmentsCard() { return part<AppointmentsCard>(); }

}  // namespace ui
