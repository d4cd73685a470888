#include "usb/device_tools.h"

#include <QCoroProcess>
#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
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

}  // namespace

ToolMissingException::ToolMissingException(const QString& tool)
    : ShopError(tr("{tool} was not found. Reinstall Tinkerloft.", {{"tool", tool}})), tool(tool) {}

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
    ToolProcess process;
    if (!co_await process.start(path, arguments)) throw ToolMissingException(name);
    if (!co_await process.end(timeout)) co_return ToolResult{-1, {}, name + " timed out"};
    const int code = process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -1;
    co_return ToolResult{code, QString::fromUtf8(process.readAllStandardOutput()), QString::fromUtf8(process.readAllStandardError())};
}

QCoro::Task<bool> ToolProcess::start(QString path, QStringList arguments) {
    setWorkingDirectory(QFileInfo(path).path());
#ifdef Q_OS_UNIX
    setChildProcessModifier([] { setpgid(0, 0); });
#endif
    if (!co_await qCoro(static_cast<QProcess&>(*this)).start(path, arguments)) co_return false;
    closeWriteChannel();
    co_return true;
}

void ToolProcess::stop() {
    if (processId() <= 0) return;
#ifdef Q_OS_WIN
    QProcess::execute("taskkill", {"/PID", QString::number(processId()), "/T", "/F"});
#else
    ::kill(-pid_t(processId()), SIGKILL);
#endif
    kill();
}

QCoro::Task<bool> ToolProcess::end(std::chrono::milliseconds timeout) {
    if (state() == QProcess::NotRunning || co_await qCoro(static_cast<QProcess&>(*this)).waitForFinished(timeout)) co_return true;
    stop();
    waitForFinished(2000);
    co_return false;
}
