/*
 * Lists Apple devices on USB, pairs them and turns their answers into a DeviceReport by running
 * command line tools and reading the text they print. IosReader does the asking: list finds the
 * devices and their trust state, pair repeats the trust request, and read gathers an AppleAnswers
 * and hands it to appleReport. That function runs no tool; it fills the report's own fields and
 * lets section builders add the rows, some of which write further fields back into the same
 * report. A device that vanishes during pair or read ends the task through phone::throwUnplugged.
 */
#include "usb/ios_reader.h"

#include <QCoroTimer>
#include <QTimer>
#include <cmath>

#include "diagnostics/scan_sentences.h"
#include "l10n/l10n.h"
#include "models/format.h"
#include "usb/device_tools.h"
#include "usb/property_list.h"

namespace {

// A key that is absent gives an empty text, which the callers take as "not told".
QString textIn(const QVariantMap& map, const char* key) { return map.value(key).toString().trimmed(); }

// Takes the first key that holds a usable number, so the order of the keys is their order of
// preference. A key that is present but not numeric is passed over for the next one.
std::optional<qint64> numberIn(const QVariantMap& map, std::initializer_list<const char*> keys) {
    for (const char* key : keys) {
        if (!map.contains(key)) continue;
        bool ok = false;
        const double number = map.value(key).toDouble(&ok);
        // The bound keeps llround inside qint64, which ends near 9.22e18; NaN and infinity fail
        // the comparison too.
        if (ok && std::abs(number) < 9e18) return std::llround(number);
    }
    return {};
}

/// The first letter of the model number tells for whom a device was made.
ReportRow salesType(const QString& modelNumber) {
    struct Kind {
        char letter;
        const char* text;
        RowStatus status;
    };
    constexpr Kind kinds[] = {{'M', TL_TEXT("Retail (new)"), RowStatus::normal},
                              {'F', TL_TEXT("Refurbished by Apple"), RowStatus::attention},
                              {'N', TL_TEXT("Replacement unit (Apple service)"), RowStatus::attention},
                              {'P', TL_TEXT("Personalised / engraved"), RowStatus::normal},
                              {'3', TL_TEXT("Demo unit"), RowStatus::attention}};
    const QString name = TL_TEXT("Sales type");
    // Must come before the loop, because front() may not be called on an empty string.
    if (modelNumber.isEmpty()) return {name, TL_TEXT("Unknown"), RowStatus::unknown};
    // Only the first character counts, in either case: "MLPF3" matches 'M' and gives the normal
    // retail row, while a letter outside the table falls through to "Other".
    for (const Kind& kind : kinds)
        if (modelNumber.front().toUpper() == QLatin1Char(kind.letter)) return {name, kind.text, kind.status};
    return {name, said("Other ({model})", {{"model", modelNumber}}), RowStatus::unknown};
}

// Reads model, serial and imei from the report, so appleReport has to set them before this call.
ReportSection deviceSection(const QString& udid, const QVariantMap& about, const QString& system, const DeviceReport& report) {
    const QString product = textIn(about, "ProductType"), modelNumber = textIn(about, "ModelNumber");
    ReportSection section{TL_TEXT("Device"), {}};
    // Rows added with `always` appear even when their value is empty; the others are left out, so
    // a device without a second IMEI shows no row for it.
    const auto add = [&](const char* label, const QString& value, bool always = false) {
        if (always || !value.isEmpty()) section.rows << ReportRow{label, value};
    };
    // An empty product type counts as contained in any text, so no empty pair of brackets is added
    // after the model.
    add(TL_TEXT("Model"), report.model.contains(product) ? report.model : report.model + " (" + product + ')', true);
    add(TL_TEXT("Device name"), textIn(about, "DeviceName"), true);
    add(TL_TEXT("iOS version"), system + " (" + textIn(about, "BuildVersion") + ')', true);
    add(TL_TEXT("Serial number"), report.serial, true);
    add(TL_TEXT("IMEI"), report.imei);
    add(TL_TEXT("IMEI 2"), textIn(about, "InternationalMobileEquipmentIdentity2"));
    add(TL_TEXT("Sales model"), modelNumber + textIn(about, "RegionInfo"), true);
    section.rows << salesType(modelNumber);
    add(TL_TEXT("Baseband"), textIn(about, "BasebandVersion"));
    add(TL_TEXT("Wi-Fi address"), textIn(about, "WiFiAddress"));
    add(TL_TEXT("Bluetooth address"), textIn(about, "BluetoothAddress"));
    add(TL_TEXT("UDID"), udid, true);
    return section;
}

// Besides building the rows it sets batteryHealth and cycles in the report, which the first two
// rows then read back.
ReportSection batterySection(const AppleAnswers& answers, DeviceReport& report) {
    const QVariantMap& battery = answers.battery;
    const auto design = numberIn(battery, {"DesignCapacity"});
    auto full = numberIn(battery, {"NominalChargeCapacity", "AppleRawMaxCapacity", "FullChargeCapacity"});
    // Without this a value of 100 would be taken for 100 mAh, both in the health figure and in the
    // capacity row.
    if (full && *full <= 100) full.reset();  // newer systems put a percentage here that is always 100
    const auto cycles = numberIn(battery, {"CycleCount"}), temperature = numberIn(battery, {"Temperature"});
    auto level = numberIn(answers.charge, {"BatteryCurrentCapacity"});
    if (!level) level = numberIn(battery, {"CurrentCapacity"});
    report.batteryHealth = phone::health(full, design);
    // The range is checked before narrowing to int; a count outside it leaves report.cycles as it
    // was and still gets the "Not reported" text at hand.
    if (cycles && *cycles >= 0 && *cycles < 100000) report.cycles = int(*cycles);

    ReportSection section{TL_TEXT("Battery"),
                          {phone::healthRow(report.batteryHealth, TL_TEXT("Not reported by this device")),
                           phone::cyclesRow(report.cycles, 1000, TL_TEXT("Not reported"))}};
    if (design) section.rows << ReportRow{TL_TEXT("Design capacity"), QStringLiteral("%1 mAh").arg(*design)};
    if (full) section.rows << ReportRow{TL_TEXT("Actual full capacity"), QStringLiteral("%1 mAh").arg(*full)};
    // The raw number is in hundredths of a degree: 2950 shows as 29.5 °C, and anything above 4500,
    // that is 45.0 °C, asks for attention.
    if (temperature)
        section.rows << ReportRow{TL_TEXT("Temperature"), QString::number(double(*temperature) / 100, 'f', 1) + " °C",
                                  *temperature <= 4500 ? RowStatus::normal : RowStatus::attention, 1};
    // A level above 100 can't be a percentage, so it gets no row.
    if (level && *level <= 100) {
        const bool charging = answers.charge.value("BatteryIsCharging").toBool();
        section.rows << ReportRow{TL_TEXT("Charge level"),
                                  said(charging ? ScanSentence("{n}% (charging)") : "{n}%", {{"n", *level}})};
    }
    if (const QString serial = textIn(battery, "Serial"); !serial.isEmpty())
        section.rows << ReportRow{TL_TEXT("Battery serial"), serial};
    return section;
}

// Sets report.capacity as well, but only for a positive total; otherwise the field stays untouched
// and the section holds a single "Unknown" row.
ReportSection storageSection(const QVariantMap& disk, DeviceReport& report) {
    const auto total = numberIn(disk, {"TotalDiskCapacity"});
    if (!total || *total <= 0) return {TL_TEXT("Storage"), {{TL_TEXT("Capacity"), TL_TEXT("Unknown")}}};
    report.capacity = phone::storageSize(*total);
    ReportSection section{TL_TEXT("Storage"), {{TL_TEXT("Capacity"), report.capacity + " (" + fmtBytes(*total) + ')'}}};
    // The other number counts what the system would clear away, and is far too high.
    const auto free = numberIn(disk, {"AmountDataAvailable", "TotalDataAvailable"});
    // Tests whether a number was given, not its value, so a completely full device with 0 bytes
    // free still gets its row.
    if (free) section.rows << phone::freeSpaceRow(*free, *total);
    return section;
}

ReportSection securitySection(const AppleAnswers& answers) {
    const QString activation = textIn(answers.about, "ActivationState");
    // An empty state is unknown rather than bad; any text other than "Activated" asks for
    // attention.
    const RowStatus activated = activation.isEmpty()                 ? RowStatus::unknown
                                : activation == TL_TEXT("Activated") ? RowStatus::normal
                                                                     : RowStatus::attention;
    ReportSection section{
        TL_TEXT("Activation and security"),
        {{TL_TEXT("Activation"), activation.isEmpty() ? QString(TL_TEXT("Unknown")) : activation, activated, 3}}};
    // "No" is also what an erased phone says that is still locked to its owner's account.
    section.rows << (answers.findMy.value_or(false)
                         ? ReportRow{TL_TEXT("Find My (Activation Lock)"),
                                     TL_TEXT("On · ask customer to sign out before sale/repair"), RowStatus::attention, 2}
                         : ReportRow{TL_TEXT("Find My (Activation Lock)"), TL_TEXT("The device doesn't tell · check Settings"),
                                     RowStatus::unknown, 2});
    // The type is checked because toBool() on an absent value gives false, which would show as a
    // plain "No" that the device never said.
    if (const QVariant locked = answers.about.value("PasswordProtected"); locked.typeId() == QMetaType::Bool)
        section.rows << ReportRow{TL_TEXT("Locked now"), locked.toBool() ? TL_TEXT("Yes") : TL_TEXT("No")};
    return section;
}

}  // namespace

