#include "messaging/smtp_client.h"

#include <QDateTime>
#include <QRegularExpression>
#include <QUrl>
#include <QUuid>
#include <algorithm>

#ifndef Q_OS_WIN
#include <sys/socket.h>
#endif

#include "messaging/curl.h"
#include "util/worker.h"

namespace {

using curl::Address;
using curl::TextList;
using Mime = std::unique_ptr<curl_mime, curl::Release<curl_mime_free>>;

/// A text as a header may carry it: as it stands when that is plain, else in
/// encoded words of RFC 2047. Line ends cannot start a header of their own.
QByteArray headerText(QString text) {
    static const QRegularExpression control("\\p{Cc}+"), plain("\\A[A-Za-z0-9 /+*!-]{0,60}\\z");
    text.replace(control, " ");
    if (plain.match(text).hasMatch()) return text.toLatin1();

    QByteArrayList words;
    QByteArray word;
    const auto finishWord = [&] { words += "=?UTF-8?B?" + std::exchange(word, {}).toBase64() + "?="; };
    for (const char32_t c : text.toStdU32String()) {
        const QByteArray bytes = QString::fromUcs4(&c, 1).toUtf8();
        if (word.size() + bytes.size() > 39) finishWord();
        word += bytes;
    }
    finishWord();
    return words.join("\r\n ");
}

QByteArray mailbox(const QString& name, const QString& address) {
    const QByteArray inBrackets = '<' + address.toUtf8() + '>';
    return name.isEmpty() ? inBrackets : headerText(name) + ' ' + inBrackets;
}

QByteArrayList headersOf(const Mail& mail) {
    const QByteArray id = QUuid::createUuid().toByteArray(QUuid::WithoutBraces);
    return {"Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1(),
            "From: " + mailbox(mail.fromName, mail.from), "To: " + mailbox({}, mail.to), "Subject: " + headerText(mail.subject),
            "Message-ID: <" + id + mail.from.mid(mail.from.lastIndexOf('@')).toUtf8() + '>'};
}

QByteArray bodyOf(const Mail& mail) {
    static const QRegularExpression lineEnd("\r\n|\r|\n");
    return QString(mail.body).replace(lineEnd, "\r\n").toUtf8();
}

/// RFC 2045, 6.7: letters stay readable, and no line is longer than 76 signs.
QByteArray quotedPrintable(const QByteArray& text) {
    constexpr int longest = 75;
    QByteArray quoted;
    int column = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '\r' || c == '\n') {
            quoted += c;
            column = 0;
            continue;
        }
        const bool endsLine = i + 1 == text.size() || text[i + 1] == '\r';
        const bool isPlain = (c > ' ' && c <= '~' && c != '=') || (c == ' ' && !endsLine);
        const QByteArray sign = isPlain ? QByteArray(1, c) : '=' + QByteArray(1, c).toHex().toUpper();
        if (column + sign.size() > longest) {
            quoted += "=\r\n";
            column = 0;
        }
        quoted += sign;
        column += int(sign.size());
    }
    return quoted;
}

/// The name twice: in letters that every mail program reads, and exactly.
QByteArray disposition(const QString& fileName) {
    static const QRegularExpression unusual("[^A-Za-z0-9._-]");
    return "Content-Disposition: attachment; filename=\"" + QString(fileName).replace(unusual, "_").toLatin1() +
           "\"; filename*=UTF-8''" + QUrl::toPercentEncoding(fileName);
}

curl_mimepart* addPart(curl_mime* mime, const QByteArray& content, const char* type, const char* encoding) {
    curl_mimepart* part = curl_mime_addpart(mime);
    curl_mime_data(part, content.constData(), size_t(content.size()));
    curl_mime_type(part, type);
    curl_mime_encoder(part, encoding);
    return part;
}

