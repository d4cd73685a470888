#pragma once
#include <QByteArray>
#include <QCoroTask>
#include <QList>
#include <QUrl>
#include <chrono>
#include <stdexcept>
#include <utility>

struct HttpRequest {
    QByteArray method = "GET";
    QUrl url;
    QList<std::pair<QByteArray, QByteArray>> headers = {};
    QByteArray body = {};
    std::chrono::milliseconds connectWithin = std::chrono::seconds(10);
    std::chrono::milliseconds answerWithin = std::chrono::seconds(20);  ///< from the connection to the answer's head
    std::chrono::milliseconds bodyWithin = std::chrono::seconds(20);
    qsizetype largestAnswer = 32 << 20;  ///< in bytes, unpacked
};

struct HttpAnswer {
    int status = 0;
    QByteArray body = {};
};

/// The service could not be talked to. An answer with an error status is no HttpError.
class HttpError : public std::runtime_error {
public:
    enum Kind { network, timeout, notSecure };
    HttpError(Kind kind, const QString& text, bool handedOver = false)
        : std::runtime_error(text.toStdString()), kind(kind), handedOver(handedOver) {}
    Kind kind;
    bool handedOver;  ///< the whole request went out: the service may have done what it asks for
};

/// Talks to the services on the internet. A test sets its own with setHttpClient.
class HttpClient {
public:
    virtual ~HttpClient() = default;
    /// The answer, whatever its status; throws an HttpError.
    virtual QCoro::Task<HttpAnswer> send(HttpRequest request) = 0;
};

HttpClient& httpClient();
/// The client stays the caller's; nullptr brings the real one back.
void setHttpClient(HttpClient* client);

/// Every request has a connection of its own and goes out once. Only a GET follows redirects,
/// and the caller's headers, which may hold a key, never reach another host.
class NetworkHttpClient : public HttpClient {
public:
    /// Trusts the given authorities (PEM) in place of the system's.
    explicit NetworkHttpClient(QByteArray authorities = {}) : m_authorities(std::move(authorities)) {}
    QCoro::Task<HttpAnswer> send(HttpRequest request) override;

private:
    QByteArray m_authorities;
};
