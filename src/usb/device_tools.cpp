/*
 * Finds the outside programs that speak with phones and runs them. run() gets the path from
 * resolve(), which tries the folders of dirs() before the search path, so a tool that lies beside
 * the program wins over an installed one.
 */
#include "usb/device_tools.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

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
    : ShopError(tr("{tool} was not found. Install it, or put it into the folder {folder}.",
                   {{"tool", tool}, {"folder", QDir::toNativeSeparators(DeviceTools::dirs().first())}})),
      tool(tool) {}

ToolBrokenException::ToolBrokenException(const QString& tool, const QString& reason)
    : ShopError(tr("{tool} does not work: {reason}", {{"tool", tool}, {"reason", reason}})) {}

QStringList DeviceTools::dirs() {
    const QDir own(QCoreApplication::applicationDirPath());
    // The message of ToolMissingException names the first folder, so that must be the one a user
    // can fill. The second is where a macOS app bundle keeps its resources.
    return {own.filePath("tools"), QDir::cleanPath(own.filePath("../Resources/tools"))};
}

QString DeviceTools::resolve(const QString& name) {
    QStringList folders = dirs();
    // A relative entry such as "." would depend on the working directory, so it is skipped.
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
    if (!co_await process.start(path, arguments)) throw ToolBrokenException(name, process.errorString());
    // A timeout does not throw: the caller gets -1 and a text such as "adb timed out".
    if (!co_await process.end(timeout)) co_return ToolResult{-1, {}, name + " timed out"};
    co_return process.result();
}
