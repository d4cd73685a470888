#include "diagnostics/pc_facts.h"
#include "store/shop_errors.h"
#include "util/json.h"
#include "util/tool_process.h"

namespace {

#ifdef Q_OS_WIN
// Every query is guarded: one that fails only leaves its part out.
const char* const script = R"ps($ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [System.Text.Encoding]::UTF8
function Try-Get([scriptblock]$query) { try { & $query } catch { $null } }
function As-List($items) { , @($items | Where-Object { $null -ne $_ }) }
$pc = [ordered]@{}

$os = Try-Get { Get-CimInstance Win32_OperatingSystem }
if ($os) {
    $pc.os = [ordered]@{
        caption = [string]$os.Caption; version = [string]$os.Version; build = [string]$os.BuildNumber
        lastBoot = $os.LastBootUpTime.ToString('o')
        totalMemKB = [int64]$os.TotalVisibleMemorySize; freeMemKB = [int64]$os.FreePhysicalMemory
    }
}
$system = Try-Get { Get-CimInstance Win32_ComputerSystem }
if ($system) {
    $pc.system = [ordered]@{
        manufacturer = [string]$system.Manufacturer; model = [string]$system.Model; ramBytes = [int64]$system.TotalPhysicalMemory
    }
}
$serial = Try-Get { [string](Get-CimInstance Win32_BIOS).SerialNumber }
if ($serial) { $pc.serial = $serial }
$cpu = Try-Get { Get-CimInstance Win32_Processor | Select-Object -First 1 }
if ($cpu) {
    $pc.cpu = [ordered]@{
        name = ([string]$cpu.Name).Trim(); cores = $cpu.NumberOfCores; threads = $cpu.NumberOfLogicalProcessors; load = $cpu.LoadPercentage
    }
}
$pc.disks = As-List (Try-Get {
    Get-PhysicalDisk | ForEach-Object {
        [ordered]@{ name = [string]$_.FriendlyName; media = [string]$_.MediaType; health = [string]$_.HealthStatus
                    status = [string]$_.OperationalStatus; size = [int64]$_.Size }
    }
})
$pc.volumes = As-List (Try-Get {
    Get-Volume | Where-Object { $_.DriveLetter -and $_.DriveType -eq 'Fixed' -and $_.Size -gt 0 } | ForEach-Object {
        [ordered]@{ letter = [string]$_.DriveLetter; size = [int64]$_.Size; free = [int64]$_.SizeRemaining }
    }
})
$battery = Try-Get { Get-CimInstance Win32_Battery | Select-Object -First 1 }
if ($battery) {
    $pc.battery = [ordered]@{
        percent = $battery.EstimatedChargeRemaining; status = $battery.BatteryStatus
        design = Try-Get { (Get-CimInstance -Namespace root\wmi BatteryStaticData | Select-Object -First 1).DesignedCapacity }
        full = Try-Get { (Get-CimInstance -Namespace root\wmi BatteryFullChargedCapacity | Select-Object -First 1).FullChargedCapacity }
        cycles = Try-Get { (Get-CimInstance -Namespace root\wmi BatteryCycleCount | Select-Object -First 1).CycleCount }
    }
}
$defender = Try-Get { Get-MpComputerStatus }
if ($defender) {
    $pc.defender = [ordered]@{
        av = [bool]$defender.AntivirusEnabled; rtp = [bool]$defender.RealTimeProtectionEnabled; sigAgeDays = [int]$defender.AntivirusSignatureAge
    }
}
$pc.firewall = As-List (Try-Get {
    Get-NetFirewallProfile | ForEach-Object { [ordered]@{ name = [string]$_.Name; enabled = ([string]$_.Enabled -eq 'True') } }
})
$locked = Try-Get { [string](Get-BitLockerVolume -MountPoint $env:SystemDrive).ProtectionStatus }
if ($locked) { $pc.bitlocker = $locked }
$hotfix = Try-Get { Get-HotFix | Where-Object { $_.InstalledOn } | Sort-Object InstalledOn -Descending | Select-Object -First 1 }
if ($hotfix) { $pc.lastHotfix = $hotfix.InstalledOn.ToString('o') }
$pc.pendingReboot = (Test-Path 'HKLM:\SOFTWARE\Microsoft\Windows\CurrentVersion\Component Based Servicing\RebootPending') -or
    (Test-Path 'HKLM:\SOFTWARE\Microsoft\Windows\CurrentVersion\WindowsUpdate\Auto Update\RebootRequired')
$pc.problemDevices = As-List (Try-Get { Get-PnpDevice -PresentOnly -Status ERROR | ForEach-Object { [string]$_.FriendlyName } })
$pc.startupItems = (As-List (Try-Get { Get-CimInstance Win32_StartupCommand })).Count
$pc | ConvertTo-Json -Compress -Depth 6
)ps";
#endif

}  // namespace

boost::json::object factsIn(const QString& output, const QString& errors) {
    const auto from = output.indexOf('{'), to = output.lastIndexOf('}');
    if (from < 0 || to < from) throw ShopError(tr("No diagnostic data returned. {error}", {{"error", errors.trimmed()}}).trimmed());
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
    const QString windows = qEnvironmentVariable("SystemRoot", qEnvironmentVariable("windir", "C:\\Windows"));
    const QString utf16 = QString::fromLatin1(script);
    const QByteArray code(reinterpret_cast<const char*>(utf16.utf16()), utf16.size() * 2);
    ToolProcess shell;
    const bool started = co_await shell.start(
        windows + "\\System32\\WindowsPowerShell\\v1.0\\powershell.exe",
        {"-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-EncodedCommand", QString::fromLatin1(code.toBase64())});
    if (!started) throw ShopError(tr("Could not start PowerShell: {error}", {{"error", shell.errorString()}}));
    if (!co_await shell.end(std::chrono::seconds(150))) throw ShopError(tr("PowerShell diagnostics timed out"));
    const ToolResult result = shell.result();
    co_return factsIn(result.out, result.err);
}
#endif
