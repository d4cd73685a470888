#include "diagnostics/pc_facts.h"
#include "models/json_read.h"
#include "store/shop_errors.h"
#include "util/json.h"
#include "util/numbers.h"
#include "util/tool_process.h"

namespace {

/// One thing that is asked of Windows, and what of each object found is wanted.
struct WindowsQuestion {
    const char *name, *command, *properties;
};
constexpr WindowsQuestion windowsQuestions[] = {
    {"os", "Get-CimInstance Win32_OperatingSystem",
     "Caption Version BuildNumber LastBootUpTime TotalVisibleMemorySize FreePhysicalMemory"},
    {"system", "Get-CimInstance Win32_ComputerSystem", "Manufacturer Model TotalPhysicalMemory"},
    {"modules", "Get-CimInstance Win32_PhysicalMemory", "Capacity"},
    {"bios", "Get-CimInstance Win32_BIOS", "SerialNumber"},
    {"processor", "Get-CimInstance Win32_Processor", "Name NumberOfCores NumberOfLogicalProcessors LoadPercentage"},
    {"disks", "Get-PhysicalDisk", "FriendlyName MediaType HealthStatus OperationalStatus Size"},
    {"volumes", "Get-Volume | Where-Object { $_.DriveLetter -and $_.DriveType -eq 'Fixed' -and $_.Size -gt 0 }",
     "DriveLetter Size SizeRemaining"},
    {"battery", "Get-CimInstance Win32_Battery", "EstimatedChargeRemaining BatteryStatus"},
    // Many laptops answer these only to the older command.
    {"batteryDesign", "Get-WmiObject BatteryStaticData -Namespace root\\wmi", "DesignedCapacity"},
    {"batteryFull", "Get-WmiObject BatteryFullChargedCapacity -Namespace root\\wmi", "FullChargedCapacity"},
    {"batteryCycles", "Get-WmiObject BatteryCycleCount -Namespace root\\wmi", "CycleCount"},
    {"defender", "Get-MpComputerStatus",
     "AntivirusEnabled RealTimeProtectionEnabled AntivirusSignatureAge AntivirusSignatureLastUpdated"},
    {"firewall", "Get-NetFirewallProfile", "Name Enabled"},
    {"bitlocker", "Get-BitLockerVolume -MountPoint $env:SystemDrive", "ProtectionStatus"},
    {"updates", "Get-HotFix", "InstalledOn"},
    {"restart",
     "Get-Item 'HKLM:\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Component Based Servicing\\RebootPending', "
     "'HKLM:\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\WindowsUpdate\\Auto Update\\RebootRequired' "
     "-ErrorAction SilentlyContinue",
     "Name"},
    {"brokenDevices", "Get-PnpDevice -PresentOnly | Where-Object { $_.Status -eq 'Error' }",
     "FriendlyName Description InstanceId"},
    {"startup", "Get-CimInstance Win32_StartupCommand", "Name"},
    // A value for each program that was ever switched; the first byte is odd while it is off.
    {"switched",
     "'HKCU:', 'HKLM:' | ForEach-Object { Get-Item ($_ + "
     "'\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\*') -ErrorAction SilentlyContinue } | "
     "ForEach-Object { $list = $_; $list.GetValueNames() | ForEach-Object { @{ Name = $_; State = $list.GetValue($_)[0] } } }",
     "Name State"},
};

using WindowsRow = boost::json::object;

QString textOf(const WindowsRow& row, const char* property) { return models::text(row.if_contains(property)).trimmed(); }

/// The first of these that says something.
QString textOf(const WindowsRow& row, std::initializer_list<const char*> properties) {
    for (const char* property : properties)
        if (const QString text = textOf(row, property); !text.isEmpty()) return text;
    return {};
}

/// Under the names that the checks know them by.
using Names = std::initializer_list<std::pair<const char*, const char*>>;
WindowsRow renamed(const WindowsRow& row, Names names) {
    WindowsRow own;
    for (const auto& [name, property] : names) own[name] = textOf(row, property).toStdString();
    return own;
}

class WindowsAnswers {
public:
    explicit WindowsAnswers(const boost::json::object& answers) : m_answers(answers) {}

