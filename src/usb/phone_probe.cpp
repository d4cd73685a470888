#include "usb/phone_probe.h"

#include <QDir>
#include <QRegularExpression>

#include "usb/device_tools.h"
#include "usb/identifier_masking.h"
#include "util/worker.h"
#include "util/zip_writer.h"

namespace {

// What an Apple device may be asked about.
constexpr const char* appleDomains[] = {"com.apple.disk_usage",
                                        "com.apple.disk_usage.factory",
                                        "com.apple.mobile.battery",
                                        "com.apple.iqagent",
                                        "com.apple.purplebuddy",
                                        "com.apple.PurpleBuddy",
                                        "com.apple.mobile.chaperone",
                                        "com.apple.mobile.third_party_termination",
                                        "com.apple.mobile.lockdownd",
                                        "com.apple.mobile.lockdown_cache",
                                        "com.apple.xcode.developerdomain",
                                        "com.apple.international",
                                        "com.apple.mobile.tethered_sync",
                                        "com.apple.mobile.backup",
                                        "com.apple.mobile.nikita",
                                        "com.apple.mobile.restriction",
                                        "com.apple.mobile.user_preferences",
                                        "com.apple.mobile.sync_data_class",
                                        "com.apple.mobile.software_behavior",
                                        "com.apple.mobile.iTunes.accessories",
                                        "com.apple.mobile.internal",
                                        "com.apple.mobile.wireless_lockdown",
                                        "com.apple.fairplay",
                                        "com.apple.iTunes",
                                        "com.apple.mobile.iTunes",
                                        "com.apple.fmip",
                                        "com.apple.Accessibility"};
constexpr const char* appleEntries[] = {
    "AppleSmartBattery", "AppleARMPMUCharger", "AppleCLCD2",         "AppleCLCD",          "disp0", "backlight", "AppleH10CamIn",
    "AppleH13CamIn",     "AppleH16CamIn",      "AppleMesaSEPDriver", "ApplePearlSEPDriver"};

QList<ProbeCommand> androidCommands() {
    const auto shell = [](const char* file, const QString& question, int seconds = 40, int lines = 0, const char* cut = "") {
        return ProbeCommand{file, "adb", {"-s", "{id}", "shell", question}, seconds, false, lines, cut};
    };
    const QString battery = "cat /sys/class/power_supply/battery/", quietly = " 2>/dev/null";
    return {shell("getprop.txt", "getprop"),
            shell("dumpsys-battery.txt", "dumpsys battery"),
            shell("sysfs-battery-cycle_count.txt", battery + "cycle_count" + quietly),
            shell("sysfs-battery-charge_full.txt", battery + "charge_full" + quietly),
            shell("sysfs-battery-charge_full_design.txt", battery + "charge_full_design" + quietly),
            shell("df-data.txt", "df -k /data"),
            shell("dumpsys-sensorservice.txt", "dumpsys sensorservice", 40, 600,
                  "^\\s*(Fusion States|Recent Sensor events|Active sensors|Socket Buffer size|Mode :|Sensor Privacy)"),
            shell("dumpsys-display.txt", "dumpsys display", 40, 200),
            {"logcat.txt", "adb", {"-s", "{id}", "logcat", "-d", "-t", "200"}, 10, true},
            shell("tradeinmode.txt", "cmd tradeinmode getstatus", 20)};
}

QList<ProbeCommand> appleCommands() {
    QList<ProbeCommand> commands{{"ideviceinfo.txt", "ideviceinfo", {"-u", "{id}", "-x"}}};
    for (const QString domain : appleDomains) {
        // Two names that differ only in their letters' case would be one file on many systems.
        const QString file = domain == "com.apple.PurpleBuddy" ? domain + "-2" : domain;
        commands << ProbeCommand{"ideviceinfo-" + file + ".txt", "ideviceinfo", {"-u", "{id}", "-q", domain, "-x"}};
    }
    const auto diagnose = [&](const QString& file, const QStringList& what, int seconds = 40) {
        commands << ProbeCommand{file + ".txt", "idevicediagnostics", QStringList{"-u", "{id}"} + what, seconds};
    };
    diagnose("diagnostics-All", {"diagnostics", "All"}, 60);
    for (const QString entry : appleEntries) diagnose("ioregentry-" + entry, {"ioregentry", entry});
    diagnose("ioreg-IODeviceTree", {"ioreg", "IODeviceTree"}, 60);
    commands << ProbeCommand{"syslog.txt", "idevicesyslog", {"-u", "{id}"}, 10, true};
    return commands;
}

struct Step {
    ProbeCommand command;
    QStringList args;
    ProbeOutcome outcome = ProbeOutcome::failed;
    std::optional<int> code;  ///< none when there was no answer in time
    QString out, err;

