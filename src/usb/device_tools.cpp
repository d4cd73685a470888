#include "usb/device_tools.h"

#include <QCoroProcess>
#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>

#ifdef Q_OS_UNIX
#include <csignal>
#include <unistd.h>
#endif

#include "l10n/l10n.h"

namespace {

QString fileOf(const QString& name) {
#ifdef Q_OS_WIN
    return name + ".exe";
#else
    return name;
#endif
}

/// The tool runs in a group of its own, so that it can be stopped with its children.
void startGroup(QProcess& process) {
#ifdef Q_OS_UNIX
    process.setChildProcessModifier([] { setpgid(0, 0); });
#else
    Q_UNUSED(process)
#endif
}

void stopGroup(QProcess& process) {
#ifdef Q_OS_WIN
    QProcess::execute("taskkill", {"/PID", QString::number(process.processId()), "/T", "/F"});
#else
    if (process.processId() > 0) ::kill(-pid_t(process.processId()), SIGKILL);
#endif
    process.kill();
}

}  // namespace

ToolMissingException::ToolMissingException(const QString& tool)
    : std::runtime_error(tr("{tool} was not found. Reinstall Tinkerloft.", {{"tool", tool}}).toStdString()), tool(tool) {}

QStringList DeviceTools::dirs() {
    const QDir own(QCoreApplication::applicationDirPath());
    return {own.filePath("tools"), QDir::cleanPath(own.filePath("../Resources/tools"))};
}

QString DeviceTools::resolve(const QString& name) {
    QStringList folders = dirs();
    for (const QString& folder : qEnvironmentVariable("PATH").split(QDir::listSeparator(), Qt::SkipEmptyParts))
        if (QDir::isAbsolutePath(folder)) folders << folder;
    for (const QString& folder : folders) {
        const QFileInfo file(QDir(folder).filePath(fileOf(name)));
        if (file.isFile() && file.isExecutable()) return file.absoluteFilePath();
    }
    return {};
}

QCoro::Task<ToolResult> DeviceTools::run(QString name, QStringList arguments, std::chrono::milliseconds timeout) {
    const QString path = resolve(name);
    if (path.isEmpty()) throw ToolMissingException(name);
    QProcess process;
    process.setWorkingDirectory(QFileInfo(path).path());
    startGroup(process);
    if (!co_await qCoro(process).start(path, arguments)) throw ToolMissingException(name);
    process.closeWriteChannel();
    if (process.state() != QProcess::NotRunning && !co_await qCoro(process).waitForFinished(timeout)) {
        stopGroup(process);
        process.waitForFinished(2000);
        co_return ToolResult{-1, {}, name + " timed out"};
    }
    const int code = process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -1;
    co_return ToolResult{code, QString::fromUtf8(process.readAllStandardOutput()), QString::fromUtf8(process.readAllStandardError())};
}
