#include <QDir>
#include <QScopeGuard>

#include "l10n/l10n.h"
#include "rules/pins.h"
#include "store/app_store.h"
#include "store/media_name.h"
#include "util/files.h"
#include "util/worker.h"

namespace {

bool isLetterOrDigit(QChar c) { return c.isLetterOrNumber() && c < u'\x80'; }
bool isWordCharacter(QChar c) { return isLetterOrDigit(c) || c == u'_' || c == u'-'; }

QString only(bool (*wanted)(QChar), QString text) {
    return text.removeIf([=](QChar c) { return !wanted(c); });
}

constexpr qsizetype kMostOnMember = 64 * 1024 * 1024;  // larger ones don't get to the main computer

QString newMediaName(const QString& kind, const QString& extension) {
    const QString ending = only(isLetterOrDigit, extension).toLower();
    // The kind may hold the id of a record that came from elsewhere.
    return only(isWordCharacter, kind).left(100) + "_" + newId() + "." +
           (ending.isEmpty() || ending.size() > 10 ? QString("bin") : ending);
}

}  // namespace

bool isSafeMediaName(const QString& name) {
    const auto allowed = [](QChar c) { return isWordCharacter(c) || c == u'.'; };
    return !name.isEmpty() && name.size() <= 160 && !name.startsWith(u'.') && std::all_of(name.begin(), name.end(), allowed) &&
           safeFileName(name) == name;  // Windows refuses con.jpg and a full stop at the end
}

QString AppStore::mediaFile(const QString& name) const {
    return QDir(m_mediaDir).filePath(isSafeMediaName(name) ? name : "_invalid_name");
}

QCoro::Task<QString> AppStore::saveMedia(QByteArray bytes, QString kind, QString extension) {
    requireWritable();
    if (m_memberClient && bytes.size() > kMostOnMember)
        throw ShopError(tr("This file is too large for this device. Add it on the main computer."));
    const QString name = newMediaName(kind, extension);
    co_await onWorker([bytes, folder = m_mediaDir, path = mediaFile(name)] {
        QDir().mkpath(folder);
        writeFile(path, bytes);
    });
    co_return name;
}

QCoro::Task<> AppStore::saveMediaFor(std::function<bool(const QString& file)> keep, QByteArray bytes, QString kind,
                                     QString extension) {
    const auto here = alive();
    const QString person = m_signedIn;
    const QString file = co_await saveMedia(bytes, kind, extension);
    if (!here) co_return;
    auto refused = qScopeGuard([&] { dropMedia({file}); });
    bool isKept = false;
    doAs(person, [&] { isKept = keep(file); });
    if (!isKept) throw std::invalid_argument("The record was deleted meanwhile");
    refused.dismiss();
}

void AppStore::dropMedia(const QStringList& names) {
    if (names.isEmpty()) return;
    m_media.follow(m_data, m_mediaToDelete);
    for (const QString& name : names)
        if (isSafeMediaName(name) && !m_media.contains(name)) m_mediaToDelete << name;
}

void AppStore::keepMedia(const QStringList& names) {
    m_mediaToDelete.removeIf([&](const QString& name) { return names.contains(name); });
}

QString AppStore::logo() const { return settings().logoFile.isEmpty() ? QString() : mediaFile(settings().logoFile); }

QCoro::Task<> AppStore::setLogo(QByteArray bytes, QString extension, double aspect) {
    require(Permission::prices);
    const auto here = alive();
    const QString name = co_await saveMedia(bytes, "logo", extension);
    if (!here) co_return;
    m_data.settings.logoFile = name;
    m_data.settings.logoAspect = aspect > 0 ? aspect : 1;
    log(tr("Logo for documents changed"));
    changed();
}

void AppStore::removeLogo() {
    require(Permission::prices);
    if (settings().logoFile.isEmpty()) return;
    m_data.settings.logoFile.clear();
    log(tr("Logo for documents removed"));
    changed();
}

QString AppStore::ensureDisplayToken() {
    if (settings().displayToken.size() < 16) newDisplayToken();
    return settings().displayToken;
}

void AppStore::newDisplayToken() {
    updateSettings([](AppSettings& settings) { settings.displayToken = randomCode(20).toLower(); });
}
