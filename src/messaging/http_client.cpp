#include "messaging/http_client.h"

#include <QCoroNetworkReply>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QScopedPointer>
#include <QSslConfiguration>
#include <QTimer>
#include <memory>

namespace {

HttpClient* replacement = nullptr;

QNetworkRequest prepared(const HttpRequest& request, const QList<QSslCertificate>& authorities) {
    QNetworkRequest prepared(request.url);
    for (const auto& [name, value] : request.headers) prepared.setRawHeader(name, value);
    // A redirected POST would carry its key to a host that the shop never chose.
    prepared.setAttribute(QNetworkRequest::RedirectPolicyAttribute, request.method == "GET"
                                                                        ? QNetworkRequest::NoLessSafeRedirectPolicy
                                                                        : QNetworkRequest::ManualRedirectPolicy);
    if (!authorities.isEmpty()) {
        QSslConfiguration tls = QSslConfiguration::defaultConfiguration();
        tls.addCaCertificates(authorities);
        prepared.setSslConfiguration(tls);
    }
    return prepared;
}

/// Gives the connection, the head and the body of the answer a limit each.
void limitWaits(QNetworkReply* reply, const HttpRequest& request) {
    auto* timer = new QTimer(reply);
    timer->setSingleShot(true);
    QObject::connect(timer, &QTimer::timeout, reply, &QNetworkReply::abort);
    const auto answerNext = [timer, limit = request.answerWithin] { timer->start(limit); };
    QObject::connect(reply, &QNetworkReply::encrypted, timer, answerNext);
    QObject::connect(reply, &QNetworkReply::requestSent, timer, answerNext);
    QObject::connect(reply, &QNetworkReply::metaDataChanged, timer, [timer, limit = request.bodyWithin] { timer->start(limit); });
    timer->start(request.connectWithin);
}

/// Qt reports answers with an error status as errors too; those are answers here.
bool gotAnswer(const QNetworkReply& reply) {
    const auto error = reply.error();
    const bool broken = error != QNetworkReply::NoError && error < QNetworkReply::ContentAccessDenied;
    return !broken && error != QNetworkReply::ProtocolFailure &&
           reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid();
}

HttpError errorOf(const QNetworkReply& reply) {
    // The reply's own text may name the whole address, which can hold an account.
    const QString text = QString("%1: network error %2").arg(reply.url().host()).arg(reply.error());
    switch (reply.error()) {
        case QNetworkReply::OperationCanceledError:
        case QNetworkReply::TimeoutError:
            return {HttpError::timeout, text};
        case QNetworkReply::SslHandshakeFailedError:
            return {HttpError::notSecure, text};
        default:
            return {HttpError::network, text};
    }
}

}  // namespace

HttpClient& httpClient() {
    static NetworkHttpClient real;
    return replacement ? *replacement : real;
}

void setHttpClient(HttpClient* client) { replacement = client; }

QCoro::Task<HttpAnswer> NetworkHttpClient::send(HttpRequest request) {
    // Deleted later, because the wait below ends inside a signal of the reply.
    const std::unique_ptr<QNetworkAccessManager, QScopedPointerDeleteLater> manager(new QNetworkAccessManager);
    QNetworkReply* reply = manager->sendCustomRequest(prepared(request, m_authorities), request.method, request.body);
    limitWaits(reply, request);
    co_await qCoro(reply).waitForFinished();
    if (!gotAnswer(*reply)) throw errorOf(*reply);
    co_return HttpAnswer{reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(), reply->readAll()};
}
