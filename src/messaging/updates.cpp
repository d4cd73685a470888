#include "messaging/updates.h"

#include <QUrl>
#include <array>

#include "messaging/http_client.h"
#include "models/json_read.h"
#include "util/json.h"

using namespace std::chrono_literals;

QString ownVersion() { return QStringLiteral(TL_VERSION); }
QString makerSite() { return QStringLiteral(TL_MAKER_SITE); }
QString supportAddress() { return "support@" + QUrl(makerSite()).host(); }

namespace {

using Version = std::array<int, 3>;

Version numbersOf(const QString& version) {
    const QStringList pieces = version.section('+', 0, 0).split('.');
    Version numbers{};
    for (qsizetype i = 0; i < std::min<qsizetype>(pieces.size(), 3); ++i) {
        QString digits = pieces[i];
        digits.removeIf([](QChar c) { return c < u'0' || c > u'9'; });
        numbers[size_t(i)] = digits.toInt();
    }
    return numbers;
}

/// The address to open for a download. The feed comes from outside: what it names must be a web page that is safe
/// from changes on the way, never a file or a program.
QString downloadAddress(const boost::json::object& feed) {
    const auto* platforms = feed.if_contains("platforms");
    const auto* address = platforms && platforms->is_object() ? platforms->get_object().if_contains("windows") : nullptr;
    if (models::isMissing(address)) address = feed.if_contains("download");
    const QUrl url(models::text(address), QUrl::StrictMode);
    return url.scheme() == "https" && !url.host().isEmpty() ? url.toString(QUrl::FullyEncoded) : makerSite();
}

}  // namespace

bool isNewer(const QString& version) { return numbersOf(version) > numbersOf(ownVersion()); }
bool isEarlier(const QString& version) { return numbersOf(version) < numbersOf(ownVersion()); }

QCoro::Task<std::optional<UpdateInfo>> findUpdate() {
    try {
        const HttpAnswer answer = co_await httpClient().send(
            {.url = QUrl(makerSite() + "/latest.json"), .connectWithin = 6s, .answerWithin = 8s, .bodyWithin = 8s});
        if (answer.status != 200) co_return std::nullopt;
        const auto feed = parseJson(answer.body.toStdString());
        if (!feed.is_object()) co_return std::nullopt;
        const QString version = models::text(feed.get_object().if_contains("version"));
        if (isNewer(version)) co_return UpdateInfo{version, downloadAddress(feed.get_object())};
    } catch (const std::exception&) {
        // The next start asks again.
    }
    co_return std::nullopt;
}
