#include "data/checklists.h"

#include <QRegularExpression>
#include <span>

namespace {

struct Row {
    const char* category;
    const char* label;
    int weight;
    bool phoneOnly = false;
};

constexpr Row mobileRows[] = {
    {"Power", "Powers on and boots", 5},
    {"Display", "Display: pixels, lines, burn-in, brightness", 3},
    {"Display", "Touchscreen: full surface responds", 3},
    {"Battery", "Battery health (record % from Settings)", 3},
    {"Battery", "Charging via cable", 3},
    {"Battery", "Wireless charging", 1},
    {"Cameras", "Rear camera(s) and focus", 2},
    {"Cameras", "Front camera", 2},
    {"Cameras", "Flash / torch", 1},
    {"Audio", "Earpiece speaker", 2, true},
    {"Audio", "Loudspeaker", 2},
    {"Audio", "Microphone(s)", 2},
    {"Controls", "Power / side button", 2},
    {"Controls", "Volume buttons", 1},
    {"Controls", "Vibration motor", 1, true},
    {"Biometrics", "Face ID / Touch ID / fingerprint", 2},
    {"Connectivity", "Wi-Fi", 2},
    {"Connectivity", "Bluetooth", 1},
    {"Connectivity", "Cellular / SIM", 2, true},
    {"Connectivity", "GPS / location", 1},
    {"Sensors", "Proximity and ambient light", 1, true},
    {"Condition", "Liquid damage indicators", 2},
    {"Condition", "Frame, back glass and housing", 1},
};

constexpr Row laptopRows[] = {
    {"Power", "Powers on, POSTs and boots to OS", 5},
    {"Display", "Display: pixels, backlight, lines", 3},
    {"Display", "Hinges and lid", 1},
    {"Input", "Keyboard: all keys", 3},
    {"Input", "Trackpad and clicks", 2},
    {"Battery", "Battery holds charge", 3},
    {"Battery", "Charger and charging port", 3},
    {"Storage", "Storage health (SMART)", 5},
    {"Memory", "Memory test (RAM)", 3},
    {"Thermal", "Fans and temperatures under load", 2},
    {"Audio / video", "Speakers", 1},
    {"Audio / video", "Microphone", 1},
    {"Audio / video", "Webcam", 1},
    {"Connectivity", "USB / USB-C ports", 2},
    {"Connectivity", "Video output (HDMI / DisplayPort)", 1},
    {"Connectivity", "Wi-Fi", 2},
    {"Connectivity", "Bluetooth", 1},
    {"Condition", "Liquid damage / corrosion", 2},
    {"Condition", "Chassis and cosmetics", 1},
};

constexpr Row desktopRows[] = {
    {"Power", "Power supply", 5},
    {"Power", "POST and boot to OS", 5},
    {"Display", "Video output / built-in display", 3},
    {"Storage", "Storage health (SMART)", 5},
    {"Memory", "Memory test (RAM)", 3},
    {"Thermal", "Fans, dust and temperatures", 2},
    {"Connectivity", "USB and front-panel ports", 2},
    {"Connectivity", "Network (LAN / Wi-Fi)", 2},
    {"Audio / video", "Audio output", 1},
    {"Condition", "Noise, case and cosmetics", 1},
};

constexpr Row audioRows[] = {
    {"Power", "Powers on / standby works", 5},
    {"Power", "Protection relay engages", 3},
    {"Power", "Fuses and mains wiring safe", 5},
    {"Output", "Left channel output", 3},
    {"Output", "Right channel output", 3},
    {"Output", "DC offset within spec (record mV)", 3},
    {"Output", "Bias / idle current set (record mA)", 2},
    {"Output", "Hum and noise floor", 2},
    {"Output", "Clean at rated power (no clipping/oscillation)", 2},
    {"Controls", "Volume pot: no crackle", 2},
    {"Controls", "Balance and tone controls", 1},
    {"Controls", "Input selector and switches", 2},
    {"Inputs / outputs", "Line inputs", 2},
    {"Inputs / outputs", "Phono stage", 1},
    {"Inputs / outputs", "Tape / pre-out / main-in", 1},
    {"Inputs / outputs", "Headphone output", 1},
    {"Inputs / outputs", "Speaker terminals and A/B switching", 2},
    {"Condition", "Meters, lamps and display", 1},
    {"Condition", "Chassis, knobs and cosmetics", 1},
};

constexpr Row turntableRows[] = {
    {"Power", "Powers on, platter starts", 5},
    {"Drive", "Speed 33 / 45 within spec (record %)", 3},
    {"Drive", "Wow and flutter / speed stability", 2},
    {"Drive", "Pitch control and reset", 2},
    {"Tonearm", "Tonearm bearings and lift", 3},
    {"Tonearm", "Tracking force and anti-skate set", 2},
    {"Tonearm", "Cartridge and stylus condition", 3},
    {"Output", "Left and right channel output", 3},
    {"Output", "Hum / grounding", 2},
    {"Output", "Phono cable and ground lead", 1},
    {"Condition", "Dust cover, hinges and feet", 1},
    {"Condition", "Platter mat, strobe and lights", 1},
};

constexpr Row djGearRows[] = {
    {"Power", "Powers on / boots", 5},
    {"Power", "Firmware version recorded", 1},
    {"Connectivity", "USB / computer connection (Rekordbox, Serato)", 3},
    {"Outputs", "Master output L/R", 3},
    {"Outputs", "Booth output", 2},
    {"Outputs", "Headphone cue", 2},
    {"Inputs", "Mic input", 1},
    {"Controls", "Channel faders", 2},
    {"Controls", "Crossfader", 3},
    {"Controls", "EQ and trim knobs", 2},
    {"Controls", "Jog wheels (touch and rotation)", 3},
    {"Controls", "Buttons and performance pads", 2},
    {"Controls", "Pitch / tempo faders", 2},
    {"Display", "Screens and LEDs", 1},
    {"Condition", "Chassis and cosmetics", 1},
};

constexpr Row consoleRows[] = {
    {"Power", "Powers on", 5},
    {"Power", "Boots to dashboard", 5},
    {"Display", "HDMI output", 3},
    {"Media", "Disc drive", 2},
    {"Controls", "Controllers and pairing", 2},
    {"Storage", "Storage health", 3},
    {"Thermal", "Fans and thermals", 2},
    {"Connectivity", "Wi-Fi / LAN", 2},
    {"Connectivity", "USB ports", 1},
    {"Condition", "Case and cosmetics", 1},
};

constexpr Row wearableRows[] = {
    {"Power", "Powers on", 5},          {"Display", "Display", 3},
    {"Display", "Touch input", 3},      {"Battery", "Battery life", 3},
    {"Battery", "Charging", 3},         {"Sensors", "Heart rate / health sensors", 2},
    {"Controls", "Buttons / crown", 2}, {"Connectivity", "Pairing with phone", 2},
    {"Condition", "Water seal", 1},     {"Condition", "Case and strap", 1},
};

constexpr Row cameraRows[] = {
    {"Power", "Powers on, battery recognised", 5},       {"Imaging", "Sensor: dead or hot pixels, dust", 3},
    {"Imaging", "Autofocus and image stabilisation", 3}, {"Imaging", "Shutter fires at all speeds (record count)", 3},
    {"Lens", "Lens mount, contacts and aperture", 3},    {"Lens", "Zoom and focus rings, haze or fungus", 2},
    {"Display", "Rear screen and viewfinder", 2},        {"Controls", "Dials, buttons and card door", 2},
    {"Media", "Memory card slots read and write", 2},    {"Connectivity", "USB, HDMI, Wi-Fi", 1},
    {"Condition", "Body, seals and rubber grips", 1},
};

constexpr Row droneRows[] = {
    {"Power", "Battery and charger, cell balance", 5},
    {"Flight", "Motors spin up evenly, no noise", 5},
    {"Flight", "Propellers and arms undamaged", 3},
    {"Flight", "IMU and compass calibrated", 3},
    {"Flight", "GPS lock and return-to-home", 3},
    {"Camera", "Gimbal moves freely and levels", 3},
    {"Camera", "Camera records video and photos", 2},
    {"Link", "Remote controller pairing and range", 3},
    {"Link", "Obstacle sensors", 2},
    {"Power", "Firmware version recorded", 1},
    {"Condition", "Shell, legs and cosmetics", 1},
};

constexpr Row scooterRows[] = {
    {"Power", "Powers on, display shows no error code", 5},
    {"Battery", "Battery voltage and range (record V)", 3},
    {"Battery", "Charging port and charger", 3},
    {"Drive", "Motor runs under load", 5},
    {"Brakes", "Front and rear brakes", 5},
    {"Brakes", "Electronic brake / regen", 2},
    {"Wheels", "Tyres, inner tubes and pressure", 3},
    {"Wheels", "Bearings and wheel play", 2},
    {"Frame", "Folding mechanism and stem play", 3},
    {"Lights", "Front, rear and brake lights", 2},
    {"Controls", "Throttle, bell and buttons", 2},
    {"Condition", "Frame, deck and water ingress", 1},
};

constexpr Row otherRows[] = {
    {"Power", "Powers on safely", 5},
    {"Function", "Main function works", 5},
    {"Power", "Cables and mains safety", 3},
    {"Controls", "Controls and switches", 2},
    {"Connectivity", "Ports and connectivity", 2},
    {"Condition", "Case and cosmetics", 1},
};

std::span<const Row> rowsOf(DeviceType type) {
    switch (type) {
        case DeviceType::phone:
        case DeviceType::tablet:
            return mobileRows;
        case DeviceType::laptop:
            return laptopRows;
        case DeviceType::desktop:
            return desktopRows;
        case DeviceType::audio:
            return audioRows;
        case DeviceType::turntable:
            return turntableRows;
        case DeviceType::djGear:
            return djGearRows;
        case DeviceType::console:
            return consoleRows;
        case DeviceType::wearable:
            return wearableRows;
        case DeviceType::camera:
            return cameraRows;
        case DeviceType::drone:
            return droneRows;
        case DeviceType::scooter:
            return scooterRows;
        case DeviceType::other:
            break;
    }
    return otherRows;
}

/// "Display: pixels, lines" becomes "display_pixels_lines".
QString slug(const QString& text) {
    static const QRegularExpression others("[^a-z0-9]+");
    return text.toLower().replace(others, " ").trimmed().replace(' ', '_');
}

}  // namespace

QList<CheckResult> checklistFor(DeviceType type) {
    QList<CheckResult> checks;
    for (const Row& row : rowsOf(type)) {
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
