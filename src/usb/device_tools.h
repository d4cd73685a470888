#pragma once
#include <QCoroTask>
#include <QProcess>
#include <QStringList>
#include <chrono>

#include "store/shop_errors.h"

/// What an outside program printed.
struct ToolResult {
    int code = 0;  ///< its exit code; -1 when it was stopped because it took too long
    QString out, err;
    QString all() const { return (out + '\n' + err).trimmed(); }
};

/// There is no such program on this computer.
class ToolMissingException : public ShopError {
public:
    explicit ToolMissingException(const QString& tool);
    const QString tool;  ///< its bare name
};

/// The outside programs that speak with phones: adb, and the family around ideviceinfo. They come with the program,
/// in a folder "tools" beside it, or are installed on the system.
class DeviceTools {
public:
    static constexpr std::chrono::seconds usualTime{40};

    static QStringList dirs();
    /// Where the tool lies; empty when it is neither in those folders nor on the search path.
    /// The folder in which the program happens to run is never looked at.
    static QString resolve(const QString& name);
    /// Runs a tool without a shell. One that hangs is stopped with all that it started. Throws ToolMissingException.
    static QCoro::Task<ToolResult> run(QString name, QStringList arguments, std::chrono::milliseconds timeout = usualTime);
};

/// One run of a tool, without a shell, and in a group of its own: it is stopped with all that it started.
class ToolProcess : public QProcess {
public:
    /// In the folder in which it lies, and with nothing to read. False when the system refuses.
    QCoro::Task<bool> start(QString path, QStringList arguments);
    void stop();
    /// False when it was stopped because it took longer.
    QCoro::Task<bool> end(std::chrono::milliseconds timeout);
};
