// Appointments, self check-ins and the notes of the Today screen.

#include <stdexcept>

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/record_lists.h"
#include "store/app_store.h"
#include "store/customer_lines.h"
#include "util/joined.h"
#include "util/text_key.h"

namespace {

TextValues whoAndWhen(const AppStore& store, const Appointment& appointment) {
    const Customer* customer = store.customer(appointment.customerId);
    return {{"name", customer ? customer->name : QString()}, {"time", fmtDateTime(appointment.at)}};
}

/// What the customer typed and their record doesn't have.
QString newTo(const Customer& known, const SelfCheckIn& typed) {
    const auto differs = [](const QString& a, const QString& b) { return textKey(a) != textKey(b); };
    return joined(
        {differs(known.name, typed.name) ? typed.name : QString(), differs(known.email, typed.email) ? typed.email : QString()});
}

}  // namespace

Appointment AppStore::addAppointment(DateTime at, QString customerId, QString deviceId, int minutes, const QString& reason) {
    const Appointment appointment{
        .customerId = customerId, .deviceId = deviceId, .at = at, .minutes = minutes, .reason = reason.trimmed(), .by = actor()};
    m_data.appointments.append(appointment);
    log(tr(customer_lines::booked, whoAndWhen(*this, appointment)));
    changed();
    return appointment;
}

void AppStore::editAppointment(QString appointmentId, const std::function<void(Appointment&)>& edit) {
    editRecord(m_data.appointments, appointmentId, edit);
}

void AppStore::cancelAppointment(QString appointmentId) {
    editRecord(m_data.appointments, appointmentId, [&](Appointment& appointment) {
        appointment.cancelled = true;
        log(tr(customer_lines::cancelled, whoAndWhen(*this, appointment)));
    });
}

Job AppStore::startJobFromAppointment(QString appointmentId) {
    const Appointment* stored = m_data.appointments.find(appointmentId);
    if (!stored || !stored->jobId.isEmpty()) throw std::invalid_argument("This appointment already has a job");
    if (!device(stored->deviceId)) throw std::invalid_argument("Add the device first");
    Job job;
    allOrNothing([&] {
        job = createJob(stored->customerId, stored->deviceId, stored->reason);
        m_data.appointments.edit(appointmentId)->jobId = job.id;
    });
    return job;
}

QList<const Appointment*> AppStore::upcomingAppointments(DateTime now) const {
    const auto isUpcoming = [=](const Appointment& appointment) { return appointment.isUpcoming(now); };
    return sortedBy(recordsWhere(appointments(), isUpcoming), &Appointment::at);
}

void AppStore::addSelfCheckIn(const SelfCheckIn& checkIn) {
    requireWritable();
    m_data.selfCheckIns.append(checkIn);
    changed();
}

QList<const SelfCheckIn*> AppStore::waitingSelfCheckIns() const { return recordsWhere(selfCheckIns(), &SelfCheckIn::isWaiting); }

Job AppStore::confirmSelfCheckIn(QString checkInId) {
    requireWritable();
    const SelfCheckIn* stored = selfCheckIns().find(checkInId);
    if (!stored || !stored->isWaiting()) throw std::invalid_argument("Already handled");
    const Customer* known = similarCustomers({.phone = stored->phone}).value(0);
    const QString typed = known ? newTo(*known, *stored) : QString();
    const Customer customer = known ? *known : Customer{.name = stored->name, .email = stored->email, .phone = stored->phone};
    const Device device{.customerId = customer.id, .type = stored->type, .brand = stored->brand, .model = stored->model};
    Job job{.technician = defaultTechnicianNow(), .problem = stored->problem};
    allOrNothing([&] {
        log(tr(customer_lines::checkedIn, {{"name", stored->name}}));  // only now: anybody may have typed it
        job = checkIn(customer, device, job);
        m_data.selfCheckIns.edit(checkInId)->jobId = job.id;
        if (!typed.isEmpty())
            addSystemNote(*m_data.jobs.edit(job.id), tr("Typed at the counter tablet: {details}", {{"details", typed}}));
    });
    return *this->job(job.id);
}

void AppStore::dismissSelfCheckIn(QString checkInId) {
    editRecord(m_data.selfCheckIns, checkInId, [](SelfCheckIn& checkIn) { checkIn.dismissed = true; });
}

TodayNote AppStore::addTodayNote(const QString& text, DateTime at) {
    const TodayNote note{.text = text.trimmed(), .at = at, .by = actor()};
    m_data.todayNotes.append(note);
    changed();
    return note;
}

void AppStore::toggleTodayNote(QString noteId) {
    editRecord(m_data.todayNotes, noteId, [](TodayNote& note) { note.done = !note.done; });
}

void AppStore::removeTodayNote(QString noteId) {
    if (m_data.todayNotes.remove(noteId)) changed();
}
