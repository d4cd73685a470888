/*
 * Turns the bytes of multimeters into readings, from three formats: a binary frame with a checksum
 * over the cable, and a text frame or three words over Bluetooth. The cable protocol collects
 * bytes across calls, since frames may arrive split or joined, and looks for a start and a right
 * sum. The Bluetooth protocol takes each message as one frame and tries the words first, then the
 * text. The frame readers themselves keep no state.
 */
#include "bench/meter_frames.h"

#include <bit>
#include <cmath>
#include <map>

#include "l10n/l10n.h"

namespace {

// A plain char may be signed: 0xAB would then be negative and spoil sums, shifts and comparisons.
uchar at(const QByteArray& bytes, qsizetype i) { return uchar(bytes[i]); }

/// Fills in a number as the display writes it, with its decimals.
void setNumber(MeterReading& reading, const QByteArray& text) {
    bool ok = false;
    const double value = text.toDouble(&ok);
    if (!ok) return;
    reading.value = value;
    const auto point = text.indexOf('.');
    // "-1.230" has 6 characters and its point at index 2, so 6 - 2 - 1 = 3 decimals; the last
    // zero, which the double can't hold, still counts.
    reading.decimals = point < 0 ? 0 : int(text.size() - point - 1);
}

// ---- over the cable ------------------------------------------------------------------------------

struct Function {
    MeterMode mode;
    std::vector<const char*> units;  // by range
};

// Null for an unknown code. The length of the unit list is also the number of ranges that are
// accepted, so a list must have one entry for each range, even where the units repeat.
const Function* functionOf(int code) {
    using M = MeterMode;
    static const std::map<int, Function> functions{
        {0x00, {M::acVolts, {"V", "V", "V", "V"}}},
        {0x01, {M::acVolts, {"mV", "mV"}}},
        {0x02, {M::dcVolts, {"V", "V", "V", "V"}}},
        {0x03, {M::dcVolts, {"mV", "mV"}}},
        {0x04, {M::frequency, {"Hz", "Hz", "kHz", "kHz", "kHz", "MHz", "MHz", "MHz"}}},
        {0x05, {M::other, {"%"}}},
        {0x06, {M::ohms, {"Ω", "kΩ", "kΩ", "kΩ", "MΩ", "MΩ", "MΩ"}}},
        {0x07, {M::continuity, {"Ω"}}},
        {0x08, {M::diode, {"V"}}},
        {0x09, {M::capacitance, {"nF", "nF", "µF", "µF", "µF", "mF", "mF", "mF"}}},
        {0x0A, {M::temperature, {"°C", "°C"}}},
        {0x0B, {M::temperature, {"°F", "°F"}}},
        {0x0C, {M::dcAmps, {"µA", "µA"}}},
        {0x0D, {M::acAmps, {"µA", "µA"}}},
        {0x0E, {M::dcAmps, {"mA", "mA"}}},
        {0x0F, {M::acAmps, {"mA", "mA"}}},
        {0x10, {M::dcAmps, {"A", "A"}}},
        {0x11, {M::acAmps, {"A", "A"}}},
        {0x12, {M::other, {""}}},
        {0x15, {M::acVolts, {"V", "V"}}},
        {0x18, {M::acVolts, {"V", "V", "V", "V"}}},
        {0x19, {M::acVolts, {"V", "V", "V", "V"}}},
    };
    const auto found = functions.find(code);
    return found == functions.end() ? nullptr : &found->second;
}

constexpr int usbFrameSize = 19;
constexpr char usbStart[] = "\xAB\xCD";

// The last two bytes hold the sum of all bytes before them, high byte first. In the request below,
// AB + CD + 03 + 5E is 0x1D9, sent as 01 D9. The frame must have at least two bytes.
bool sumIsRight(const QByteArray& frame) {
    int sum = 0;
    for (qsizetype i = 0; i < frame.size() - 2; ++i) sum += at(frame, i);
    return sum == (at(frame, frame.size() - 2) << 8 | at(frame, frame.size() - 1));
}

}  // namespace