// ---- what the tools print --------------------------------------------------------------------------

QString pairHint(const QString& answer) {
    // The texts are matched with their case, and the first match wins. An empty answer ends at the
    // general hint, which pair relies on when it stopped before asking at all.
    if (answer.contains("passcode")) return tr("Unlock the device with its passcode, then tap Trust.");
    if (answer.contains("denied")) return tr("Trust was denied on the device. Unplug, reconnect and tap Trust.");
    return tr("Unlock the device and tap \"Trust This Computer\" when asked.");
}

// An empty result means that neither known key held numbers; read takes it as the sign to try the
// next place.
QVariantMap appleBattery(const QString& diagnostics) {
    const QVariantMap all = readPropertyDict(diagnostics);
    QVariantMap battery = all.value("IORegistry").toMap();
    if (battery.isEmpty()) battery = all.value("GasGauge").toMap();
    // Newer systems keep some of the numbers one level deeper.
    const QVariantMap inner = battery.value("BatteryData").toMap();
    // Numbers on the outer level win: if both levels hold CycleCount, the inner one is ignored.
    // The loop walks over its own copy, so inserting into `battery` doesn't disturb it.
    for (auto entry = inner.begin(); entry != inner.end(); ++entry)
        if (!battery.contains(entry.key())) battery.insert(entry.key(), entry.value());
    return battery;
}

