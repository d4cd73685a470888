#pragma once
#include <QSslServer>
#include <QSslSocket>

#include "messaging/http_client.h"
#include "support/patience.h"
#include "support/test_certificate.h"

/// An HTTPS server that gives one prepared answer and keeps what it was sent.
class HttpTestServer : public QSslServer {
public:
    HttpTestServer() {
        setSslConfiguration(TestCertificate::forLocalhost().serverSide());
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::pendingConnectionAvailable, this, [this] {
            QTcpSocket* socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, this, [this, socket] { read(socket); });
        });
    }

    /// Sent as soon as a request is complete; empty leaves the client waiting.
    QByteArray answer = "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\n{}";
    bool losesAnswers = false;  ///< hangs up in place of answering
    QByteArray request;         ///< all that was sent
    int requests = 0;
    Patience patience;

    QByteArray body() const { return request.mid(request.indexOf("\r\n\r\n") + 4); }
    static QByteArray answerWith(const QByteArray& status, const QByteArray& body) {
        return "HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
    }

private:
    void read(QTcpSocket* socket) {
        request += socket->readAll();
        const qsizetype length = request.toLower().indexOf("content-length: ");
        const qsizetype announced =
            length < 0 ? 0 : request.mid(length + 16, request.indexOf('\r', length) - length - 16).toInt();
        if (!request.contains("\r\n\r\n") || body().size() < announced || answer.isEmpty()) return;
        ++requests;
        patience.answer([this, socket = QPointer(socket)] {
            if (!socket) return;
            if (!losesAnswers) socket->write(answer);
            socket->disconnectFromHost();
        });
    }
};

/// The real client, except that every service is found at the test's server.
class RedirectedHttpClient : public HttpClient {
public:
    explicit RedirectedHttpClient(const HttpTestServer& server) : m_port(server.serverPort()) { setHttpClient(this); }
    ~RedirectedHttpClient() override { setHttpClient(nullptr); }

    QCoro::Task<HttpAnswer> send(HttpRequest request) override {
        asked = request.url;
        request.url.setHost("localhost");
        request.url.setPort(m_port);
        return m_real.send(request);
    }

    QUrl asked;

private:
    NetworkHttpClient m_real{TestCertificate::forLocalhost().certificate.toPem()};
    int m_port;
};