/// The text and its attachments; libcurl makes every such mail one of several parts.
Mime partsOf(const Mail& mail, CURL* curl) {
    Mime mime(curl_mime_init(curl));
    addPart(mime.get(), bodyOf(mail), "text/plain; charset=utf-8", "quoted-printable");
    for (const EmailAttachment& file : mail.attachments) {
        curl_mimepart* part = addPart(mime.get(), file.bytes, file.type, "base64");
        TextList headers;
        headers.append(disposition(file.fileName));
        curl_mime_headers(part, headers.release(), true);
    }
    return mime;
}

/// A mail that is only text, as the server gets it.
struct PlainMail {
    explicit PlainMail(const Mail& mail)
        : text(headersOf(mail).join("\r\n") +
               "\r\nMIME-Version: 1.0\r\nContent-Type: text/plain; charset=utf-8\r\n"
               "Content-Transfer-Encoding: quoted-printable\r\n\r\n" +
               quotedPrintable(bodyOf(mail)) + "\r\n") {}

    static size_t read(char* to, size_t size, size_t count, void* mail) {
        auto* self = static_cast<PlainMail*>(mail);
        const QByteArray next = self->text.mid(self->sent, qsizetype(size * count));
        std::ranges::copy(next, to);
        self->sent += next.size();
        return size_t(next.size());
    }

    QByteArray text;
    qsizetype sent = 0;
};

/// The last reply in which the server said no.
struct Refusal {
    bool takesContent = false;  ///< it asked for the mail itself
    int code = 0;
    QStringList lines;
    bool complete = true;

    bool temporary() const { return code >= 400 && code < 500; }
    void read(const QByteArray& line) {
        takesContent = takesContent || line.startsWith("354");
        if (line.left(3).toInt() < 400) return;
        code = line.left(3).toInt();
        if (complete) lines.clear();
        lines += QString::fromUtf8(line.mid(4)).simplified();
        complete = line.size() < 4 || line[3] != '-';
    }
};

size_t readReply(const char* line, size_t size, size_t count, void* refusal) {
    static_cast<Refusal*>(refusal)->read(QByteArray(line, qsizetype(size * count)));
    return size * count;
}

/// Its path is how the client names itself. libcurl would take the PC's own name, and many servers refuse "THEKE_1" or "Büro".
Address addressOf(const SmtpServer& server) {
    constexpr char someClient[] = "/%5B127.0.0.1%5D";
    Address address(curl_url());
    const bool valid = !curl_url_set(address.get(), CURLUPART_SCHEME, server.directTls ? "smtps" : "smtp", 0) &&
                       !curl_url_set(address.get(), CURLUPART_HOST, server.host.toUtf8().constData(), 0) &&
                       !curl_url_set(address.get(), CURLUPART_PORT, QByteArray::number(server.port).constData(), 0) &&
                       !curl_url_set(address.get(), CURLUPART_PATH, someClient, 0);
    return valid ? std::move(address) : nullptr;
}

MailError errorOf(CURLcode result, const Refusal& refusal, const char* details) {
    const QString text = !refusal.lines.isEmpty() ? refusal.lines.join(' ')
                         : *details               ? QString::fromUtf8(details)
                                                  : QString::fromUtf8(curl_easy_strerror(result));
    const bool isUnanswered = refusal.takesContent && refusal.lines.isEmpty() && result != CURLE_SEND_ERROR;
    if (isUnanswered) return {MailError::unanswered, text};
    switch (result) {
        case CURLE_PEER_FAILED_VERIFICATION:
            return {MailError::notTrusted, text};
        case CURLE_USE_SSL_FAILED:
        case CURLE_SSL_CONNECT_ERROR:
            return {MailError::notSecure, text};
        case CURLE_LOGIN_DENIED:
            // Not the server's own words: some repeat what they were told.
            return {refusal.temporary() ? MailError::refusedForNow : MailError::loginRefused,
                    QString::fromUtf8(curl_easy_strerror(result))};
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_CONNECT:
        case CURLE_OPERATION_TIMEDOUT:
            return {MailError::unreachable, text};
        case CURLE_SEND_ERROR:
        case CURLE_RECV_ERROR:
        case CURLE_GOT_NOTHING:
            if (refusal.lines.isEmpty()) return {MailError::unreachable, text};
            [[fallthrough]];
        default:
            return {refusal.temporary() ? MailError::refusedForNow : MailError::refused, text};
    }
}

