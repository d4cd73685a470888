#include "models/checklists.h"

#include <QRegularExpression>
#include <algorithm>
#include <span>

#include "l10n/l10n.h"

namespace {

struct Row {
    const char* category;
    const char* label;
    int weight;
    bool phoneOnly = false;
};

constexpr Row mobileRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on and boots"), 5},
    {TL_TEXT("Display"), TL_TEXT("Display: pixels, lines, burn-in, brightness"), 3},
    {TL_TEXT("Display"), TL_TEXT("Touchscreen: full surface responds"), 3},
    {TL_TEXT("Battery"), TL_TEXT("Battery health (record % from Settings)"), 3},
    {TL_TEXT("Battery"), TL_TEXT("Charging via cable"), 3},
    {TL_TEXT("Battery"), TL_TEXT("Wireless charging"), 1},
    {TL_TEXT("Cameras"), TL_TEXT("Rear camera(s) and focus"), 2},
    {TL_TEXT("Cameras"), TL_TEXT("Front camera"), 2},
    {TL_TEXT("Cameras"), TL_TEXT("Flash / torch"), 1},
    {TL_TEXT("Audio"), TL_TEXT("Earpiece speaker"), 2, true},
    {TL_TEXT("Audio"), TL_TEXT("Loudspeaker"), 2},
    {TL_TEXT("Audio"), TL_TEXT("Microphone(s)"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Power / side button"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Volume buttons"), 1},
    {TL_TEXT("Controls"), TL_TEXT("Vibration motor"), 1, true},
    {TL_TEXT("Biometrics"), TL_TEXT("Face ID / Touch ID / fingerprint"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("Wi-Fi"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("Bluetooth"), 1},
    {TL_TEXT("Connectivity"), TL_TEXT("Cellular / SIM"), 2, true},
    {TL_TEXT("Connectivity"), TL_TEXT("GPS / location"), 1},
    {TL_TEXT("Sensors"), TL_TEXT("Proximity and ambient light"), 1, true},
    {TL_TEXT("Condition"), TL_TEXT("Liquid damage indicators"), 2},
    {TL_TEXT("Condition"), TL_TEXT("Frame, back glass and housing"), 1},
};

constexpr Row laptopRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on, POSTs and boots to OS"), 5},
    {TL_TEXT("Display"), TL_TEXT("Display: pixels, backlight, lines"), 3},
    {TL_TEXT("Display"), TL_TEXT("Hinges and lid"), 1},
    {TL_TEXT("Input"), TL_TEXT("Keyboard: all keys"), 3},
    {TL_TEXT("Input"), TL_TEXT("Trackpad and clicks"), 2},
    {TL_TEXT("Battery"), TL_TEXT("Battery holds charge"), 3},
    {TL_TEXT("Battery"), TL_TEXT("Charger and charging port"), 3},
    {TL_TEXT("Storage"), TL_TEXT("Storage health (SMART)"), 5},
    {TL_TEXT("Memory"), TL_TEXT("Memory test (RAM)"), 3},
    {TL_TEXT("Thermal"), TL_TEXT("Fans and temperatures under load"), 2},
    {TL_TEXT("Audio / video"), TL_TEXT("Speakers"), 1},
    {TL_TEXT("Audio / video"), TL_TEXT("Microphone"), 1},
    {TL_TEXT("Audio / video"), TL_TEXT("Webcam"), 1},
    {TL_TEXT("Connectivity"), TL_TEXT("USB / USB-C ports"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("Video output (HDMI / DisplayPort)"), 1},
    {TL_TEXT("Connectivity"), TL_TEXT("Wi-Fi"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("Bluetooth"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Liquid damage / corrosion"), 2},
    {TL_TEXT("Condition"), TL_TEXT("Chassis and cosmetics"), 1},
};

constexpr Row desktopRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Power supply"), 5},
    {TL_TEXT("Power"), TL_TEXT("POST and boot to OS"), 5},
    {TL_TEXT("Display"), TL_TEXT("Video output / built-in display"), 3},
    {TL_TEXT("Storage"), TL_TEXT("Storage health (SMART)"), 5},
    {TL_TEXT("Memory"), TL_TEXT("Memory test (RAM)"), 3},
    {TL_TEXT("Thermal"), TL_TEXT("Fans, dust and temperatures"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("USB and front-panel ports"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("Network (LAN / Wi-Fi)"), 2},
    {TL_TEXT("Audio / video"), TL_TEXT("Audio output"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Noise, case and cosmetics"), 1},
};

constexpr Row audioRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on / standby works"), 5},
    {TL_TEXT("Power"), TL_TEXT("Protection relay engages"), 3},
    {TL_TEXT("Power"), TL_TEXT("Fuses and mains wiring safe"), 5},
    {TL_TEXT("Output"), TL_TEXT("Left channel output"), 3},
    {TL_TEXT("Output"), TL_TEXT("Right channel output"), 3},
    {TL_TEXT("Output"), TL_TEXT("DC offset within spec (record mV)"), 3},
    {TL_TEXT("Output"), TL_TEXT("Bias / idle current set (record mA)"), 2},
    {TL_TEXT("Output"), TL_TEXT("Hum and noise floor"), 2},
    {TL_TEXT("Output"), TL_TEXT("Clean at rated power (no clipping/oscillation)"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Volume pot: no crackle"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Balance and tone controls"), 1},
    {TL_TEXT("Controls"), TL_TEXT("Input selector and switches"), 2},
    {TL_TEXT("Inputs / outputs"), TL_TEXT("Line inputs"), 2},
    {TL_TEXT("Inputs / outputs"), TL_TEXT("Phono stage"), 1},
    {TL_TEXT("Inputs / outputs"), TL_TEXT("Tape / pre-out / main-in"), 1},
    {TL_TEXT("Inputs / outputs"), TL_TEXT("Headphone output"), 1},
    {TL_TEXT("Inputs / outputs"), TL_TEXT("Speaker terminals and A/B switching"), 2},
    {TL_TEXT("Condition"), TL_TEXT("Meters, lamps and display"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Chassis, knobs and cosmetics"), 1},
};

constexpr Row turntableRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on, platter starts"), 5},
    {TL_TEXT("Drive"), TL_TEXT("Speed 33 / 45 within spec (record %)"), 3},
    {TL_TEXT("Drive"), TL_TEXT("Wow and flutter / speed stability"), 2},
    {TL_TEXT("Drive"), TL_TEXT("Pitch control and reset"), 2},
    {TL_TEXT("Tonearm"), TL_TEXT("Tonearm bearings and lift"), 3},
    {TL_TEXT("Tonearm"), TL_TEXT("Tracking force and anti-skate set"), 2},
    {TL_TEXT("Tonearm"), TL_TEXT("Cartridge and stylus condition"), 3},
    {TL_TEXT("Output"), TL_TEXT("Left and right channel output"), 3},
    {TL_TEXT("Output"), TL_TEXT("Hum / grounding"), 2},
    {TL_TEXT("Output"), TL_TEXT("Phono cable and ground lead"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Dust cover, hinges and feet"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Platter mat, strobe and lights"), 1},
};

constexpr Row djGearRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on / boots"), 5},
    {TL_TEXT("Power"), TL_TEXT("Firmware version recorded"), 1},
    {TL_TEXT("Connectivity"), TL_TEXT("USB / computer connection (Rekordbox, Serato)"), 3},
    {TL_TEXT("Outputs"), TL_TEXT("Master output L/R"), 3},
    {TL_TEXT("Outputs"), TL_TEXT("Booth output"), 2},
    {TL_TEXT("Outputs"), TL_TEXT("Headphone cue"), 2},
    {TL_TEXT("Inputs"), TL_TEXT("Mic input"), 1},
    {TL_TEXT("Controls"), TL_TEXT("Channel faders"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Crossfader"), 3},
    {TL_TEXT("Controls"), TL_TEXT("EQ and trim knobs"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Jog wheels (touch and rotation)"), 3},
    {TL_TEXT("Controls"), TL_TEXT("Buttons and performance pads"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Pitch / tempo faders"), 2},
    {TL_TEXT("Display"), TL_TEXT("Screens and LEDs"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Chassis and cosmetics"), 1},
};

constexpr Row consoleRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on"), 5},
    {TL_TEXT("Power"), TL_TEXT("Boots to dashboard"), 5},
    {TL_TEXT("Display"), TL_TEXT("HDMI output"), 3},
    {TL_TEXT("Media"), TL_TEXT("Disc drive"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Controllers and pairing"), 2},
    {TL_TEXT("Storage"), TL_TEXT("Storage health"), 3},
    {TL_TEXT("Thermal"), TL_TEXT("Fans and thermals"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("Wi-Fi / LAN"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("USB ports"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Case and cosmetics"), 1},
};

constexpr Row wearableRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on"), 5},          {TL_TEXT("Display"), TL_TEXT("Display"), 3},
    {TL_TEXT("Display"), TL_TEXT("Touch input"), 3},      {TL_TEXT("Battery"), TL_TEXT("Battery life"), 3},
    {TL_TEXT("Battery"), TL_TEXT("Charging"), 3},         {TL_TEXT("Sensors"), TL_TEXT("Heart rate / health sensors"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Buttons / crown"), 2}, {TL_TEXT("Connectivity"), TL_TEXT("Pairing with phone"), 2},
    {TL_TEXT("Condition"), TL_TEXT("Water seal"), 1},     {TL_TEXT("Condition"), TL_TEXT("Case and strap"), 1},
};

constexpr Row cameraRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on, battery recognised"), 5},
    {TL_TEXT("Imaging"), TL_TEXT("Sensor: dead or hot pixels, dust"), 3},
    {TL_TEXT("Imaging"), TL_TEXT("Autofocus and image stabilisation"), 3},
    {TL_TEXT("Imaging"), TL_TEXT("Shutter fires at all speeds (record count)"), 3},
    {TL_TEXT("Lens"), TL_TEXT("Lens mount, contacts and aperture"), 3},
    {TL_TEXT("Lens"), TL_TEXT("Zoom and focus rings, haze or fungus"), 2},
    {TL_TEXT("Display"), TL_TEXT("Rear screen and viewfinder"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Dials, buttons and card door"), 2},
    {TL_TEXT("Media"), TL_TEXT("Memory card slots read and write"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("USB, HDMI, Wi-Fi"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Body, seals and rubber grips"), 1},
};

constexpr Row droneRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Battery and charger, cell balance"), 5},
    {TL_TEXT("Flight"), TL_TEXT("Motors spin up evenly, no noise"), 5},
    {TL_TEXT("Flight"), TL_TEXT("Propellers and arms undamaged"), 3},
    {TL_TEXT("Flight"), TL_TEXT("IMU and compass calibrated"), 3},
    {TL_TEXT("Flight"), TL_TEXT("GPS lock and return-to-home"), 3},
    {TL_TEXT("Camera"), TL_TEXT("Gimbal moves freely and levels"), 3},
    {TL_TEXT("Camera"), TL_TEXT("Camera records video and photos"), 2},
    {TL_TEXT("Link"), TL_TEXT("Remote controller pairing and range"), 3},
    {TL_TEXT("Link"), TL_TEXT("Obstacle sensors"), 2},
    {TL_TEXT("Power"), TL_TEXT("Firmware version recorded"), 1},
    {TL_TEXT("Condition"), TL_TEXT("Shell, legs and cosmetics"), 1},
};

constexpr Row scooterRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on, display shows no error code"), 5},
    {TL_TEXT("Battery"), TL_TEXT("Battery voltage and range (record V)"), 3},
    {TL_TEXT("Battery"), TL_TEXT("Charging port and charger"), 3},
    {TL_TEXT("Drive"), TL_TEXT("Motor runs under load"), 5},
    {TL_TEXT("Brakes"), TL_TEXT("Front and rear brakes"), 5},
    {TL_TEXT("Brakes"), TL_TEXT("Electronic brake / regen"), 2},
    {TL_TEXT("Wheels"), TL_TEXT("Tyres, inner tubes and pressure"), 3},
    {TL_TEXT("Wheels"), TL_TEXT("Bearings and wheel play"), 2},
    {TL_TEXT("Frame"), TL_TEXT("Folding mechanism and stem play"), 3},
    {TL_TEXT("Lights"), TL_TEXT("Front, rear and brake lights"), 2},
    {TL_TEXT("Controls"), TL_TEXT("Throttle, bell and buttons"), 2},
    {TL_TEXT("Condition"), TL_TEXT("Frame, deck and water ingress"), 1},
};

constexpr Row otherRows[] = {
    {TL_TEXT("Power"), TL_TEXT("Powers on safely"), 5},
    {TL_TEXT("Function"), TL_TEXT("Main function works"), 5},
    {TL_TEXT("Power"), TL_TEXT("Cables and mains safety"), 3},
    {TL_TEXT("Controls"), TL_TEXT("Controls and switches"), 2},
    {TL_TEXT("Connectivity"), TL_TEXT("Ports and connectivity"), 2},
    {TL_TEXT("Condition"), TL_TEXT("Case and cosmetics"), 1},
};

const struct {
    const char* name;
    DeviceType type;
    std::span<const Row> rows;
} lists[] = {
    {"phone", DeviceType::phone, mobileRows},         {"tablet", DeviceType::tablet, mobileRows},
    {"laptop", DeviceType::laptop, laptopRows},       {"desktop", DeviceType::desktop, desktopRows},
    {"audio", DeviceType::audio, audioRows},          {"turntable", DeviceType::turntable, turntableRows},
    {"djGear", DeviceType::djGear, djGearRows},       {"console", DeviceType::console, consoleRows},
    {"wearable", DeviceType::wearable, wearableRows}, {"camera", DeviceType::camera, cameraRows},
    {"drone", DeviceType::drone, droneRows},          {"scooter", DeviceType::scooter, scooterRows},
    {"other", DeviceType::other, otherRows},
};

/// "Display: pixels, lines" becomes "display_pixels_lines".
QString slug(const QString& text) {
    static const QRegularExpression others("[^a-z0-9]+");
    return text.toLower().replace(others, " ").trimmed().replace(' ', '_');
}

QList<CheckResult> checksOf(std::span<const Row> rows, DeviceType type) {
    QList<CheckResult> checks;
    for (const Row& row : rows) {
        if (row.phoneOnly && type != DeviceType::phone) continue;
        CheckResult check;
        check.category = row.category;
        check.label = row.label;
        check.key = "m." + slug(check.category) + "." + slug(check.label);
        check.weight = row.weight;
        checks << check;
    }
    return checks;
}

/// What stands for the checks of a list that passed, marked '1', and for those that nobody tested. It is made so that an
/// earlier version takes it for a check that somebody added.
CheckResult lineFor(const StandardList& list, const QString& marks) {
    CheckResult line{
        .key = "c." + list.name + '.' + marks, .category = TL_TEXT("Checklist"), .label = TL_TEXT("Checklist"), .weight = 0};
    for (qsizetype i = 0; i < marks.size(); ++i)
        if (marks[i] == u'1') line.weight += list.checks[i].weight;
    if (const qsizetype passed = marks.count(u'1')) {
        line.status = CheckStatus::pass;
        line.detail = QString::number(passed) + " / " + QString::number(marks.size());
    }
    return line;
}

CheckResult passed(CheckResult check) {
    check.status = CheckStatus::pass;
    return check;
}

/// None when this is a check like any other, or when somebody changed the line.
std::optional<QList<CheckResult>> listIn(const CheckResult& line, const QList<StandardList>& lists) {
    const QStringList parts = line.isCustom() ? line.key.split(u'.') : QStringList();
    if (parts.size() != 3) return {};
    const auto list = std::ranges::find(lists, parts[1], &StandardList::name);
    if (list == lists.end() || parts[2].size() != list->checks.size() || line != lineFor(*list, parts[2])) return {};
    QList<CheckResult> checks = list->checks;
    for (qsizetype i = 0; i < checks.size(); ++i)
        if (parts[2][i] == u'1') checks[i] = passed(checks[i]);
    return checks;
}

}  // namespace

const QList<StandardList>& standardLists() {
    static const QList<StandardList> all = [] {
        QList<StandardList> all;
        for (const auto& [name, type, rows] : lists) all << StandardList{name, type, checksOf(rows, type)};
        return all;
    }();
    return all;
}

const QList<CheckResult>& checklistFor(DeviceType type) {
    const QList<StandardList>& all = standardLists();
    return std::find_if(all.crbegin(), all.crend(), [&](const StandardList& list) { return list.type == type; })->checks;
}

QList<CheckResult> onChecklist(QList<CheckResult> checks, QList<CheckResult> list) {
    if (checks.isEmpty()) return list;
    for (CheckResult& check : list) {
        const auto answer = std::ranges::find(checks, check.key, &CheckResult::key);
        if (answer == checks.end()) continue;
        check = *answer;
        checks.erase(answer);
    }
    const auto lastAutomated = std::find_if(checks.crbegin(), checks.crend(), std::mem_fn(&CheckResult::automated));
    const qsizetype at = checks.crend() - lastAutomated;
    return checks.first(at) + list + checks.sliced(at);
}

int answersNotOn(const QList<CheckResult>& list, const QList<CheckResult>& checks) {
    return int(std::ranges::count_if(checks, [&](const CheckResult& check) {
        const bool isAnswered = check.status != CheckStatus::notTested || !check.detail.isEmpty();
        return isAnswered && !check.automated && !check.isCustom() &&
               std::ranges::find(list, check.key, &CheckResult::key) == list.end();
    }));
}

QList<CheckResult> shortChecks(const QList<CheckResult>& checks, const QList<StandardList>& lists) {
    const auto isListed = [](const CheckResult& check) { return !check.automated && !check.isCustom(); };
    const qsizetype listed = std::ranges::count_if(checks, isListed);
    for (const StandardList& list : lists) {
        if (list.checks.size() != listed) continue;
        QList<CheckResult> shorter = checks;
        QString marks;
        for (const CheckResult& untested : list.checks) {
            const auto check = std::ranges::find(shorter, untested.key, &CheckResult::key);
            const bool isKnown = check != shorter.end();
            const bool hasPassed = isKnown && *check == passed(untested);
            marks += hasPassed ? u'1' : u'0';
            if (hasPassed || (isKnown && *check == untested)) shorter.erase(check);
        }
        shorter << lineFor(list, marks);
        if (shorter.size() < checks.size() && wholeChecks(shorter, lists) == checks) return shorter;
    }
    return checks;
}

QList<CheckResult> wholeChecks(const QList<CheckResult>& checks, const QList<StandardList>& lists) {
    for (qsizetype i = 0; i < checks.size(); ++i) {
        const auto list = listIn(checks[i], lists);
        if (!list) continue;
        QList<CheckResult> others = checks;
        others.removeAt(i);
        // An earlier version may have loaded the list anew. That nobody tested again what had passed says nothing.
        others.removeIf(
            [&](const CheckResult& check) { return check.status == CheckStatus::notTested && list->contains(passed(check)); });
        return onChecklist(std::move(others), *list);
    }
    return checks;
}
