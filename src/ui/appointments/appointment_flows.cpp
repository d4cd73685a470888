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

Task<> arriveForAppointment(Caller widget, QString appointmentId) {
    const Appointment* visit = store().appointments().find(appointmentId);
    if (!visit) co_return;
    QString jobId = visit->jobId;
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
class ReminderDialog : public Screen {
public:
    ReminderDialog(QString appointmentId, const Reminder& reminder, const Customer& customer)
        : m_appointmentId(std::move(appointmentId)),
          m_subject(reminder.subject),
          m_text(reminder.text),
          m_email(customer.email.trimmed()),
          m_phone(customer.phone.trimmed()) {}

protected:
    View build() override {
        const auto unlessSending = [this](Action action) { return m_sending ? Action() : action; };
        const Action email = store().settings().emailReady() ? Action([this] { return sendEmail(); })
                                                             : Action([this] { open(emailUri(m_email, m_subject, m_text)); });
        const auto sms = [this] { open(smsUri(m_phone, store().settings().countryCode, m_text)); };
        return DialogFrame{tr("Appointment reminder"),
                           selectable(m_text),
                           {TextButton{tr("Cancel"), [this] { close(); }},
                            TextButton{tr("Copy"), unlessSending([this] { copy(); }), "content_copy"},
                            when(!m_email.isEmpty(),
                                 [&] {
                                     return TextButton{tr("Email"), unlessSending(email), "mail"};
                                 }),
                            when(!m_phone.isEmpty(), [&] {
                                return Button{"SMS", unlessSending(sms), "sms"};
                            })}};
    }

private:
    static void note(const QString& appointmentId) {
        store().editAppointment(appointmentId, [](Appointment& appointment) { appointment.remindedAt = DateTime::now(); });
    }

    void copy() {
        store().requireWritable();
        QGuiApplication::clipboard()->setText(m_text);
        note(m_appointmentId);
        close();
    }

    void open(const QUrl& link) {
        store().requireWritable();
        if (QDesktopServices::openUrl(link)) {
            note(m_appointmentId);
        } else {
            QGuiApplication::clipboard()->setText(m_text);
            snack(window(), tr("Could not open the app. The message is copied; paste it there."));
        }
        close();
    }

    Task<> sendEmail() {
        store().requireWritable();
        return followMessage(
            this, &m_sending, sendShopEmail(store().settings(), m_text, m_subject, m_email), [id = m_appointmentId] { note(id); },
            tr("Email sent to {email}", {{"email", m_email}}));
    }

    const QString m_appointmentId, m_subject, m_text, m_email, m_phone;
    bool m_sending = false;
};

}  // namespace

Task<> remindAppointment(Caller widget, QString appointmentId) {
    const Appointment* visit = store().appointments().find(appointmentId);
    if (!visit) co_return;
    const Customer* known = store().customer(visit->customerId);
    co_await showDialog<ReminderDialog>(widget, appointmentId, appointmentReminder(*visit, store()), known ? *known : Customer());
}

// ---- cancelling -------------------------------------------------------------------------------

Task<> askToCancelAppointment(Caller from, QString appointmentId) {
    const bool sure = co_await confirm(from, {.title = ::tr("Cancel the appointment?"),
                                              .confirmLabel = ::tr("Cancel appointment"),
                                              .cancelLabel = ::tr("Keep the appointment")});
    if (sure) store().cancelAppointment(appointmentId);
}

}  // namespace ui
