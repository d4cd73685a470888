#include "link/main_runtime.h"

#include <QCoreApplication>
#include <QDir>
#include <QSettings>
#include <QStandardPaths>

#include "l10n/l10n.h"
#include "util/files.h"

#ifdef Q_OS_WIN
void PlatformRuntimeHooks::setLaunchAtStartup(bool on) {
    QSettings run(R"(HKEY_CURRENT_USER\Software\Microsoft\Windows\CurrentVersion\Run)", QSettings::NativeFormat);
    const QString program = "\"" + QDir::toNativeSeparators(QCoreApplication::applicationFilePath()) + "\"";
    on ? run.setValue("Tinkerloft", program) : run.remove("Tinkerloft");
    run.sync();
    if (run.status() != QSettings::NoError) throw std::runtime_error("The registry cannot be written");
}
#else
void PlatformRuntimeHooks::setLaunchAtStartup(bool on) {
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/autostart");
    const QString entry = folder.filePath("tinkerloft.desktop");
    if (!on) return void(QFile::remove(entry));
    folder.mkpath(".");
    writeFile(entry, "[Desktop Entry]\nType=Application\nName=Tinkerloft\nExec=\"" +
                         QCoreApplication::applicationFilePath().toUtf8() + "\"\n");
}
#endif

void MainRuntime::follow(const Wish& wish) {
    m_serves = wish.serves;
    const QString label =
        wish.serves ? trn(wish.connectedPcs, "Main computer · 1 device connected", "Main computer · {n} devices connected")
                    : QString();
    if (label.isEmpty() && hidesOnClose()) m_hooks.hideTray();
    if (label != m_label) m_label = !label.isEmpty() && m_hooks.showTray(label) ? label : QString();

    // A main computer that only pauses will be one again at its next start.
    m_wasMain |= wish.serves;
    if (wish.isMain && !wish.serves) return;
    const bool starts = wish.isMain && wish.startWithComputer;
    if (!m_wasMain || m_startsWithComputer == starts) return;
    try {
        m_hooks.setLaunchAtStartup(starts);
        m_startsWithComputer = starts;
    } catch (const std::exception& error) {
        qWarning("runtime: start with the computer: %s", error.what());
    }
}
