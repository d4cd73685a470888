#include "messaging/email.h"
#include "ui/settings/panels.h"
#include "ui/settings/panels/service_panel.h"

namespace ui {
namespace {

void takePort(AppSettings& settings, const QString& text) {
    constexpr int usual = 587, largest = 65535;
    const int port = text.trimmed().toInt();
    settings.smtpPort = port > 0 && port <= largest ? port : usual;
}

class EmailPanel : public ServicePanel {
protected:
    View build() override {
        return settingsCard(
            tr("Sending email"),
            {
                dim(tr("Optional. With your own mail account the app sends messages, invoices and reports itself, with the PDF "
                       "attached, instead of opening your mail app. Mail goes straight from this device to your mail server.")),
                pairOf(Field{.value = valueOf(&AppSettings::smtpHost, m_password),
                             .label = tr("Mail server (SMTP)"),
                             .help = "smtp.gmail.com, smtp.office365.com…"},
                       Field{.value = &m_port, .label = tr("Port"), .input = Input::Number, .help = tr("587, or 465 for SSL")}),
                pairOf(
                    Field{.value = valueOf(&AppSettings::smtpUser, m_password), .label = tr("User name"), .input = Input::Email},
                    Field{.value = &m_password, .label = tr("Password or app password"), .input = Input::Password}),
                Field{.value = valueOf(&AppSettings::smtpFrom),
                      .label = tr("Send as (optional)"),
                      .input = Input::Email,
                      .help = tr("The sender address, when it is not the user name.")},
                testButton(tr("Send a test email"), "send", store().settings().emailReady()),
                outcome(),
                dim(tr("The password is left out of backups.")),
            });
    }

    QStringList account() const override {
        const AppSettings& settings = store().settings();
        return {settings.smtpHost, QString::number(settings.smtpPort), settings.smtpUser, settings.smtpPassword};
    }

    Task<QString> tryOut() override {
        const AppSettings settings = store().settings();
        const QString shop = settings.email.trimmed(), to = shop.isEmpty() ? settings.smtpUser.trimmed() : shop;
        co_await sendShopEmail(settings, tr("Email sending works. Messages and documents can now be sent straight from the app."),
                               tr("Test email from Tinkerloft"), to);
        co_return tr("Test email sent to {email}.", {{"email", to}});
    }

private:
    SettingSecret m_password{this, &AppSettings::smtpPassword, SettingSecret::Blanks::Kept};
    SettingText m_port{this, [](const AppSettings& settings) { return QString::number(settings.smtpPort); }, takePort, true};
};

}  // namespace

View emailPanel() { return part<EmailPanel>(); }

}  // namespace ui