    boost::json::object facts() {
        first("os", "os",
              {{"caption", "Caption"},
               {"version", "Version"},
               {"build", "BuildNumber"},
               {"lastBoot", "LastBootUpTime"},
               {"totalMemKB", "TotalVisibleMemorySize"},
               {"freeMemKB", "FreePhysicalMemory"}});
        first("system", "system", {{"manufacturer", "Manufacturer"}, {"model", "Model"}, {"ramBytes", "TotalPhysicalMemory"}});
        // Of what is built in, the graphics may take their share before Windows counts.
        if (const qint64 installed = sum("modules", "Capacity"); installed > 0 && m_facts.contains("system"))
            m_facts["system"].as_object()["ramBytes"] = installed;
        for (const WindowsRow* bios : rows("bios")) m_facts["serial"] = textOf(*bios, "SerialNumber").toStdString();
        first(
            "cpu", "processor",
            {{"name", "Name"}, {"cores", "NumberOfCores"}, {"threads", "NumberOfLogicalProcessors"}, {"load", "LoadPercentage"}});
        all("disks", "disks",
            {{"name", "FriendlyName"},
             {"media", "MediaType"},
             {"health", "HealthStatus"},
             {"status", "OperationalStatus"},
             {"size", "Size"}});
        all("volumes", "volumes", {{"letter", "DriveLetter"}, {"size", "Size"}, {"free", "SizeRemaining"}});
        battery();
        protection();
        maintenance();
        return std::move(m_facts);
    }

private:
    std::vector<const WindowsRow*> rows(const char* question) const { return models::maps(m_answers.if_contains(question)); }
    qint64 sum(const char* question, const char* property) const {
        qint64 sum = 0;
        for (const WindowsRow* row : rows(question)) sum += textOf(*row, property).toLongLong();
        return sum;
    }
    void first(const char* fact, const char* question, Names names) {
        if (const auto found = rows(question); !found.empty()) m_facts[fact] = renamed(*found.front(), names);
    }
    void all(const char* fact, const char* question, Names names) {
        boost::json::array list;
        for (const WindowsRow* row : rows(question)) list.push_back(renamed(*row, names));
        if (m_answers.contains(question)) m_facts[fact] = std::move(list);
    }

    void battery() {
        first("battery", "battery", {{"percent", "EstimatedChargeRemaining"}, {"status", "BatteryStatus"}});
        if (!m_facts.contains("battery")) return;
        WindowsRow& battery = m_facts["battery"].as_object();
        for (const auto& [fact, question, property] : {std::tuple("design", "batteryDesign", "DesignedCapacity"),
                                                       {"full", "batteryFull", "FullChargedCapacity"},
                                                       {"cycles", "batteryCycles", "CycleCount"}})
            if (const auto found = rows(question); !found.empty()) battery[fact] = textOf(*found.front(), property).toStdString();
    }

    void protection() {
        for (const WindowsRow* status : rows("defender")) {
            WindowsRow defender{{"av", textOf(*status, "AntivirusEnabled") == "True"},
                                {"rtp", textOf(*status, "RealTimeProtectionEnabled") == "True"}};
            // Without definitions the age is the largest number there is.
            if (!textOf(*status, "AntivirusSignatureLastUpdated").isEmpty())
                defender["sigAgeDays"] = textOf(*status, "AntivirusSignatureAge").toStdString();
            m_facts["defender"] = defender;
        }
        boost::json::array profiles;
        for (const WindowsRow* profile : rows("firewall"))
            profiles.push_back(
                WindowsRow{{"name", textOf(*profile, "Name").toStdString()}, {"enabled", textOf(*profile, "Enabled") == "True"}});
        m_facts["firewall"] = profiles;
        for (const WindowsRow* drive : rows("bitlocker")) m_facts["bitlocker"] = textOf(*drive, "ProtectionStatus").toStdString();
    }

