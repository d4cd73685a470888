#pragma once
#include <QSslSocket>
#include <QTcpServer>

#include "support/patience.h"
#include "support/test_certificate.h"

/// A mail server that speaks SMTP as real ones do and keeps what it was told.
class SmtpTestServer : public QTcpServer {
public:
    enum Security { none, startTls, directTls };

    explicit SmtpTestServer(Security security) : m_security(security) { listen(QHostAddress::LocalHost); }

    QByteArray loginReply = "235 2.7.0 Welcome";
    QByteArray recipientReply = "250 2.1.5 Ok";
    QByteArray hangsUpAt;  ///< this line of a message
    bool ignoresGoodbyes = false;

    QByteArray inTheClear;     ///< everything that arrived before the encryption
    QByteArrayList encrypted;  ///< the commands that arrived after it
    QByteArray message;
    Patience patience;  ///< at the end of a message

protected:
    void incomingConnection(qintptr handle) override {
        auto* socket = new QSslSocket(this);
        socket->setSocketDescriptor(handle);
        socket->setSslConfiguration(TestCertificate::forLocalhost().serverSide());
        connect(socket, &QSslSocket::readyRead, this, [this, socket] {
            while (socket->canReadLine()) read(socket->readLine(), socket);
        });
        if (m_security == directTls) {
            connect(socket, &QSslSocket::encrypted, this, [socket] { reply(socket, "220 localhost ready"); });
            socket->startServerEncryption();
        } else {
            reply(socket, "220 localhost ready");
        }
    }

private:
    static void reply(QSslSocket* socket, const QByteArray& text) {
        socket->write(text + "\r\n");
        socket->flush();
    }

    void read(const QByteArray& line, QSslSocket* socket) {
        if (m_readingMessage) return readMessage(line, socket);
        const QByteArray command = line.trimmed();
        if (socket->isEncrypted())
            encrypted += command;
        else
            inTheClear += line;
        const QByteArray verb = command.split(' ').first().toUpper();
        if (verb == "EHLO") return reply(socket, "250-localhost\r\n" + extensions(socket));
        if (verb == "STARTTLS") {
            reply(socket, "220 2.0.0 Go ahead");
            return socket->startServerEncryption();
        }
        if (verb == "AUTH" || std::exchange(m_loggingIn, false)) {
            m_loggingIn = command == "AUTH PLAIN";
            return reply(socket, m_loggingIn ? "334 " : loginReply);
        }
        if (verb == "RCPT") return reply(socket, recipientReply);
        if (verb == "DATA") {
            m_readingMessage = true;
            return reply(socket, "354 End with a dot");
        }
        if (verb == "QUIT" && ignoresGoodbyes) return;
        reply(socket, verb == "QUIT" ? "221 2.0.0 Bye" : "250 2.0.0 Ok");
    }

    void readMessage(const QByteArray& line, QSslSocket* socket) {
        if (line.trimmed() == hangsUpAt && !hangsUpAt.isEmpty()) return socket->abort();
        if (line != ".\r\n") {
            message += line.startsWith('.') ? line.mid(1) : line;
            return;
        }
        m_readingMessage = false;
        patience.answer([socket = QPointer(socket)] {
            if (socket) reply(socket, "250 2.0.0 Queued");
        });
    }

    // Like a careless server, it offers the login before the encryption too.
    QByteArray extensions(QSslSocket* socket) const {
        const bool offersTls = m_security == startTls && !socket->isEncrypted();
        return QByteArray(offersTls ? "250-STARTTLS\r\n" : "") + "250 AUTH PLAIN LOGIN";
    }

    Security m_security;
    bool m_loggingIn = false;  ///< the next line is the login
    bool m_readingMessage = false;
};