std::optional<MeterReading> readUsbFrame(const QByteArray& frame) {
    // The length is tested first, because the later tests and reads index into the frame without a
    // check.
    if (frame.size() != usbFrameSize || !frame.startsWith(usbStart) || at(frame, 2) != 0x10 || !sumIsRight(frame)) return {};
    const int code = at(frame, 3), range = at(frame, 4) & 0x0F, kept = at(frame, 14), peak = at(frame, 16);
    MeterReading reading;
    reading.rel = kept & 1;
    reading.hold = (kept & 0x0E) || (peak & 6);
    const Function* function = functionOf(code);
    // The live-wire finder shows bars; what is not known shows no number either.
    if (!function || range >= int(function->units.size())) return reading;
    reading.mode = function->mode;
    reading.unit = QString::fromUtf8(function->units[size_t(range)]);
    if (code == 0x19 && !(peak & 8)) reading.mode = MeterMode::dcVolts;  // it sends the two parts in turn

    // The seven characters are what the display shows, with blanks as padding. For the overload
    // test the points are taken out too, so "O.L" counts like "OL". Text that is neither overload
    // nor a number leaves the value empty.
    QByteArray text = frame.mid(5, 7);
    text.replace(' ', "");
    const QByteArray letters = QByteArray(text).replace('.', "");
    reading.overload = letters == "OL" || letters == "-OL";
    if (!reading.overload) setNumber(reading, text);
    return reading;
}

QByteArray UsbMeterProtocol::request() const { return QByteArray("\xAB\xCD\x03\x5E\x01\xD9", 6); }

QList<MeterReading> UsbMeterProtocol::take(const QByteArray& bytes) {
    m_buffer += bytes;
    QList<MeterReading> readings;
    for (;;) {
        const auto start = m_buffer.indexOf(usbStart);
        // Drops what stands before a start. Where there is none the last byte stays, as it may be
        // an AB whose CD comes with the next piece.
        m_buffer.remove(0, start < 0 ? std::max<qsizetype>(m_buffer.size() - 1, 0) : start);
        if (start < 0 || m_buffer.size() < 3) return readings;
        // The third byte counts what follows it: 0x10 in a reading gives 16 + 3 = 19 bytes.
        const int size = at(m_buffer, 2) + 3;
        // Six bytes are the least: start, length, one byte of content and the sum. The upper bound
        // keeps a false start from holding back the readings behind it while many more bytes are
        // awaited.
        if (size < 6 || size > 64) {
            m_buffer.remove(0, 1);
            continue;
        }
        // The frame isn't whole yet; its bytes stay in the buffer for the next call.
        if (m_buffer.size() < size) return readings;
        const QByteArray frame = m_buffer.left(size);
        if (!sumIsRight(frame)) {  // the start was no start
            // Only one byte goes, since a true start may lie within the stretch that failed.
            m_buffer.remove(0, 1);
            continue;
        }
        m_buffer.remove(0, size);
        if (const auto reading = readUsbFrame(frame)) readings << *reading;  // other frames only confirm something
    }
}

// ---- over Bluetooth, as text -----------------------------------------------------------------------

std::optional<MeterReading> readTextFrame(const QByteArray& frame) {
    if (frame.size() != 14 || !frame.endsWith("\r\n") || (frame[0] != '+' && frame[0] != '-')) return {};
    const int state = at(frame, 7), more = at(frame, 8), scale = at(frame, 9), what = at(frame, 10);
    const bool ac = state & 8, dc = state & 16, continuity = scale & 8, diode = scale & 4, percent = scale & 2;
    // The two masks share no bit, so the number of set bits is the number of prefixes. Two
    // prefixes, two units, or AC together with DC contradict each other and the frame is rejected;
    // none at all is allowed.
    const int prefixes = (scale & 0xF0) | (more & 2);
    if ((ac && dc) || std::popcount(unsigned(prefixes)) > 1 || std::popcount(unsigned(what)) > 1) return {};

    MeterReading reading;
    reading.hold = (state & 2) || (more & 0x30);
    reading.rel = state & 4;
    const char* const prefix = more & 2       ? "n"
                               : scale & 0x80 ? "µ"
                               : scale & 0x40 ? "m"
                               : scale & 0x20 ? "k"
                               : scale & 0x10 ? "M"
                                              : "";
    struct Kind {
        int bit;
        const char* unit;
        MeterMode mode;
    };
    const Kind kinds[] = {{0x80, "V",
                           diode ? MeterMode::diode
                           : ac  ? MeterMode::acVolts
                                 : MeterMode::dcVolts},
                          {0x40, "A", ac ? MeterMode::acAmps : MeterMode::dcAmps},
                          {0x20, "Ω", continuity ? MeterMode::continuity : MeterMode::ohms},
                          {0x08, "Hz", MeterMode::frequency},
                          {0x04, "F", MeterMode::capacitance},
                          {0x02, "°C", MeterMode::temperature},
                          {0x01, "°F", MeterMode::temperature}};
    // At most one bit is left in what, so at most one row fits. Without one the mode stays
    // MeterMode::other.
    for (const Kind& kind : kinds) {
        if (!(what & kind.bit)) continue;
        reading.mode = kind.mode;
        reading.unit = QString::fromUtf8(prefix) + QString::fromUtf8(kind.unit);
    }
    if (percent && !what) reading.unit = "%";

    // These characters stand where the digits would be. The value stays empty, and the place of
    // the point isn't looked at.
    if (frame.mid(1, 4) == "?0:?") {
        reading.overload = true;
        return reading;
    }
    // How many digits stand before the point; 4 means that there is none. The character isn't
    // always that number: '3' and '4' both give three digits.
    const int place = frame[6] == '0'                      ? 4
                      : frame[6] == '1'                    ? 1
                      : frame[6] == '2'                    ? 2
                      : frame[6] == '4' || frame[6] == '3' ? 3
                                                           : -1;
    if (place < 0) return {};
    QByteArray text = frame.left(5);
    // The 1 skips the sign: "+1234" with place 2 becomes "+12.34", which also gives two decimals.
    if (place < 4) text.insert(1 + place, '.');
    setNumber(reading, text);
    return reading.value ? std::optional(reading) : std::nullopt;
}

