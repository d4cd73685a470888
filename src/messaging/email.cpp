/*
 * Sends one mail through the SMTP account in the settings and words what goes wrong for the user.
 * sendShopEmail() checks the settings and both addresses before it awaits mailClient(), and turns
 * a MailError into a ServiceError with the text from messageFor().
 */
#include "messaging/email.h"

#include "l10n/l10n.h"
#include "messaging/message_links.h"
#include "messaging/outgoing.h"

namespace {

// The switch has no default, so that a compiler can warn when a new kind is left out. Only
// unreachable breaks out to the message at the end.
QString messageFor(const MailError& error, const AppSettings& settings) {
    switch (error.kind) {
        case MailError::loginRefused:
            return tr("The mail server did not accept the user name or password. Many providers need an app password here.");
        case MailError::notSecure:
            return tr("The mail server does not offer a secure connection on this port. Try port 465 or 587.");
        case MailError::notTrusted:
            return tr(
                "The mail server's certificate is not valid. Check the server name, and the date and time of this computer.");
        case MailError::refusedForNow:
            return tr("The mail server can't take the message right now. Try again in a few minutes.");
        case MailError::refused:
            return tr("The mail server refused the message: {error}",
                      {{"error", reasonFor(error.text, {settings.smtpPassword})}});
        case MailError::unanswered:
            return tr("The email may have been sent: the connection broke before the mail server answered.");
        case MailError::unreachable:
            break;
    }
    return tr("Could not reach the mail server. Check the server name, the port and the internet connection.");
}

}  // namespace

// On port 465 TLS starts with the connection itself; on others, such as 587, directTls is false.
// The password is not trimmed, as a space may be part of it.
SmtpServer smtpServerFor(const AppSettings& settings) {
    return {.host = settings.smtpHost.trimmed(),
            .port = settings.smtpPort,
            .directTls = settings.smtpPort == 465,
            .user = settings.smtpUser.trimmed(),
            .password = settings.smtpPassword};
}

QCoro::Task<> sendShopEmail(AppSettings settings, QString body, QString subject, QString to, QList<EmailAttachment> attachments) {
    if (!settings.emailReady()) throw ServiceError(tr("Set up email sending in Settings first."));
    // Without a sender address the user name takes its place. That works only where the name is an
    // address itself: a plain "shop" fails the check below.
    const QString sender = settings.smtpFrom.trimmed();
    const Mail mail{.fromName = settings.businessName.trimmed(),
                    .from = sender.isEmpty() ? settings.smtpUser.trimmed() : sender,
                    .to = to.trimmed(),
                    .subject = subject,
                    .body = body,
                    .attachments = attachments};
    for (const QString& address : {mail.from, mail.to})
        if (!isOneAddress(address)) throw ServiceError(tr("This is not one email address: {email}", {{"email", address}}));
    // Needs a name, as a temporary would be gone before the co_await. It comes after the checks,
    // so a mail that they refuse never gets one.
    const Outgoing message;
    try {
        co_await mailClient().send(mail, smtpServerFor(settings));
    } catch (const MailError& error) {
        // Has a type of its own, so that a caller can tell it from a plain failure: sending again
        // could deliver the mail twice.
        if (error.kind == MailError::unanswered) throw UnansweredError(messageFor(error, settings));
        throw ServiceError(messageFor(error, settings));
    }
}