DeviceReport appleReport(const QString& udid, const AppleAnswers& answers, DateTime now) {
    const QVariantMap& about = answers.about;
    if (about.isEmpty()) throw ShopError(tr("Could not read the device. Unlock it, tap Trust, and try again."));
    const QString kind = textIn(about, "DeviceClass");
    const bool isPad = kind.compare("ipad", Qt::CaseInsensitive) == 0;
    DeviceReport report{
        .platform = "iOS", .deviceId = udid, .model = appleModelName(textIn(about, "ProductType"), kind), .brand = "Apple"};
    // Whatever is neither an iPad nor a watch counts as a phone, also when the device class is
    // empty.
    report.type = isPad                                             ? DeviceType::tablet
                  : kind.compare("watch", Qt::CaseInsensitive) == 0 ? DeviceType::wearable
                                                                    : DeviceType::phone;
    report.os = isPad ? DeviceOs::ipados : DeviceOs::ios;
    report.osVersion = (isPad ? "iPadOS " : "iOS ") + textIn(about, "ProductVersion");
    report.serial = textIn(about, "SerialNumber");
    report.imei = textIn(about, "InternationalMobileEquipmentIdentity");
    report.time = now;
    // The fields above must be set by now, since deviceSection reads them. The battery and storage
    // builders still change the report here, so it is complete only after this statement.
    report.sections << deviceSection(udid, about, report.osVersion, report) << batterySection(answers, report)
                    << storageSection(answers.disk, report) << securitySection(answers)
                    << phone::partsSection(TL_TEXT("Face ID / Touch ID"),
                                           TL_TEXT("Check Settings › General › About › Parts and Service History"));
    return report;
}

// ---- asking ------------------------------------------------------------------------------------------

#ifdef Q_OS_WIN
constexpr bool serviceAlwaysRuns = true;
#else
constexpr bool serviceAlwaysRuns = false;  // it starts with the first Apple device that is plugged in
#endif

QCoro::Task<QList<UsbDevice>> IosReader::list() {
    const ToolResult listed = co_await DeviceTools::run("idevice_id", {"-l"});
    QList<UsbDevice> devices;
    if (listed.code != 0) {
        // Where the service starts only with a device, a failed listing may just mean that nothing
        // is plugged in, so the list stays empty. Elsewhere an entry without an id, in state
        // "offline", carries the advice to the user.
        if (serviceAlwaysRuns && listed.all().contains("Unable to retrieve device list"))
            devices << UsbDevice{
                "iOS",
                {},
                tr("Apple devices unavailable"),
                "offline",
                tr("No Apple USB service found. On Windows install \"Apple Devices\" from the Microsoft Store (or iTunes), "
                   "then reconnect the cable.")};
        co_return devices;
    }
    QStringList ids;
    // Keeps the first word of each line: "abc123 (USB)" gives "abc123". Devices reached over the
    // network are dropped, and an id listed twice is kept once, at its first place.
    for (const QString& line : listed.out.split('\n'))
        if (const QString id = line.trimmed().section(' ', 0, 0);
            !id.isEmpty() && !line.contains("(Network)") && !ids.contains(id))
            ids << id;
    for (const QString& id : ids) {
        const ToolResult name = co_await DeviceTools::run("idevice_id", {id});
        // "validate" checks an existing pairing, whereas "pair" would bring up the trust dialog
        // merely because the list was refreshed.
        const ToolResult trust = co_await DeviceTools::run("idevicepair", {"-u", id, "validate"});
        const bool paired = trust.all().contains("SUCCESS");
        // A failed name query doesn't drop the device; it is listed under the general name
        // instead.
        const QString called = name.code == 0 ? name.out.trimmed() : QString();
        devices << UsbDevice{"iOS", id, called.isEmpty() ? "iPhone / iPad" : called, paired ? "ready" : "pair",
                             paired ? QString() : pairHint(trust.all())};
    }
    co_return devices;
}

