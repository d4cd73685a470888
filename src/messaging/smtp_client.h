#pragma once
#include <QByteArray>
#include <QCoroTask>
#include <QList>
#include <QString>
#include <stdexcept>

struct SmtpServer {
    QString host;
    int port = 587;
    bool directTls = false;  ///< encrypted from the first byte; otherwise STARTTLS before the login
    QString user, password;
};

struct EmailAttachment {
    QString fileName;
    QByteArray bytes;
    QByteArray type = "application/pdf";
};

/// One message in plain text to one recipient.
struct Mail {
    QString fromName, from, to, subject, body;
    QList<EmailAttachment> attachments;
};

/// Why a mail did not go out. The text is the server's or the client's own and holds no login.
class MailError : public std::runtime_error {
public:
    enum Kind {
        loginRefused,
        notSecure,   ///< no encrypted connection is offered
        notTrusted,  ///< the server's certificate is not valid for it
        refused,
        refusedForNow,  ///< the same mail may go out later
        unreachable,
        unanswered  ///< the whole mail went out, but the server did not say whether it took it
    };
    MailError(Kind kind, const QString& text) : std::runtime_error(text.toStdString()), kind(kind), text(text) {}
    Kind kind;
    QString text;
};

/// Hands mails to a server. A test sets its own with setMailClient.
class MailClient {
public:
    virtual ~MailClient() = default;
    /// Completes when the server has taken the message, or throws a MailError.
    virtual QCoro::Task<> send(Mail mail, SmtpServer server) = 0;
};

MailClient& mailClient();
/// The client stays the caller's; nullptr brings the real one back.
void setMailClient(MailClient* client);

/// SMTP in a worker thread. Nothing but the greeting passes before the connection is encrypted.
class SmtpClient : public MailClient {
public:
    /// Trusts the given authorities (PEM) in place of the system's.
    explicit SmtpClient(QByteArray authorities = {}) : m_authorities(std::move(authorities)) {}
    QCoro::Task<> send(Mail mail, SmtpServer server) override;

private:
    QByteArray m_authorities;
};
