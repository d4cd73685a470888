#include "link/media_exchange.h"

#include <QDir>
#include <QFileInfo>
#include <QNetworkReply>
#include <QPointer>
#include <QUrl>

#include "link/crypto.h"
#include "link/pause.h"
#include "link/protocol.h"
#include "store/media_name.h"
#include "util/files.h"
#include "util/worker.h"

namespace {

constexpr QByteArrayView kPrefix("/media/");

/// False when there is one of this name, which has the same content: no media name is used twice. Throws when it could not
/// be written: whoever brings it tries again then.
bool addFile(const QString& path, const QByteArray& content) {
    if (QFile::exists(path)) return false;
    QDir().mkpath(QFileInfo(path).path());
    writeFile(path, content);
    return true;
}

std::optional<QByteArray> contentOf(const QString& path) {
    QFile file(path);
    if (!file.exists()) return {};
    if (!file.open(QFile::ReadOnly)) throw FileError(path, file.errorString());
    return file.readAll();
}

}  // namespace

static QString nameIn(const WebRequest& request) {
    return QString::fromUtf8(QByteArray::fromPercentEncoding(request.path.mid(kPrefix.size())));
}

bool maySendMedia(const MediaKeys& keyOf, const WebRequest& head) {
    bool isTime = false;
    const qint64 time = head.headers.value("x-tl-time").toLongLong(&isTime);
    const qint64 now = nowInMillis() / 1000, mostOff = kMostClockError.count();
    return isSafeMediaName(nameIn(head)) && !keyOf(QString::fromUtf8(head.headers.value("x-tl-device"))).isEmpty() && isTime &&
           time >= now - mostOff && time <= now + mostOff;
}

QCoro::Task<WebAnswer> answerMediaRequest(QString mediaDir, MediaKeys keyOf, WebRequest request,
                                          std::function<void(const QString& pcId, const QString& name)> brought) {
    const bool brings = request.method == "PUT";
    if (!brings && request.method != "GET") co_return {.status = 405};
    if (!maySendMedia(keyOf, request)) co_return {.status = 403};  // it may have been removed since the head came

    const QString name = nameIn(request);
    const QString pcId = QString::fromUtf8(request.headers.value("x-tl-device"));
    const QByteArray key = keyOf(pcId);
    const qint64 time = request.headers.value("x-tl-time").toLongLong();
    WebAnswer answer = co_await onWorker([=, path = QDir(mediaDir).filePath(name)]() -> WebAnswer {
        try {
            const QByteArray plain = brings ? openBytes(key, request.body) : QByteArray();
            const QByteArray token = mediaToken(key, request.method, name, time, sha256Hex(plain));
            if (!sameText(token, request.headers.value("x-tl-auth"))) return {.status = 403};
            if (brings && addFile(path, plain)) return {};
            const auto stored = contentOf(path);
            if (brings) return {.status = stored == plain ? 200 : 409};
            if (!stored) return {.status = 404};
            return {.type = "application/octet-stream", .body = sealBytes(key, *stored)};
        } catch (const LinkAuthError&) {
            return {.status = 403};
        }
    });
    if (brings && answer.status == 200) brought(pcId, name);
    co_return std::move(answer);
}

// ---- a member --------------------------------------------------------------------------------

/// The answer; none when the main computer could not be reached.
QCoro::Task<std::optional<WebAnswer>> MediaClient::send(QByteArray method, QString path, QByteArray hash, QByteArray body,
                                                        MediaSource to) {
    const QString name = QFileInfo(path).fileName();
    QUrl url;
    url.setScheme("http");
    url.setHost(to.address);
    url.setPort(to.port);
    url.setPath(kPrefix.toByteArray() + name);
    QNetworkRequest request(url);
    request.setTransferTimeout(20'000);  // without any progress
    request.setRawHeader("x-tl-device", to.pcId.toUtf8());
    request.setRawHeader("x-tl-time", QByteArray::number(to.time));
    request.setRawHeader("x-tl-auth", mediaToken(to.key, method, name, to.time, hash));

    Pause answered;
    const QPointer<QNetworkReply> reply = method == "PUT" ? m_network.put(request, body) : m_network.get(request);
    QObject::connect(reply, &QNetworkReply::finished, reply, [&] { answered.end(); });
    QObject::connect(reply, &QObject::destroyed, [&] { answered.end(); });  // with the client
    co_await answered.wait();
    if (!reply) co_return {};
    reply->disconnect();
    reply->deleteLater();
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status == 0 || (status == 200 && reply->error() != QNetworkReply::NoError)) co_return {};
    co_return std::optional(WebAnswer{.status = status, .body = reply->readAll()});
}

void MediaClient::giveUp() {
    for (QNetworkReply* reply : m_network.findChildren<QNetworkReply*>()) reply->abort();
    m_network.clearConnectionCache();
}

QCoro::Task<MediaClient::Outcome> MediaClient::upload(QString path, MediaSource to) {
    if (QFileInfo(path).size() > kMostMediaFile) co_return Outcome::refused;
    const QPointer<QNetworkAccessManager> here(&m_network);
    const auto [hash, sealed] = co_await onWorker([path, key = to.key]() -> std::pair<QByteArray, QByteArray> {
        const auto content = contentOf(path);
        if (!content) return {};
        return {sha256Hex(*content), sealBytes(key, *content)};
    });
    if (sealed.isEmpty()) co_return Outcome::done;  // it is gone here too
    if (!here) co_return Outcome::unreachable;
    const auto answer = co_await send("PUT", path, hash, sealed, to);
    if (!answer) co_return Outcome::unreachable;
    if (answer->status == 200 || answer->status == 409) co_return Outcome::done;
    qWarning("shop link: upload of %s refused (%d)", qUtf8Printable(QFileInfo(path).fileName()), answer->status);
    co_return Outcome::refused;
}

QCoro::Task<MediaClient::Outcome> MediaClient::fetch(QString path, MediaSource from) {
    const auto answer = co_await send("GET", path, sha256Hex({}), {}, from);
    if (!answer) co_return Outcome::unreachable;
    if (answer->status != 200) co_return Outcome::refused;
    co_await onWorker([path, key = from.key, sealed = answer->body] { addFile(path, openBytes(key, sealed)); });
    co_return Outcome::done;
}