// The parameters are taken by value because the coroutine goes on after its caller's own variables
// may be gone.
QCoro::Task<QString> IosReader::pair(QString udid, std::function<bool()> isWanted) {
    // The tool doesn't wait for the user's answer on the device; so it is asked again and again.
    ToolResult answer;
    // isWanted is asked before every attempt, so giving up takes effect after the current run and
    // pause. The pauses of 30 attempts add up to 60 seconds, with the tool's own running time on
    // top.
    for (int attempt = 0; attempt < 30 && isWanted(); ++attempt) {
        answer = co_await DeviceTools::run("idevicepair", {"-u", udid, "pair"}, std::chrono::seconds(20));
        if (answer.all().contains("SUCCESS")) co_return QString();
        if (answer.all().contains("No device found")) phone::throwUnplugged();
        // Only these answers can still change while the user reaches for the device. Others, such
        // as a denial, end the loop at once and become the hint.
        static const QRegularExpression waits("trust dialog on|passcode|error code");
        if (!waits.match(answer.all()).hasMatch()) break;
        QTimer pause;
        pause.start(std::chrono::seconds(2));
        // Awaiting the timer suspends only this coroutine, so the event loop keeps running during
        // the pause.
        co_await pause;
    }
    co_return pairHint(answer.all());
}

/// A loose cable may be back before the next question.
static QCoro::Task<QString> answerOf(QString tool, QStringList arguments) {
    // The exit code is not looked at: a refused question returns whatever was printed, and the
    // readers of that text have to cope with an empty one.
    const ToolResult result = co_await DeviceTools::run(tool, arguments);
    if (result.all().contains("No device found")) phone::throwUnplugged();
    co_return result.out;
}

QCoro::Task<DeviceReport> IosReader::read(QString udid) {
    // "-x" asks for the answer as an XML property list, the form that the property list readers
    // take.
    const auto ask = [udid](QStringList more) {
        return answerOf("ideviceinfo", QStringList{"-u", udid} + more + QStringList{"-x"});
    };
    const auto diagnose = [udid](QStringList what) { return answerOf("idevicediagnostics", QStringList{"-u", udid} + what); };
    AppleAnswers answers;
    answers.about = readPropertyDict(co_await ask({}));
    // appleReport throws its ShopError for an empty `about`, so the remaining questions are not
    // put to a device that won't talk.
    if (answers.about.isEmpty()) co_return appleReport(udid, answers);
    answers.disk = readPropertyDict(co_await ask({"-q", "com.apple.disk_usage"}));
    answers.charge = readPropertyDict(co_await ask({"-q", "com.apple.mobile.battery"}));
    // The whole domain stays silent; the one key answers.
    const auto findMy = readPropertyList(co_await ask({"-q", "com.apple.fmip", "-k", "IsAssociated"}));
    if (findMy && findMy->typeId() == QMetaType::Bool) answers.findMy = findMy->toBool();
    // Each generation keeps its battery's numbers elsewhere.
    for (const QStringList& place :
         {QStringList{"ioregentry", "AppleSmartBattery"}, {"ioregentry", "AppleARMPMUCharger"}, {"diagnostics", "GasGauge"}}) {
        // Each round replaces the previous answer, and the first place with numbers ends the
        // search. If none has any, the battery section falls back to its "not reported" texts.
        answers.battery = appleBattery(co_await diagnose(place));
        if (!answers.battery.isEmpty()) break;
    }
    // A device pulled out midway could leave empty answers that look like refusals, so it must
    // still be listed before a report is made of them.
    if (!(co_await DeviceTools::run("idevice_id", {"-l"})).out.contains(udid)) phone::throwUnplugged();
    co_return appleReport(udid, answers);
}
