#include <QCoroFuture>
#include <QDir>
#include <QPromise>
#include <QtConcurrentRun>

#include "store/app_store.h"
#include "store/auto_backup_runner.h"
#include "store/data_folder.h"
#include "l10n/l10n.h"
#include "models/format.h"

using std::chrono::seconds;

/// One save of the whole data file. The UI thread makes it and lets go of it; a worker runs it in between.
struct AppStore::Save {
    // What the worker needs ...
    const QString path, temporary;
    const ShopData data;     ///< as it was when the save began
    const quint64 revision;  ///< how many changes it holds
    const QString lastWriteId;
    const bool mustSetAside;
    const QStringList mediaToDelete;
    // ... and what it found.
    std::optional<DateTime> fileTime;
    bool changedElsewhere = false;
    bool written = false;
    QString error;

    QPromise<void> done{};

    void run() {
        try {
            if (mustSetAside)
                setAside(path);
            else if (isChangedElsewhere()) {
                changedElsewhere = true;
                return;
            }
            saveDataFile(path, data, temporary);
            written = true;
            for (const QString& file : mediaToDelete) QFile::remove(file);
            fileTime = fileTimeOf(path);
        } catch (const std::exception& failure) {
            if (!written) error = QString::fromUtf8(failure.what());
        }
    }

    /// Somebody else replaced the file since we last read or wrote it.
    bool isChangedElsewhere() const {
        const auto now = fileTimeOf(path);
        if (!now || (fileTime && *now <= *fileTime + seconds(2))) return false;
        return lastWriteId.isEmpty() || loadDataFile(path).data.value_or(ShopData()).writeId != lastWriteId;
    }
};

AppStore::AppStore(const QString& dataFile, const QString& mediaDir)
    : m_dataPath(dataFile), m_mediaDir(mediaDir), m_session(newId()) {
    m_data.device = "this computer";
    Fmt::setSettings(&m_data.settings);
    m_files.setMaxThreadCount(1);
    m_saveTimer.setSingleShot(true);
    m_saveTimer.setInterval(400);
    QObject::connect(&m_saveTimer, &QTimer::timeout, &m_notifier, [this] { startSave(); });
    m_heartbeat.setInterval(seconds(60));
    QObject::connect(&m_heartbeat, &QTimer::timeout, &m_notifier, [this] { checkLock(); });
}

AppStore::~AppStore() {
    *m_gone = true;
    if (&Fmt::settings() == &m_data.settings) Fmt::setSettings(nullptr);
}

void AppStore::changed(bool data) {
    if (data) m_data.savedAt = DateTime::now();
    ++m_revision;
    saveSoon();
    emit m_notifier.changed();
}

void AppStore::updateSettings(const std::function<void(AppSettings&)>& edit) {
    edit(m_data.settings);
    changed();
}

void AppStore::saveQuietly(const std::function<void(AppSettings&)>& edit) {
    edit(m_data.settings);
    changed(false);
}

QString AppStore::lastError() const {
    return m_lastError.text ? tr(m_lastError.text, {{"error", m_lastError.error}}) : QString();
}

void AppStore::saveSoon() {
    if (canSave() && m_savedRevision < m_revision) m_saveTimer.start();
}

void AppStore::startSave() {
    m_saveTimer.stop();
    if (!canSave()) return;
    if (m_save) {
        m_saveAgain = true;
        return;
    }
    const QString lastWriteId = m_data.writeId;
    m_data.writeId = m_session + ":" + QString::number(++m_writes);
    m_save.reset(new Save{.path = m_dataPath,
                          .temporary = m_dataPath + "." + m_session + ".tmp",
                          .data = m_data,
                          .revision = m_revision,
                          .lastWriteId = lastWriteId,
                          .mustSetAside = m_mustSetAside,
                          .mediaToDelete = m_archiving.isFinished() ? std::exchange(m_mediaToDelete, {}) : QStringList(),
                          .fileTime = m_fileTime});
    m_save->done.start();
    m_files.start([this, save = m_save.get()] {
        save->run();
        QMetaObject::invokeMethod(&m_notifier, [this] { finishSave(); }, Qt::QueuedConnection);
    });
}

void AppStore::finishSave() {
    const std::unique_ptr<Save> save = std::move(m_save);
    if (save->written) {
        m_savedRevision = save->revision;
        if (save->fileTime) m_fileTime = save->fileTime;
        m_mustSetAside = false;
        m_saveFailed = false;
        m_lastError = {};
    } else {
        m_mediaToDelete = save->mediaToDelete + m_mediaToDelete;
        if (save->changedElsewhere)
            m_changedElsewhere = true;
        else
            noteSaveFailure(save->error);
        emit m_notifier.changed();
    }
    if (std::exchange(m_saveAgain, false)) startSave();
    save->done.finish();
}

void AppStore::noteSaveFailure(const QString& error) {
    m_saveFailed = true;
    ++m_saveFailures;
    m_lastError = {TL_TEXT("Could not save: {error}"), error};
    qWarning("store: could not save: %s", qUtf8Printable(error));
}

QCoro::Task<> AppStore::savingEnds() {
    const auto here = alive();
    while (here && m_save) co_await m_save->done.future();
}

QCoro::Task<bool> AppStore::flush() {
    const auto here = alive();
    const quint64 wanted = m_revision;
    for (quint64 tried = 0; tried < wanted && m_savedRevision < wanted && canSave();) {
        if (!m_save) startSave();
        tried = m_save->revision;
        co_await m_save->done.future();
        if (!here) co_return false;
    }
    co_return canSave() && m_savedRevision >= wanted;
}

QCoro::Task<bool> AppStore::load() {
    const auto here = alive();
    ++m_loading;
    // Behind a pointer, so that the worker never holds the last handle on a record.
    const auto loaded = co_await QtConcurrent::run(
        &m_files, [path = m_dataPath] { return std::make_shared<LoadedData>(loadDataFile(path, OnFailure::SetAside)); });
    if (!here) co_return false;
    --m_loading;

    if (!loaded->error.isEmpty()) {
        noteLoadFailure(*loaded);
        co_return false;
    }
    m_fileTime = loaded->fileTime;
    if (!loaded->data) co_return true;  // without a file, what is in memory is all there is
    apply(std::move(*loaded->data));
    m_savedRevision = m_revision;
    m_saveTimer.stop();
    m_mediaToDelete.clear();
    co_return true;
}

void AppStore::noteLoadFailure(const LoadedData& loaded) {
    m_lastError = {TL_TEXT("Data file could not be read and was set aside: {error}"), loaded.error};
    const bool opening = !m_fileTime;
    if (!loaded.asideError.isEmpty()) {
        m_mustSetAside = opening;
        noteSaveFailure(loaded.asideError);
    } else if (opening) {
        m_fileTime = loaded.fileTime;  // with its copy beside it, the file may be replaced
    }
    saveSoon();
}

QCoro::Task<QString> AppStore::reload(QString keepUnsavedIn) {
    const auto here = alive();
    co_await savingEnds();
    if (!here) co_return {};
    m_saveTimer.stop();

    QString kept;
    if (m_changedElsewhere && !keepUnsavedIn.isEmpty()) kept = co_await keepAll(keepUnsavedIn, "tinkerloft-not-saved-");
    // While the file cannot be read, what is in memory must not replace it.
    if (here && co_await load() && here) m_changedElsewhere = false;
    if (!here) co_return kept;
    saveSoon();
    emit m_notifier.changed();
    co_return kept;
}
