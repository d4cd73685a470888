#pragma once
#include <QStringList>

#include "store/shop_errors.h"
#include "util/tool_process.h"

/// There is no such program on this computer.
class ToolMissingException : public ShopError {
public:
    explicit ToolMissingException(const QString& tool);
    const QString tool;  ///< its bare name
};

/// It is there, but the system refuses to start it, or it can't do anything here.
class ToolBrokenException : public ShopError {
public:
    ToolBrokenException(const QString& tool, const QString& reason);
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
    /// One that hangs is stopped. Throws ToolMissingException or ToolBrokenException.
    static QCoro::Task<ToolResult> run(QString name, QStringList arguments, std::chrono::milliseconds timeout = usualTime);
};
