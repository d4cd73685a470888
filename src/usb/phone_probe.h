#pragma once
#include <QCoroTask>
#include <functional>

#include "usb/device_report.h"
#include "util/tool_process.h"

/// One question to a phone, and what of the answer is kept.
struct ProbeCommand {
    QString fileName;  ///< under which the answer is kept
    QString tool;
    QStringList args;
    int timeoutSeconds = 40;
    bool stopOk = false;      ///< it goes on until it is stopped
    int maxLines = 0;         ///< 0: all
    QString cutPattern = {};  ///< the answer ends before the first line that matches
};
QList<ProbeCommand> probeCommandsFor(const UsbDevice& device);

enum class ProbeOutcome { ok, stopped, failed, missing };

/// Everything that a phone tells of itself, masked, one text for each question and an index.
struct ProbeResult {
    QString platform;
    DateTime time;
    QList<std::pair<QString, QString>> files;

    QString fileName() const;  ///< "phone-probe-ios-20261225-090500.zip"
    /// Waits for the disk: call it on a worker. Returns the path; throws FileError.
    QString writeZip(const QString& folder) const;
};

/// Ends a probe from outside, at once.
struct ProbeCancel {
    void cancel();

    bool isCancelled = false;
    QPointer<ToolProcess> running;
};

class ProbeCancelledException : public std::runtime_error {
public:
    ProbeCancelledException() : std::runtime_error("The probe was stopped.") {}
};

/// Told with no outcome when a command begins, and with one when it has ended.
using ProbeProgress = std::function<void(int index, std::optional<ProbeOutcome> outcome)>;

/// Asks one question after the other. A tool that fails or is missing is noted; throws ProbeCancelledException.
QCoro::Task<ProbeResult> runProbe(UsbDevice device, std::shared_ptr<ProbeCancel> cancel, ProbeProgress onStep);
/// The part of an answer that is kept.
QString cutAnswer(const QString& output, const ProbeCommand& command);
