#pragma once
#include <QCoroTask>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <functional>
#include <optional>

#include "link/web_request.h"

constexpr qint64 kMostMediaFile = 64 * 1024 * 1024;
constexpr qint64 kMostMediaBytes = kMostMediaFile + 28;  ///< sealed

/// Gives the key of a member by its id, or none.
using MediaKeys = std::function<QByteArray(const QString&)>;

/// Answers a member that fetches a photo, signature or other file of the shop's records, or brings one. No file is ever
/// replaced. `brought` is told of each new one.
QCoro::Task<WebAnswer> answerMediaRequest(QString mediaDir, MediaKeys keyOf, WebRequest request,
                                          std::function<void(const QString& pcId, const QString& name)> brought);
/// Whether the head alone is that of a member's request, so that its body is worth reading.
bool maySendMedia(const MediaKeys& keyOf, const WebRequest& head);

/// Where a member finds the main computer's files, and how it shows who it is.
struct MediaSource {
    QString address;
    int port = 0;
    QString pcId;
    QByteArray key;
    qint64 time = 0;  ///< the main computer's, in seconds
};

/// A member's way to those files. The disk may refuse with a FileError, and what was changed on the way is a LinkAuthError.
class MediaClient {
public:
    MediaClient() { m_network.setProxy(QNetworkProxy::NoProxy); }

    enum class Outcome { done, refused, unreachable };

    QCoro::Task<Outcome> upload(QString path, MediaSource to);
    /// Refused: the main computer doesn't have it.
    QCoro::Task<Outcome> fetch(QString path, MediaSource from);
    void giveUp();  ///< whatever is under way is unreachable, and nothing goes over an old connection any more

private:
    QCoro::Task<std::optional<WebAnswer>> send(QByteArray method, QString path, QByteArray hash, QByteArray body, MediaSource to);

    QNetworkAccessManager m_network;
};