void limitWaits(CURL* curl) {
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, 20L);
    curl_easy_setopt(curl, CURLOPT_SERVER_RESPONSE_TIMEOUT, 60L);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, 60L);
}

void logIn(CURL* curl, const SmtpServer& server) {
    curl_easy_setopt(curl, CURLOPT_USERNAME, server.user.toUtf8().constData());
    curl_easy_setopt(curl, CURLOPT_PASSWORD, server.password.toUtf8().constData());
    // The two ways that every server has. Others, tried first, fail where a server offers them without serving them.
    curl_easy_setopt(curl, CURLOPT_LOGIN_OPTIONS, "AUTH=PLAIN;AUTH=LOGIN");
}

/// libcurl ends the connection with a QUIT and waits up to a minute for its answer, which changes nothing.
void sayGoodbye(CURL* curl) {
    curl_socket_t socket = CURL_SOCKET_BAD;
    curl_easy_getinfo(curl, CURLINFO_ACTIVESOCKET, &socket);
    constexpr int reading = 0;  // SHUT_RD, SD_RECEIVE
    if (socket != CURL_SOCKET_BAD) shutdown(socket, reading);
}

/// Runs in a worker; throws a MailError.
void deliver(const Mail& mail, const SmtpServer& server, const QByteArray& authorities) {
    const curl::Transfer curl = curl::newTransfer(authorities);
    if (!curl) throw MailError(MailError::refused, "The mail client could not start");
    const Address address = addressOf(server);
    if (!address) throw MailError(MailError::unreachable, "Invalid server name or port");

    Refusal refusal;
    char details[CURL_ERROR_SIZE] = "";
    TextList headers, recipients;
    for (const QByteArray& header : headersOf(mail)) headers.append(header);
    const Mime parts = partsOf(mail, curl.get());
    PlainMail plain(mail);
    recipients.append('<' + mail.to.toUtf8() + '>');

    curl_easy_setopt(curl.get(), CURLOPT_CURLU, address.get());
    curl_easy_setopt(curl.get(), CURLOPT_ERRORBUFFER, details);
    curl_easy_setopt(curl.get(), CURLOPT_HEADERFUNCTION, readReply);
    curl_easy_setopt(curl.get(), CURLOPT_HEADERDATA, &refusal);
    limitWaits(curl.get());
    curl_easy_setopt(curl.get(), CURLOPT_USE_SSL, long(CURLUSESSL_ALL));
    logIn(curl.get(), server);
    curl_easy_setopt(curl.get(), CURLOPT_MAIL_FROM, ('<' + mail.from.toUtf8() + '>').constData());
    curl_easy_setopt(curl.get(), CURLOPT_MAIL_RCPT, recipients.get());
    if (mail.attachments.isEmpty()) {
        curl_easy_setopt(curl.get(), CURLOPT_UPLOAD, 1L);
        curl_easy_setopt(curl.get(), CURLOPT_READFUNCTION, PlainMail::read);
        curl_easy_setopt(curl.get(), CURLOPT_READDATA, &plain);
    } else {
        curl_easy_setopt(curl.get(), CURLOPT_HTTPHEADER, headers.get());
        curl_easy_setopt(curl.get(), CURLOPT_MIMEPOST, parts.get());
    }

    const CURLcode result = curl_easy_perform(curl.get());
    sayGoodbye(curl.get());
    if (result != CURLE_OK) throw errorOf(result, refusal, details);
}

MailClient* replacement = nullptr;

}  // namespace

MailClient& mailClient() {
    static SmtpClient real;
    return replacement ? *replacement : real;
}

void setMailClient(MailClient* client) { replacement = client; }

QCoro::Task<> SmtpClient::send(Mail mail, SmtpServer server) {
    co_await onWorker([=, authorities = m_authorities] { deliver(mail, server, authorities); }, curl::threads());
}