    QString note() const {
        switch (outcome) {
            case ProbeOutcome::ok:
                return "ok";
            case ProbeOutcome::stopped:
                return QStringLiteral("stopped after %1 s").arg(command.timeoutSeconds);
            case ProbeOutcome::missing:
                return "tool not found";
            case ProbeOutcome::failed:
                break;
        }
        return code ? QStringLiteral("failed, exit code %1").arg(*code)
                    : QStringLiteral("failed, no answer within %1 s").arg(command.timeoutSeconds);
    }
    QString text() const {
        QString text = "# " + command.tool + ' ' + args.join(' ') + "\n# " + note() + "\n\n" + out;
        if (err.isEmpty()) return text;
        if (!out.isEmpty() && !out.endsWith('\n')) text += '\n';
        return text + "[stderr]\n" + err + '\n';
    }
};

QCoro::Task<> runStep(Step& step, std::shared_ptr<ProbeCancel> cancel) {
    const QString path = DeviceTools::resolve(step.command.tool);
    ToolProcess tool;
    cancel->running = &tool;
    if (path.isEmpty()) {
        step.outcome = ProbeOutcome::missing;
        co_return;
    }
    if (!co_await tool.start(path, step.args)) {
        step.code = -1;
        step.err = tool.errorString();
        co_return;
    }
    if (cancel->isCancelled) tool.stop();
    const bool ended = co_await tool.end(std::chrono::seconds(step.command.timeoutSeconds));
    const ToolResult result = tool.result();
    if (ended) step.code = result.code;
    step.outcome = step.code == 0                  ? ProbeOutcome::ok
                   : !ended && step.command.stopOk ? ProbeOutcome::stopped
                                                   : ProbeOutcome::failed;
    step.out = cutAnswer(result.out, step.command);
    step.err = result.err;
}

/// Masks all texts with what any of them named. Takes a while.
ProbeResult assemble(const UsbDevice& device, const QList<Step>& steps, DateTime time) {
    QStringList known{device.id};
    if (device.os == "iOS") known << device.name;
    for (const Step& step : steps) known << findIdentifiers(step.out);
    known.removeDuplicates();

    ProbeResult result{device.os, time, {}};
    QString index = "Tinkerloft phone probe\nplatform: " + device.os + "\ncomputer: " + QSysInfo::productType() +
                    "\ntime: " + time.toIso() + "\n\n";
    for (const Step& step : steps) {
        result.files.emplaceBack(step.command.fileName, maskIdentifiers(step.text(), known));
        index += step.command.fileName + ": " + step.note() + '\n';
    }
    result.files.emplaceBack("index.txt", maskIdentifiers(index, known));
    return result;
}

}  // namespace

QList<ProbeCommand> probeCommandsFor(const UsbDevice& device) { return device.os == "iOS" ? appleCommands() : androidCommands(); }

void ProbeCancel::cancel() {
    isCancelled = true;
    if (running) running->stop();
}

QString cutAnswer(const QString& output, const ProbeCommand& command) {
    if (command.maxLines <= 0 && command.cutPattern.isEmpty()) return output;
    static const QRegularExpression lineEnd("\r\n|\n|\r");
    QStringList lines = output.split(lineEnd);
    if (lines.last().isEmpty()) lines.removeLast();
    const QRegularExpression end(command.cutPattern);
    qsizetype kept = 0;
    for (; kept < lines.size(); ++kept) {
        if (kept > 0 && !command.cutPattern.isEmpty() && end.match(lines[kept]).hasMatch()) break;
        if (command.maxLines > 0 && kept == command.maxLines) break;
    }
    if (kept == lines.size()) return output;
    return lines.mid(0, kept).join('\n') + QStringLiteral("\n[cut here: %1 more lines not saved]\n").arg(lines.size() - kept);
}

QCoro::Task<ProbeResult> runProbe(UsbDevice device, std::shared_ptr<ProbeCancel> cancel, ProbeProgress onStep) {
    const QList<ProbeCommand> commands = probeCommandsFor(device);
    QList<Step> steps;
    for (int i = 0; i < commands.size(); ++i) {
        if (cancel->isCancelled) throw ProbeCancelledException();
        onStep(i, {});
        Step step{.command = commands[i], .args = commands[i].args};
        std::ranges::replace(step.args, QString("{id}"), device.id);
        co_await runStep(step, cancel);
        if (cancel->isCancelled) throw ProbeCancelledException();
        steps << step;
        onStep(i, step.outcome);
    }
    co_return co_await onWorker([=, time = DateTime::now()] { return assemble(device, steps, time); });
}

QString ProbeResult::fileName() const {
    const DateTime::Parts at = time.parts();
    return "phone-probe-" + platform.toLower() +
           QString::asprintf("-%04d%02d%02d-%02d%02d%02d.zip", at.year, at.month, at.day, at.hour, at.minute, at.second);
}

QString ProbeResult::writeZip(const QString& folder) const {
    QDir().mkpath(folder);
    const QString path = QDir(folder).filePath(fileName());
    FileReplacement file(path);
    ZipWriter zip(file);
    for (const auto& [name, text] : files) zip.add(name, text.toUtf8());
    zip.finish();
    file.commit();
    return path;
}
