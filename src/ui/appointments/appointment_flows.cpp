#include "ui/appointments/appointment_flows.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QGuiApplication>

#include "insights/message_templates.h"
#include "messaging/email.h"
#include "messaging/message_links.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/sending.h"
#include "ui/shared/shop.h"

namespace ui {

// ---- arrival ----------------------------------------------------------------------------------

Task<> arriveForAppointment(Caller widget, QString appointmentId, QString jobId) {
    if (store().job(jobId))
        store().editAppointment(appointmentId, [&](Appointment& visit) {
            if (visit.jobId.isEmpty()) visit.jobId = jobId;
        });
    const Appointment* visit = store().appointments().find(appointmentId);
    if (!visit) co_return;
    jobId = visit->jobId;
    if (jobId.isEmpty() && !store().device(visit->deviceId)) {
        const QString customerId = store().customer(visit->customerId) ? visit->customerId : QString();
        co_return co_await startNewJob(widget, customerId, {}, appointmentId);
    }
    if (jobId.isEmpty()) {
        jobId = store().startJobFromAppointment(appointmentId).id;
    }
    if (store().job(jobId)) co_await openJob(widget, jobId);
}

// ---- reminder ---------------------------------------------------------------------------------

namespace {

/// It stays until the reminder is on its way. What was sent is noted even if it is closed meanwhile.
/// When somebody else moves the visit it names the new time.
class ReminderDialog : public ShopScreen {
public:
    explicit ReminderDialog(QString appointmentId) : m_appointmentId(std::move(appointmentId)) {}

protected:
    View build() override;

private:
    void copy(const Appointment& visit, const QString& text);
    void open(const Appointment& visit, const QString& text, const QUrl& link);
    Task<> sendEmail(Appointment visit, Reminder reminder, QString address);

    const QString m_appointmentId;
    Sending m_sending;
};

View ReminderDialog::build() {
    const TextButton cancel{tr("Cancel"), [this] { close(); }};
    const Appointment* stored = store().appointments().find(m_appointmentId);
    if (!stored || stored->cancelled)
        return DialogFrame{tr("Appointment reminder"), Text{tr("This appointment was cancelled meanwhile.")}, {cancel}};

    const Appointment visit = *stored;
    const Reminder reminder = appointmentReminder(visit, store());
    const Customer* known = store().customer(visit.customerId);
    const QString address = known ? known->email.trimmed() : QString(), phone = known ? known->phone.trimmed() : QString();
    const auto unlessSending = [this](Action action) { return m_sending.isOn ? Action() : action; };
    const auto copy = [=, this] { this->copy(visit, reminder.text); };
    const Action email =
        store().settings().emailReady()
            ? Action([=, this] { return sendEmail(visit, reminder, address); })
            : Action([=, this] { open(visit, reminder.text, emailUri(address, reminder.subject, reminder.text)); });
    const auto sms = [=, this] { open(visit, reminder.text, smsUri(phone, store().settings().countryCode, reminder.text)); };
    return DialogFrame{tr("Appointment reminder"),
                       Column{{selectable(reminder.text), m_sending.told()}, 12},
                       {cancel, TextButton{tr("Copy"), unlessSending(copy), "content_copy"},
                        when(!address.isEmpty(), [&] { return TextButton{tr("Email"), unlessSending(email), "mail"}; }),
                        when(!phone.isEmpty(), [&] { return Button{"SMS", unlessSending(sms), "sms"}; })}};
}

/// Who was told another time meanwhile was not reminded.
void noteReminder(const Appointment& told) {
    store().editAppointment(told.id, [&](Appointment& visit) {
        if (visit.at == told.at) visit.remindedAt = DateTime::now();
    });
}

void ReminderDialog::copy(const Appointment& visit, const QString& text) {
    store().requireWritable();
    QGuiApplication::clipboard()->setText(text);
    noteReminder(visit);
    close();
}

void ReminderDialog::open(const Appointment& visit, const QString& text, const QUrl& link) {
    store().requireWritable();
    if (QDesktopServices::openUrl(link)) {
        noteReminder(visit);
    } else {
        QGuiApplication::clipboard()->setText(text);
        snack(window(), tr("Could not open the app. The message is copied; paste it there."));
    }
    close();
}

Task<> ReminderDialog::sendEmail(Appointment visit, Reminder reminder, QString address) {
    store().requireWritable();
    return followMessage(
        this, &m_sending, sendShopEmail(store().settings(), reminder.text, reminder.subject, address),
        [visit] { noteReminder(visit); }, tr("Email sent to {email}", {{"email", address}}));
}

}  // namespace

Task<> remindAppointment(Caller widget, QString appointmentId) {
    if (store().appointments().find(appointmentId)) co_await showDialog<ReminderDialog>(widget, appointmentId);
}

// ---- cancelling -------------------------------------------------------------------------------

Task<> askToCancelAppointment(Caller from, QString appointmentId) {
    const bool sure = co_await confirm(from, {.title = ::tr("Cancel the appointment?"),
                                              .confirmLabel = ::tr("Cancel appointment"),
                                              .cancelLabel = ::tr("Keep the appointment")});
    if (sure) store().cancelAppointment(appointmentId);
}

}  // namespace ui
