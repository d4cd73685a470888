#include "ui/appointments/appointment_flows.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QGuiApplication>

#include "insights/message_templates.h"
#include "messaging/email.h"
#include "messaging/message_links.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {

// ---- arrival ----------------------------------------------------------------------------------

Task<> arriveForAppointment(QWidget* widget, QString appointmentId) {
    const Appointment* visit = store().appointments().find(appointmentId);
    if (!visit) co_return;
    QString jobId = visit->jobId;
    if (jobId.isEmpty() && !store().device(visit->deviceId)) {
        const QString customerId = store().customer(visit->customerId) ? visit->customerId : QString();
        co_return co_await startNewJob(widget, customerId, {}, appointmentId);
    }
    if (jobId.isEmpty()) {
        if (!mayWrite(widget)) co_return;
        jobId = store().startJobFromAppointment(appointmentId).id;
    }
    if (store().job(jobId)) co_await openJob(widget, jobId);
}

// ---- reminder ---------------------------------------------------------------------------------

namespace {

enum class Way { copy, email, sms };

class ReminderDialog : public ScreenWith<Way> {
public:
    ReminderDialog(QString text, bool hasEmail, bool hasPhone)
        : m_text(std::move(text)), m_hasEmail(hasEmail), m_hasPhone(hasPhone) {}

protected:
    View build() override {
        const auto by = [this](Way way) { return [this, way] { finish(way); }; };
        return DialogFrame{tr("Appointment reminder"),
                           selectable(m_text),
                           {TextButton{tr("Cancel"), [this] { close(); }}, TextButton{tr("Copy"), by(Way::copy), "content_copy"},
                            when(m_hasEmail,
                                 [&] {
                                     return TextButton{tr("Email"), by(Way::email), "mail"};
                                 }),
                            when(m_hasPhone, [&] {
                                return Button{"SMS", by(Way::sms), "sms"};
                            })}};
    }

private:
    const QString m_text;
    const bool m_hasEmail, m_hasPhone;
};

/// Whether the reminder went out; throws what kept it back.
Task<bool> send(Way way, QString text, Customer customer) {
    const AppSettings settings = store().settings();
    const QString address = customer.email.trimmed(), subject = ::tr("Appointment reminder") + " · " + settings.businessName;
    switch (way) {
        case Way::copy:
            QGuiApplication::clipboard()->setText(text);
            co_return true;
        case Way::email:
            if (!settings.emailReady()) co_return QDesktopServices::openUrl(emailUri(address, subject, text));
            co_await sendShopEmail(settings, text, subject, address);
            co_return true;
        case Way::sms:
            co_return QDesktopServices::openUrl(smsUri(customer.phone, text));
    }
    co_return false;
}

}  // namespace

Task<> remindAppointment(QWidget* widget, QString appointmentId) {
    const Caller from(widget);
    const Appointment* visit = store().appointments().find(appointmentId);
    if (!visit) co_return;
    const Customer* known = store().customer(visit->customerId);
    const Customer customer = known ? *known : Customer();
    const QString text = appointmentReminder(*visit, store());
    const auto way =
        co_await showDialog<ReminderDialog>(from, text, !customer.email.trimmed().isEmpty(), !customer.phone.trimmed().isEmpty());
    if (!way || !from || !mayWrite(from)) co_return;

    const QPointer<QWidget> window = static_cast<Screen*>(from)->window();
    bool sent = false;
    try {
        sent = co_await send(*way, text, customer);
    } catch (const EmailException& refusal) {
        snack(window, refusal.message);
        co_return;
    } catch (const std::exception& error) {
        qWarning("reminder: %s", error.what());
    }
    if (sent) {
        store().editAppointment(appointmentId, [](Appointment& appointment) { appointment.remindedAt = DateTime::now(); });
    } else {
        QGuiApplication::clipboard()->setText(text);
        snack(window, ::tr("Could not open the app. The message is copied; paste it there."));
    }
}

// ---- cancelling -------------------------------------------------------------------------------

Task<> askToCancelAppointment(QWidget* widget, QString appointmentId) {
    const Caller from(widget);
    const bool sure = co_await confirm(from, {.title = ::tr("Cancel the appointment?"),
                                              .confirmLabel = ::tr("Cancel appointment"),
                                              .cancelLabel = ::tr("Keep the appointment")});
    if (sure && from && mayWrite(from)) store().cancelAppointment(appointmentId);
}

}  // namespace ui