    void maintenance() {
        QString latest;
        for (const WindowsRow* update : rows("updates")) latest = std::max(latest, textOf(*update, "InstalledOn"));
        if (!latest.isEmpty()) m_facts["lastHotfix"] = latest.toStdString();
        m_facts["pendingReboot"] = !rows("restart").empty();

        boost::json::array broken;  // without its driver a device has no name of its own
        for (const WindowsRow* device : rows("brokenDevices"))
            broken.push_back(boost::json::string(textOf(*device, {"FriendlyName", "Description", "InstanceId"}).toStdString()));
        if (m_answers.contains("brokenDevices")) m_facts["problemDevices"] = broken;

        QSet<QString> off;
        const auto plain = [](const QString& name) { return name.toLower().remove(".lnk"); };
        for (const WindowsRow* program : rows("switched"))
            if (textOf(*program, "State").toInt() % 2) off << plain(textOf(*program, "Name"));
        const auto programs = rows("startup");
        if (m_answers.contains("startup"))
            m_facts["startupItems"] = std::ranges::count_if(
                programs, [&](const WindowsRow* program) { return !off.contains(plain(textOf(*program, "Name"))); });
    }

    const boost::json::object& m_answers;
    boost::json::object m_facts;
};

}  // namespace

/// Each question is guarded: one that fails leaves only its own answer out. All values come as texts, since what
/// PowerShell makes of dates and its own kinds differs.
QString windowsScript() {
    QString questions;
    for (const WindowsQuestion& question : windowsQuestions)
        questions +=
            QStringLiteral("    Ask '%1' { %2 } '%3'\n")
                .arg(QString(question.name), QString(question.command), QString(question.properties).replace(' ', "', '"));
    return QStringLiteral(R"ps($ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
# The user's own modules may lie on a server that is gone, and each command would wait for it.
$env:PSModulePath = "$PSHOME\Modules"
$told = [ordered]@{}
function Ask([string]$name, [scriptblock]$question, [string[]]$properties) {
    try {
        $told[$name] = @(& $question | Where-Object { $null -ne $_ } | ForEach-Object {
            $found = $_
            $row = [ordered]@{}
            foreach ($property in $properties) {
                $value = try { $found.$property } catch { $null }
                $row[$property] = if ($value -is [datetime]) { $value.ToString('o') } else { [string]$value }
            }
            $row
        })
    } catch { [Console]::Error.WriteLine($name + ': ' + $_.Exception.Message) }
}
try {
    Remove-TypeData System.Array -ErrorAction SilentlyContinue
    try { [Console]::OutputEncoding = [System.Text.Encoding]::UTF8 } catch { }
%1    $told | ConvertTo-Json -Compress -Depth 4
} catch { [Console]::Error.WriteLine($_.Exception.Message) }
)ps")
        .arg(questions);
}

boost::json::object windowsFacts(const boost::json::object& answers) { return WindowsAnswers(answers).facts(); }

boost::json::object factsIn(const QString& output, const QString& errors) {
    if (!errors.trimmed().isEmpty()) qWarning("diagnostics: %s", qPrintable(errors.trimmed()));
    const auto from = output.indexOf('{'), to = output.lastIndexOf('}');
    if (from < 0 || to < from) throw ShopError(tr("Windows told nothing about this computer. Restart it and scan again."));
    try {
        const boost::json::value facts = parseJson(output.mid(from, to - from + 1).toStdString());
        if (facts.is_object()) return facts.get_object();
    } catch (const JsonError& error) {
        qWarning("diagnostics: %s", error.what());
    }
    throw ShopError(tr("The diagnostic data could not be read."));
}

#ifdef Q_OS_WIN
QCoro::Task<boost::json::object> readPcFacts() {
    const QString script = windowsScript();
    const QByteArray code(reinterpret_cast<const char*>(script.utf16()), script.size() * 2);
    ToolProcess shell;
    const bool started = co_await shell.start(
        systemProgram("System32\\WindowsPowerShell\\v1.0\\powershell.exe"),
        {"-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-EncodedCommand", QString::fromLatin1(code.toBase64())});
    if (!started) throw ShopError(tr("Could not start PowerShell: {error}", {{"error", shell.errorString()}}));
    if (!co_await shell.end(std::chrono::seconds(150))) throw ShopError(tr("PowerShell diagnostics timed out"));
    const ToolResult result = shell.result();
    co_return windowsFacts(factsIn(result.out, result.err));
}
#endif
