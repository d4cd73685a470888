#include "ui/frame/desktop.h"

#include <QApplication>
#include <QCryptographicHash>
#include <QLocalSocket>
#include <QStandardPaths>

#include "l10n/l10n.h"

namespace ui {

static const QString kTrayMenu = QStringLiteral("trayMenu");

/// Of the runs on this user's data.
static QString doorName() {
    const QByteArray folder = QStandardPaths::writableLocation(QStandardPaths::AppDataLocation).toUtf8();
    return "tinkerloft-" + QString::fromLatin1(QCryptographicHash::hash(folder, QCryptographicHash::Sha256).toHex().first(16));
}

bool Desktop::openOtherRun() {
    QLocalSocket door;
    door.connectToServer(doorName());
    return door.waitForConnected(500) && door.waitForReadyRead(3000);
}

void Desktop::openDoor() {
    QLocalServer::removeServer(doorName());  // of a run that was killed
    m_door.setSocketOptions(QLocalServer::UserAccessOption);
    m_door.listen(doorName());
}

bool Desktop::isTray(const QWidget* window) { return window->inherits("QSystemTrayIconSys") || window->objectName() == kTrayMenu; }

void Desktop::hideTray() { m_icon.reset(); }

Desktop::Desktop() {
    QObject::connect(&m_door, &QLocalServer::newConnection, [this] {
        QLocalSocket* visitor = m_door.nextPendingConnection();
        QObject::connect(visitor, &QLocalSocket::disconnected, visitor, &QObject::deleteLater);
        visitor->write("open");
        open();
    });
}

bool Desktop::showTray(const QString& label) {
    if (!QSystemTrayIcon::isSystemTrayAvailable()) return false;
    if (!m_icon) {
        m_icon = std::make_unique<QSystemTrayIcon>(QApplication::windowIcon());
        QObject::connect(m_icon.get(), &QSystemTrayIcon::activated, [this](QSystemTrayIcon::ActivationReason reason) {
            if (reason != QSystemTrayIcon::Context) open();
        });
    }
    auto menu = std::make_unique<QMenu>();
    menu->setObjectName(kTrayMenu);
    menu->addAction(label)->setEnabled(false);
    menu->addSeparator();
    menu->addAction(tr("Open Tinkerloft"), [this] { open(); });
    menu->addAction(tr("Quit"), [this] { quit(); });
    m_icon->setContextMenu(menu.get());
    m_menu = std::move(menu);
    m_icon->setToolTip(label);
    m_icon->show();
    return true;
}

}  // namespace ui