// ---- over Bluetooth, as words ----------------------------------------------------------------------

std::optional<MeterReading> readWordFrame(const QByteArray& frame) {
    if (frame.size() != 6) return {};
    // Each word comes low byte first: the bytes 23 F0 make 0xF023.
    const auto word = [&](int i) { return at(frame, 2 * i) | at(frame, 2 * i + 1) << 8; };
    const int head = word(0), flags = word(1), count = word(2);
    if (head >> 10 != 0x3C) return {};
    constexpr struct {
        MeterMode mode;
        const char* unit;
        bool scaled = true;  // with a prefix
    } functions[] = {{MeterMode::dcVolts, "V"},
                     {MeterMode::acVolts, "V"},
                     {MeterMode::dcAmps, "A"},
                     {MeterMode::acAmps, "A"},
                     {MeterMode::ohms, "Ω"},
                     {MeterMode::capacitance, "F"},
                     {MeterMode::frequency, "Hz"},
                     {MeterMode::other, "%", false},
                     {MeterMode::temperature, "°C", false},
                     {MeterMode::temperature, "°F", false},
                     {MeterMode::diode, "V"},
                     {MeterMode::continuity, "Ω"},
                     {MeterMode::other, "", false},
                     {MeterMode::other, "", false}};
    constexpr const char* prefixes[] = {"p", "n", "µ", "m", "", "k", "M", "G"};
    // Below six fixed bits the head holds four for the function, three for the prefix and three
    // for the decimals. 0xF023 gives function 0, prefix 4, which is the empty one, and 3 decimals,
    // so a count of 1234 reads as 1.234 V.
    const int function = head >> 6 & 15, decimals = head & 7;
    if (function >= int(std::size(functions))) return {};

    MeterReading reading;
    reading.mode = functions[function].mode;
    reading.unit = QString::fromUtf8(functions[function].scaled ? prefixes[head >> 3 & 7] : "") +
                   QString::fromUtf8(functions[function].unit);
    reading.hold = flags & 0x31;
    reading.rel = flags & 2;
    // Six and seven in the decimals field are no numbers of decimals; they mark an overload.
    reading.overload = decimals >= 6;
    if (reading.overload || function == 13) return reading;
    // The top bit is the sign and the other fifteen are the amount, unlike two's complement:
    // 0x8064 with one decimal is -10.0.
    reading.value = (count & 0x7FFF) / std::pow(10, decimals) * (count & 0x8000 ? -1 : 1);
    reading.decimals = decimals;
    return reading;
}

QList<MeterReading> BluetoothMeterProtocol::take(const QByteArray& bytes) {
    // One frame a message: its size tells the meter's generation.
    auto reading = readWordFrame(bytes);
    if (!reading) reading = readTextFrame(bytes);
    // Set anew by each message, so a readable one clears it. An unreadable message of another
    // length counts as damaged, not as foreign.
    m_isForeign = !reading && (bytes.size() == 15 || bytes.size() == 11 || bytes.size() == 10);
    return reading ? QList{*reading} : QList<MeterReading>();
}

QString BluetoothMeterProtocol::trouble() const { return m_isForeign ? tr("This meter is not supported yet.") : QString(); }
