#include "ui/frame/desktop.h"

#include <QApplication>

#include "l10n/l10n.h"

namespace ui {

bool Desktop::showTray(const QString& label) {
    if (!QSystemTrayIcon::isSystemTrayAvailable()) return false;
    if (!m_icon) {
        m_icon = std::make_unique<QSystemTrayIcon>(QApplication::windowIcon());
        QObject::connect(m_icon.get(), &QSystemTrayIcon::activated, [this](QSystemTrayIcon::ActivationReason reason) {
            if (reason != QSystemTrayIcon::Context) open();
        });
    }
    auto menu = std::make_unique<QMenu>();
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
