#pragma once
#include <QThreadPool>
#include <boost/json.hpp>

#include "ui/pages.h"

namespace ui {

/// What this computer remembers of its own screens, in a small file beside the data file.
/// Other PCs of the shop have their own.
class UiPrefs {
public:
    void load(const QString& folder);

    bool sidebarHidden() const { return m_sidebarHidden; }
    bool detailsHidden() const { return m_detailsHidden; }            ///< the details beside the list of jobs
    const QString& backupCopyDir() const { return m_backupCopyDir; }  ///< empty: no second copy of the backups
    const QString& readOfCopy() const { return m_readOfCopy; }  ///< the last file with unsaved work that the user was told of
    std::optional<bool> scannerForUs() const { return m_scannerForUs; }  ///< the scanner types for a US keyboard; none: not known
    // These save at once.
    void setSidebarHidden(bool hidden);
    void setDetailsHidden(bool hidden);
    void setBackupCopyDir(const QString& folder);
    void setReadOfCopy(const QString& file);
    void setScannerForUs(bool isForUs);

    // Where the user is, and where the next start begins; saved when the program ends.
    Destination destination = Destination::today;
    QByteArray windowPlace;
    QByteArray meterWindow, cameraWindow;  ///< places of the bench's own windows
    bool benchOnTop = false;               ///< these stay above all others
    QStringList mirroredBoards;  ///< board files that are shown the other way round, by name

    void save();
    void waitUntilSaved() { m_writer.waitForDone(); }

    template <class Listener>
    void onChange(const QObject* owner, Listener listener) {
        QObject::connect(&m_notifier, &ChangeNotifier::changed, owner, std::move(listener));
    }

private:
    void read(const boost::json::object& prefs);
    void changed();

    QString m_file;  ///< none before load(): then nothing is saved
    bool m_sidebarHidden = false, m_detailsHidden = false;
    QString m_backupCopyDir, m_readOfCopy;
    std::optional<bool> m_scannerForUs;
    ChangeNotifier m_notifier;
    QThreadPool m_writer;  ///< one thread, so that the last change is written last
};

UiPrefs& uiPrefs();

/// Whether the window is wide enough for the sidebar to have a place of its own.
bool hasRoomForSidebar(const QWidget* page);
/// Whether it stands there. It offers to check in a device; without it the pages do.
inline bool hasSidebar(const QWidget* page) { return hasRoomForSidebar(page) && !uiPrefs().sidebarHidden(); }

}  // namespace ui
