#include "ui/frame/desktop.h"

#include <QApplication>
#include <QCryptographicHash>
#include <QDeadlineTimer>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QThread>

#ifdef Q_OS_WIN
#include <windows.h>
#endif

#include "l10n/l10n.h"
#include "messaging/updates.h"

namespace ui {

static const QString kTrayMenu = QStringLiteral("trayMenu");

/// Of the runs on this user's data.
static QString doorName() {
    const QByteArray folder = QStandardPaths::writableLocation(QStandardPaths::AppDataLocation).toUtf8();
    return "tinkerloft-" + QString::fromLatin1(QCryptographicHash::hash(folder, QCryptographicHash::Sha256).toHex().first(16));
}

#ifdef Q_OS_WIN

constexpr auto kAccess = QLocalServer::UserAccessOption;

/// Any number of doors may have the same name there, but only one mutex.
bool Desktop::claimDoor() {
    const HANDLE claim = CreateMutexW(nullptr, FALSE, LPCWSTR(doorName().utf16()));
    const bool isTaken = GetLastError() == ERROR_ALREADY_EXISTS;
    if (claim) m_claim.reset(claim, CloseHandle);
    if (isTaken) m_claim.reset();
    return !isTaken;
}

/// Else its window would only blink in the taskbar.
static void allowForeground() { AllowSetForegroundWindow(ASFW_ANY); }

#else

constexpr auto kAccess = QLocalServer::AbstractNamespaceOption;  // a file would stay when the program is killed

bool Desktop::claimDoor() { return true; }
static void allowForeground() {}

#endif

/// What the run that has the door says once its window came forward: which version it is. Earlier ones only say "open".
static QByteArray answerAtDoor(const QDeadlineTimer& patience) {
    allowForeground();
    QLocalSocket door;
    door.setSocketOptions(QLocalSocket::AbstractNamespaceOption);  // means nothing on Windows
    door.connectToServer(doorName());
    const bool isAnswered =
        door.waitForConnected(int(patience.remainingTime())) && door.waitForReadyRead(int(patience.remainingTime()));
    return isAnswered ? door.readAll() : QByteArray();
}

bool Desktop::takeDoor() {
    const QDeadlineTimer patience(std::chrono::minutes(1));
    m_door.setSocketOptions(kAccess);
    while (!patience.hasExpired()) {
        if (claimDoor() && (m_door.listen(doorName()) || m_door.serverError() != QAbstractSocket::AddressInUseError)) return true;
        if (const QByteArray answer = answerAtDoor(patience); !answer.isEmpty()) {
            m_metEarlier = isEarlier(QString::fromLatin1(answer).section(' ', 1));
            return false;
        }
        QThread::msleep(20);  // it is ending
    }
    return true;  // it hangs: this run's window tells who has the data
}

void Desktop::setWindow(std::function<void()> open, std::function<void()> quit) {
    m_open = std::move(open);
    m_quit = std::move(quit);
    answerDoor();
}

/// Who knocks before there is a window waits in the door.
void Desktop::answerDoor() {
    while (m_open && m_door.hasPendingConnections()) {
        QLocalSocket* visitor = m_door.nextPendingConnection();
        QObject::connect(visitor, &QLocalSocket::disconnected, visitor, &QObject::deleteLater);
        m_open();
        visitor->write("open " + ownVersion().toLatin1());
    }
}

bool Desktop::isTray(const QWidget* window) {
    return window->inherits("QSystemTrayIconSys") || window->objectName() == kTrayMenu;
}

void Desktop::hideTray() { m_icon.reset(); }

Desktop::Desktop() {
    QObject::connect(&m_door, &QLocalServer::newConnection, [this] { answerDoor(); });
}

bool Desktop::showTray(const QString& label) {
    if (!QSystemTrayIcon::isSystemTrayAvailable()) return false;
    if (!m_icon) {
        m_icon = std::make_unique<QSystemTrayIcon>(QApplication::windowIcon());
        QObject::connect(m_icon.get(), &QSystemTrayIcon::activated, [this](QSystemTrayIcon::ActivationReason reason) {
            if (reason != QSystemTrayIcon::Context && m_open) m_open();
        });
    }
    auto menu = std::make_unique<QMenu>();
    menu->setObjectName(kTrayMenu);
    menu->addAction(label)->setEnabled(false);
    menu->addSeparator();
    menu->addAction(tr("Open Tinkerloft"), [this] {
        if (m_open) m_open();
    });
    menu->addAction(tr("Quit"), [this] {
        if (m_quit) m_quit();
    });
    m_icon->setContextMenu(menu.get());
    m_menu = std::move(menu);
    m_icon->setToolTip(label);
    m_icon->show();
    return true;
}

}  // namespace ui
