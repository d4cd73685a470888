/*
 * Masks what names a phone or its owner in the texts that phones and their tools give, by putting
 * an X for each letter and digit. findIdentifiers() collects the values under well-known keys, and
 * maskIdentifiers() takes such a list and hides those values wherever they turn up. It first
 * treats XML values in the whole text, then goes line by line through maskLine(), which masks by
 * key, then by known value, then by shape. Signs and spaces stay, so the layout of a text can
 * still be read. Masking a text twice changes nothing more, which lets the many patterns overlap.
 */
#include "usb/identifier_masking.h"

#include <QRegularExpression>
#include <QUrl>
#include <algorithm>

#include "util/plain_letters.h"

namespace {

using Regex = QRegularExpression;
using Match = QRegularExpressionMatch;

constexpr auto anyCase = Regex::CaseInsensitiveOption;
// Without it, \w, \d, \s and \b in a pattern know ASCII only.
constexpr auto unicode = Regex::UseUnicodePropertiesOption;

// Values under these exact names become known identifiers, which are then sought in the whole
// text. The list is therefore stricter than sensitiveKey(), which only decides about the value
// right beside a key.
const QSet<QString>& identifierKeys() {
    static const QSet<QString> keys{"SerialNumber",
                                    "MLBSerialNumber",
                                    "Serial",
                                    "UniqueDeviceID",
                                    "UniqueChipID",
                                    "InternationalMobileEquipmentIdentity",
                                    "InternationalMobileEquipmentIdentity2",
                                    "MobileEquipmentIdentifier",
                                    "IntegratedCircuitCardIdentity",
                                    "InternationalMobileSubscriberIdentity",
                                    "PhoneNumber",
                                    "DeviceName",
                                    "WiFiAddress",
                                    "BluetoothAddress",
                                    "EthernetAddress",
                                    "AppleID",
                                    "ro.serialno",
                                    "ro.boot.serialno",
                                    "ril.serialnumber",
                                    "ro.ril.oem.imei",
                                    "persist.radio.imei",
                                    "net.hostname",
                                    "persist.sys.device_name",
                                    "net.bt.name"};
    return keys;
}

/// Whether a value under this key names the phone, its chips or its owner.
bool sensitiveKey(const QString& key) {
    // Compared with the key stripped of all but a-z and 0-9, so "Wi-Fi MAC", "wifi_mac" and
    // "wifiMac" all contain "wifimac".
    static const QStringList words{"serialn", "uniquechipid", "uniquedeviceid", "uniqueidentifier",
                                   "integratedcircuitcardidentity", "mobileequipmentident", "subscriberidentity", "phonenumber",
                                   "devicename", "hostname", "appleid", "account", "email", "username", "wifiaddr",
                                   "bluetoothaddr", "ethernetaddr", "macaddr", "wifimac", "btmac", "bdaddr", "btaddr", "btname",
                                   "dieid", "deviceid", "androidid", "cpuid", "uniqueno", "uuid", "guid", "buddyid", "ssid",
                                   "msisdn", "line1", "friendlyname", "remotename", "ipaddr", "ipv4", "ipv6",
                                   // Chips, cameras, cards and the makers' own computers.
                                   "chipid", "fuseid", "preiccid", "balongcid", "buildhost"};
    // Too short to be sought within a key, as "ip" is also in "description" and "tel" in "intel".
    // They must fill a whole part between separators, as in "wlan0.ip".
    static const QSet<QString> parts{"did", "sn", "tel", "mdn", "ip", "alias"};
    // No letter may stand on either side, but a digit may: "imei2" counts, while the "meid" within
    // "runtimeId" does not.
    static const Regex shortKey("(?<![a-z])(imei|meid|ecid|udid|iccid|imsi)s?(?![a-z])|imeisv", anyCase);
    static const Regex notKey("[^a-z0-9]"), between("[^a-z0-9]+");
    const QString lower = key.toLower(), condensed = QString(lower).remove(notKey);
    // "serial" counts only at the end: "ro.boot.serial" is sensitive, "serial_console" is not.
    return shortKey.match(key).hasMatch() || condensed.endsWith("serial") ||
           std::ranges::any_of(words, [&](const QString& word) { return condensed.contains(word); }) ||
           std::ranges::any_of(lower.split(between), [&](const QString& part) { return parts.contains(part); });
}

/// What support needs most: which system runs on the phone. Its numbers only look like addresses and identifiers.
bool isVersionKey(const QString& key) {
    // For these properties maskLine() leaves out the masking by shape. Ends are compared, so
    // "ro.build.version.incremental" qualifies and "ro.build.version.sdk" does not.
    return key.endsWith("build.description") || key.endsWith("fingerprint") || key.endsWith("display.id") ||
           key.endsWith("version") || key.endsWith("incremental") || key.startsWith("cache_key.");
}

QString masked(QStringView text) {
    QString result;
    result.reserve(text.size());
    // A sign outside the basic plane takes two UTF-16 units. Both are judged as one sign, give one
    // X, and are stepped over together, so the result may be shorter than the text. "F2L-9"
    // becomes "XXX-X".
    for (qsizetype i = 0; i < text.size(); ++i) {
        const bool pair = text[i].isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate();
        const char32_t point = pair ? QChar::surrogateToUcs4(text[i], text[i + 1]) : text[i].unicode();
        if (QChar::isLetterOrNumber(point))
            result += 'X';
        else
            result += text.mid(i, pair ? 2 : 1);
        i += pair;
    }
    return result;
}

/// The same within XML, which must stay readable: "&amp;" is one sign.
QString maskedXml(const QString& text) {
    // Only the text between such signs is masked, and the signs are copied whole. Otherwise
    // "&amp;" would turn into "&XXX;", which no XML reader accepts.
    static const Regex sign("&(?:amp|lt|gt|quot|apos|#x?[0-9A-Fa-f]+);");
    QString result;
    qsizetype at = 0;
    for (auto signs = sign.globalMatch(text); signs.hasNext();) {
        const Match next = signs.next();
        result += masked(QStringView(text).mid(at, next.capturedStart() - at)) + next.captured();
        at = next.capturedEnd();
    }
    return result + masked(QStringView(text).mid(at));
}

/// Replaces each match. A pattern that gives up, as on very long lines, masks all that it could not look through.
template <class F>
void replace(QString& text, const Regex& pattern, F replacement) {
    QString result;
    qsizetype at = 0;
    // text stays as it is until the end, so a lookbehind still sees the original signs before a
    // match. The "<=" allows an empty match at the very end.
    while (at <= text.size()) {
        // It is well-formed, and looking through all of it again for each match takes time that grows with its square.
        const Match match = pattern.match(text, at, Regex::NormalMatch, Regex::DontCheckSubjectStringMatchOption);
        if (!match.isValid()) {
            // What was replaced so far is kept, and only the rest from the last match on is masked
            // as a whole.
            text = result + masked(QStringView(text).mid(at));
            return;
        }
        if (!match.hasMatch()) break;
        result += QStringView(text).mid(at, match.capturedStart() - at);
        result += replacement(match);
        at = match.capturedEnd();
        // An empty match would be found at the same place forever, so one sign is copied and
        // stepped over.
        if (match.capturedLength() == 0) result += QStringView(text).mid(at++, 1);
    }
    if (at > 0) text = result + text.mid(at);
}

// A known value is hidden wherever it occurs, so a weak one would spoil the whole text: a device
// simply named "iPhone" would blank that word everywhere. Fewer than four signs, one sign repeated
// as in "0000", and signs without any letter or digit are refused too.
bool worthMasking(const QString& text) {
    static const QSet<QString> generic{"iphone",  "ipad",           "ipod",  "ipod touch", "iphone / ipad",
                                       "android", "android device", "phone", "tablet",     "unknown",
                                       "none",    "null",           "true",  "false",      "localhost"};
    const bool varies = std::ranges::any_of(text, [&](QChar c) { return c != text[0]; });
    return text.size() >= 4 && varies && !generic.contains(text.toLower()) &&
           std::ranges::any_of(text, [](QChar c) { return c.isLetterOrNumber(); });
}

/// A decimal number of up to 20 digits in another base; it may not fit 64 bits.
QString inBase(const QString& digits, unsigned from, unsigned to) {
    QList<unsigned> value;  // in base `to`, lowest first
    // Long multiplication: each digit multiplies the number so far by `from` and adds itself. For
    // "26" from 10 to 16, the 2 gives [2], then 6 + 2 × 10 = 26 leaves 10 and carries 1, so [10,
    // 1] reads "1a". Leading zeros add no place and vanish.
    for (const QChar digit : digits) {
        unsigned carry = unsigned(QString(digit).toUInt(nullptr, int(from)));
        for (unsigned& place : value) {
            carry += place * from;
            place = carry % to;
            carry /= to;
        }
        for (; carry; carry /= to) value << carry % to;
    }
    QString text;
    for (const unsigned place : value) text.prepend(QString::number(place, 16));
    return text.isEmpty() ? "0" : text;
}

/// The tools write some numbers in decimal and others in hexadecimal.
QStringList otherForms(const QString& text) {
    static const Regex decimal("^\\d{8,20}\\z"), hex("^(?:0x)?[0-9A-Fa-f]{6,16}\\z", anyCase), letter("[A-Fa-f]");
    if (decimal.match(text).hasMatch()) {
        const QString value = inBase(text, 10, 16);
        QStringList forms{"0x" + value, "0x" + value.rightJustified(16, '0')};
        // Without "0x" a short value could be part of something else, so it needs eight digits.
        // 10000000 is 989680 in hexadecimal and is sought only with the prefix.
        if (value.size() >= 8) forms << value;
        return forms;
    }
    const bool marked = text.startsWith("0x", Qt::CaseInsensitive);
    // Digits alone, such as "123456", do not show that they are hexadecimal. It takes a "0x" or a
    // letter from A to F.
    if (!hex.match(text).hasMatch() || !(marked || letter.match(text).hasMatch())) return {};
    const QString value = inBase(marked ? text.mid(2) : text, 16, 10);
    // Fewer than six decimal digits would match too much by chance. "0x1A2B3C" gives "1715004".
    return value.size() > 5 ? QStringList{value} : QStringList();
}

QString withEscapes(const QString& text) {
    QString json;
    for (const QChar c : text) json += c.unicode() < 128 ? QString(c) : QString::asprintf("\\u%04x", c.unicode());
    return json;
}

/// How a text appears within XML, JSON and addresses, and where only plain letters are allowed.
QStringList spellingsOf(const QString& text) {
    static const Regex apostrophe("['’]"), spaces("\\s+", unicode);
    QStringList spellings{text, text.toHtmlEscaped(), withEscapes(text), QString::fromLatin1(QUrl::toPercentEncoding(text)),
                          text.normalized(QString::NormalizationForm_D)};
    const QString bare = QString(text).remove(apostrophe);
    // Host and file names often drop the apostrophe and change the spaces: "Anna's iPhone" is also
    // sought as "Annas-iPhone", "Annas_iPhone", "AnnasiPhone" and "Annas iPhone". patternOf()
    // drops the duplicates.
    for (const QString& form : {bare, plainLetters(bare), withTwoLetters(bare)})
        for (const char* between : {"-", "_", "", " "}) spellings << QString(form).replace(spaces, between);
    return spellings;
}

/// The words of a device's name that may be its owner's: "Anna" of "Anna's iPhone".
QStringList wordsOf(const QString& name) {
    // These words occur all over a log and name nobody. Masking them would hide makers, models and
    // plain English.
    static const QSet<QString> common{
        "iphone",  "ipad",    "ipod",   "apple",  "watch",  "airpods", "macbook", "imac",  "phone",     "tablet",    "galaxy",
        "samsung", "pixel",   "google", "xiaomi", "redmi",  "poco",    "huawei",  "honor", "nokia",     "motorola",  "moto",
        "oneplus", "nothing", "sony",   "xperia", "oppo",   "realme",  "vivo",    "asus",  "fairphone", "android",   "device",
        "pro",     "max",     "mini",   "plus",   "air",    "ultra",   "lite",    "note",  "edge",      "fold",      "flip",
        "the",     "and",     "und",    "von",    "van",    "der",     "des",     "del",   "den",       "dem",       "het",
        "les",     "das",     "die",    "mein",   "mit",    "min",     "mon",     "mio",   "new",       "old",       "work",
        "home",    "test",    "touch",  "serial", "number", "name",    "user",    "main",  "local",     "localhost", "black",
        "white",   "blue",    "red",    "green",  "gold",   "silver",  "pink"};
    static const Regex notLetter("[^\\p{L}\\p{M}]+", unicode), number("^(?:\\S*\\d\\S*|[0-9A-Fa-f\\-: ]+)\\z");
    QStringList words;
    // A single word with a digit in it, or hexadecimal digits with dashes, colons and spaces, is a
    // number and holds no name.
    if (number.match(name).hasMatch()) return words;
    for (const QString& word : name.split(notLetter, Qt::SkipEmptyParts)) {
        if (word.size() < 3 || common.contains(word.toLower())) continue;
        words << word << plainLetters(word) << withTwoLetters(word) << withEscapes(word);
        // "Annas iPhone" has lost its apostrophe, so "Anna" is sought beside "Annas". The word
        // must have more than three letters, so that at least three remain.
        if (word.endsWith('s') && word.size() > 3) words << word.chopped(1);
    }
    return words;
}

/// All forms of all known identifiers in one pattern, the longest first, so that none hides within another.
std::optional<Regex> patternOf(const QStringList& known) {
    QStringList forms, words;
    const auto add = [&](const QString& form) {
        if (worthMasking(form) && !forms.contains(form)) forms << form;
    };
    for (const QString& identifier : known) {
        const QString text = identifier.trimmed();
        if (!worthMasking(text)) continue;
        for (const QString& form : spellingsOf(text) + otherForms(text)) add(form);
        // The pattern takes dashes literally, so the form without them has to be listed as well.
        add(QString(text).remove('-'));  // Apple's newer device ids
        words << wordsOf(text);
    }
    // Without forms there must be no pattern at all, as an empty one would match at every
    // position.
    if (forms.isEmpty()) return {};
    words.removeDuplicates();
    for (QStringList* list : {&forms, &words}) {
        // A regular expression takes the first alternative that fits: with "Anna" before
        // "Annabel", the "bel" would stay readable. Sorting comes before escaping, which adds
        // backslashes and would change the lengths.
        std::ranges::stable_sort(*list, std::greater(), &QString::size);
        for (QString& form : *list) form = Regex::escape(form);
    }
    QString pattern = forms.join('|');
    // Forms match anywhere, even within a longer word. Single words of a name must stand alone, so
    // "Anna" leaves "Annapolis" as it is.
    if (!words.isEmpty()) pattern += "|(?<!\\p{L})(?:" + words.join('|') + ")(?!\\p{L})";
    return Regex(pattern, anyCase);
}

/// What is masked by its shape alone.
const std::vector<Regex>& shapes() {
    // The conditions around each pattern keep it from taking a piece out of a longer number. A
    // time stamp of 14 digits such as 20261225090500 stays, while any other run of 14 to 20 digits
    // is masked. In a MAC address, \1 demands the same separator throughout.
    static const std::vector<Regex> all{
        Regex("(?<![0-9A-Fa-f:\\-])[0-9A-Fa-f]{2}([:\\-])(?:[0-9A-Fa-f]{2}\\1){4}[0-9A-Fa-f]{2}(?![0-9A-Fa-f])"),  // MAC address
        Regex("[A-Za-z0-9._%+\\-]+@[A-Za-z0-9\\-]+(?:\\.[A-Za-z0-9\\-]+)+"),                                       // e-mail
        Regex("(?<![0-9A-Fa-f])[0-9A-Fa-f]{40}(?![0-9A-Fa-f])"),  // Apple's device ids
        Regex("(?<![0-9A-Fa-f])[0-9A-Fa-f]{8}-[0-9A-Fa-f]{16}(?![0-9A-Fa-f])"),
        Regex("(?<![0-9A-Fa-f])[0-9A-Fa-f]{8}-(?:[0-9A-Fa-f]{4}-){3}[0-9A-Fa-f]{12}(?![0-9A-Fa-f])"),  // UUID
        Regex("(?<![\\d.])(?:\\d{2}[ \\-]\\d{6}|\\d{8})[ \\-]\\d{6}[ \\-]\\d{1,2}(?![\\d.])"),         // IMEI in groups
        Regex("(?<![\\d.])89\\d{2}(?:[ \\-]\\d{4}){3}[ \\-]\\d{3,4}[Ff]?(?![\\d.])"),                  // SIM card in groups
        Regex("(?<!\\d)(?!20[0-4]\\d(?:0[1-9]|1[0-2])[0-3]\\d[0-2]\\d[0-5]\\d[0-5]\\d(?!\\d))\\d{14,20}(?!\\d)"),  // no date
        Regex("(?<![\\w+])\\+\\d(?:[ \\-.()]{0,2}\\d){7,14}(?!\\d)"),  // phone numbers
        Regex("(?<![\\w+])00[1-9](?:[ \\-]?\\d){7,13}(?!\\d)")};
    return all;
}

QString maskLine(QString line, const std::optional<Regex>& known) {
    static const Regex property("^(\\[([^\\]]+)\\]: \\[)(.*)(\\]\\s*)$");
    // The key opens the line and its value runs to the end, spaces included, so all of "Device
    // Name: my old phone" after the colon is masked.
    static const Regex label("^([ \\t]*)([A-Za-z][\\w.\\- ]{0,60}?)([ \\t]*[:=][ \\t]*)(\\S.*)$");
    static const Regex json(
        "(([\"'])([^\"'\\\\\\n]{1,80})\\2[ \\t]*[:=][ \\t]*)"
        "(\"(?:[^\"\\\\\\n]|\\\\.)*\"|'(?:[^'\\\\\\n]|\\\\.)*'|\\[[^\\[\\]\\n]*\\]|<[^<>\\n]*>|[^\\s,{}\\[\\]\"']+)");
    static const Regex jsonWithin(  // a text of another JSON
        "((\\\\+[\"'])([^\"'\\\\\\n]{1,80})\\2[ \\t]*[:=][ \\t]*)(\\\\+[\"'][^\"'\\\\\\n]*|[^\\s,{}\\[\\]\"'\\\\]+)");
    static const Regex element("(<([A-Za-z][\\w.\\-]{0,60})(?:[ \\t][^<>\\n]*)?>)([^<\\n]+)(?=</\\2>)");
    // Twelve hexadecimal digits without separators are too common to be masked by shape, so a word
    // ending in "mac" or "addr" has to come before them, as in "wifi_mac=".
    static const Regex bareMac(
        "((?<![A-Za-z])(?:[a-z]{1,9}[_.\\-]?)?(?:mac|addr)(?:[_ ]?addr)?(?:ess)?\\\\?[\"'>]?[ \\t]*[:=]?[ \\t]*\\\\?[\"']?)"
        "([0-9A-Fa-f]{12})(?![0-9A-Fa-f])",
        anyCase);
    // Finds keys in the middle of a line. An unquoted value ends at the first space or comma, so
    // in "state=2, sn=F2L9" only the last part is masked.
    static const Regex pair(
        "(?<![\\w.\\-])([A-Za-z][\\w.\\-]{0,60})([ \\t]*[:=][ \\t]*)"
        "(\"[^\"\\n]*\"|'[^'\\n]*'|\\[[^\\]\\n]*\\]|[^\\s,;)\\]}>]+)");
    static const Regex ssid("(?<![A-Za-z])(B?SSID)(?!\\w)([ \\t]*[:=]?[ \\t]*)(\"[^\"\\n]*\"|[^,;<>\\n]*)", anyCase);
    static const Regex network(
        "(\\b(?:network|joined|joining|connected to|connecting to|associated with|associating with)[ \\t]+)"
        "(\"[^\"\\n]*\"|'[^'\\n]*')",
        anyCase);
    // A network name without quotes has no clear end. It is taken up to a comma, a semicolon, the
    // end of the line or a word such as "on": "joined network Blue House on channel 6" hides "Blue
    // House".
    static const Regex joined(
        "(\\b(?:joined|joining|connected to|connecting to|associated with) network[ \\t]+)([^\\s,;\"'][^,;\\n]*?)"
        "(?=[ \\t]+(?:on|with|at|via|ip|channel|rssi|bssid)\\b|[,;]|$)",
        anyCase);
    static const Regex ipv4(
        "(?<![\\w.])(?:(?:25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]?\\d)\\.){3}(?:25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]?\\d)(?!\\d|\\.\\d)");
    static const Regex versionBefore("(?<![A-Za-z])(?:version|build|firmware|fw|ver|revision|rev|release)[ \\t\\]\\[\"':=]*\\z",
                                     anyCase);
    static const Regex ipv6(
        "(?<![\\w:])(?:(?:[0-9A-Fa-f]{1,4}:){7}[0-9A-Fa-f]{1,4}|(?:[0-9A-Fa-f]{1,4}:){1,7}:(?:[0-9A-Fa-f]{1,4}"
        "(?::[0-9A-Fa-f]{1,4}){0,6})?|::[0-9A-Fa-f]{1,4}(?::[0-9A-Fa-f]{1,4}){0,6})(?![\\w:])");
    static const Regex phone(
        "(\\b(?:phone|phonenumber|number|msisdn|tel|mdn|mobile|line1|line1number|caller|callerid)\\b\\\\?[\"'>]?[ \\t]*"
        "(?:[:=#]|is)?[ \\t]*\\\\?[\"'\\[(]?[ \\t]*)(\\d(?:[ \\-]?\\d){7,})(?!\\d)",
        anyCase);
    // An unquoted value needs a digit, so "serial console" stays readable.
    static const Regex id(
        "(\\b(?:imei\\d?|imeisv|meid|iccid|imsi|ecid|udid|serial(?:[ "
        "_\\-]?(?:number|num|nr|no)\\.?)?|sn|s/n|uuid|cpuid|msisdn|android_id|deviceid|"
        "device_id)(?![A-Za-z])(?:[ \\t]*[:=#]|[ \\t]+is(?!\\w)|[ \\t])[ \\t]*)(\"[^\"\\n]*\"|[^\\s,;)\\]}>]*\\d[^\\s,;)\\]}>]*)",
        anyCase);
    // Catches an owner whose name is not among the known values. The device word is only looked
    // at, not taken: "Anna's iPhone" becomes "XXXX'X iPhone".
    static const Regex owner(
        "(?<![\\p{L}\\p{N}])(\\p{Lu}[\\p{Ll}\\-]*(?:['’]s|s))(?=[ \\-_]+(?:iPhone|iPad|iPod|iMac|MacBook|Mac|AirPods|"
        "Apple Watch|Watch|Galaxy|Buds|Pixel|Phone|Tablet|Xperia|OnePlus|Redmi|Xiaomi|Huawei|Nokia|Moto|Headphones|"
        "Speaker)(?![\\p{Ll}]))",
        unicode);

    /// Keeps all groups but the last, which is masked when its key says so.
    const auto value = [](int keyGroup, int valueGroup) {
        // A keyGroup of 0 means that the pattern itself already demands a telling word, so the
        // value is masked without asking sensitiveKey().
        return [=](const Match& match) -> QString {
            if (keyGroup && !sensitiveKey(match.captured(keyGroup))) return match.captured();
            const auto before = match.capturedStart(valueGroup) - match.capturedStart();
            return match.captured().left(before) + masked(match.capturedView(valueGroup)) +
                   match.captured().mid(before + match.capturedLength(valueGroup));
        };
    };
    const auto whole = [](const Match& match) { return masked(match.capturedView()); };

    // Taken before the first replacement, while the key is still as the phone wrote it.
    const Match named = property.match(line);
    const bool isVersion = named.hasMatch() && isVersionKey(named.captured(2));
    // Most lines of a log have few of these signs, and looking for a sign is much quicker than for a pattern.
    const auto has = [&line](char16_t sign) { return line.contains(sign); };
    if (named.hasMatch()) replace(line, property, value(2, 3));
    if (has(':') || has('=')) {
        replace(line, label, value(2, 4));
        if (has('"') || has('\'')) replace(line, json, value(3, 4));
        if (has('\\')) replace(line, jsonWithin, value(3, 4));
        replace(line, pair, value(1, 3));
    }
    if (has('<')) replace(line, element, value(2, 3));
    replace(line, bareMac, value(0, 2));
    replace(line, ssid, value(0, 3));
    replace(line, network, value(0, 2));
    replace(line, joined, value(0, 2));
    // Known values are masked on version lines too, hence before the return below.
    if (known) replace(line, *known, whole);
    // By shape, a build number could pass for an address or a long identifier. From here on only
    // shapes and words within the line decide, so such a property leaves now.
    if (isVersion) return line;
    for (const Regex& shape : shapes()) replace(line, shape, whole);
    const QString beforeAddresses = line;
    if (has('.'))
        replace(line, ipv4, [&](const Match& match) {
            const QString address = match.captured();
            const auto from = match.capturedStart();
            // Offsets of the match count in the line as it was before this replacement, so the
            // text before it comes from the copy. Up to 40 signs are enough for a word such as
            // "version".
            const QString before = beforeAddresses.mid(std::max<qsizetype>(0, from - 40), std::min<qsizetype>(from, 40));
            const bool stays = address.startsWith("127.") || address.startsWith("255.") || address == "0.0.0.0" ||
                               versionBefore.match(before).hasMatch();
            return stays ? address : masked(address);
        });
    if (has(':'))
        replace(line, ipv6,
                [](const Match& match) { return match.captured() == "::1" ? match.captured() : masked(match.capturedView()); });
    replace(line, phone, value(0, 2));
    replace(line, id, value(0, 2));
    replace(line, owner, whole);
    return line;
}

// Some tools write a key on one line and its value on the next. Long lines are not tried, as the
// key has at most 61 signs.
bool isKeyAlone(const QString& line) {
    static const Regex key("^\\s*[<\"']?([A-Za-z][\\w./\\- ]{1,60}?)[>\"']?\\s*[:=]?\\s*\\z");
    const Match match = line.size() < 100 ? key.match(line) : Match();
    return match.hasMatch() && sensitiveKey(match.captured(1));
}

// Demands a digit and no space between words, so a heading or sentence that follows a key alone is
// not taken for its value.
bool isOneWord(const QString& line) {
    static const Regex word("^\\s*[\"']?[\\w.:\\-]*\\d[\\w.:\\-]*[\"',;]*\\s*\\z");
    return word.match(line).hasMatch();
}

}  // namespace

QStringList findIdentifiers(const QString& text) {
    // The value may stand on the line below its key, as \s* crosses line breaks.
    static const Regex scalar("<key>([^<]*)</key>\\s*<(?:string|integer)>([^<]*)</(?:string|integer)>");
    static const Regex property("^\\[([^\\]]+)\\]: \\[(.*)\\]\\s*$", Regex::MultilineOption);
    QStringList found;
    const auto add = [&](const QString& key, const QString& value) {
        // The key must match in case and spelling, and the value needs five signs, one more than
        // worthMasking() asks.
        if (identifierKeys().contains(key) && value.size() > 4 && worthMasking(value) && !found.contains(value)) found << value;
    };
    for (auto all = scalar.globalMatch(text); all.hasNext();) {
        const Match match = all.next();
        QString value = match.captured(2).trimmed();
        // Known values are kept as plain text, and spellingsOf() adds the escaped form again.
        // "&amp;" must come last: "&amp;lt;" stands for the text "&lt;", and undoing it first
        // would wrongly end in "<".
        for (const auto& [sign, plain] :
             {std::pair("&lt;", "<"), {"&gt;", ">"}, {"&quot;", "\""}, {"&apos;", "'"}, {"&amp;", "&"}})
            value.replace(sign, plain);
        add(match.captured(1).trimmed(), value);
    }
    for (auto all = property.globalMatch(text); all.hasNext();) {
        const Match match = all.next();
        add(match.captured(1).trimmed(), match.captured(2).trimmed());
    }
    return found;
}

QString maskIdentifiers(const QString& text, const QStringList& known) {
    static const Regex value("(<key>([^<]*)</key>\\s*<(string|data|integer)>)([^<]*)(</\\3>)"), data("(<data>)([^<]*)(</data>)");
    QString result = text;
    // Done before the text is split, since a key and its value often stand on different lines.
    replace(result, value, [](const Match& match) {
        return sensitiveKey(match.captured(2)) ? match.captured(1) + maskedXml(match.captured(4)) + match.captured(5)
                                               : match.captured();
    });
    // Encoded data may hold an identifier that no pattern for plain text can see, so it is masked
    // whatever its key says.
    replace(result, data, [](const Match& match) {
        const QString content = match.captured(2).trimmed();
        const bool isAnswer = content == "WUVT" || content == "Tk8=";  // a plain YES or NO
        return isAnswer ? match.captured() : match.captured(1) + masked(match.capturedView(2)) + match.captured(3);
    });
    // Built once for the whole text, as it can hold many alternatives.
    const std::optional<Regex> pattern = patternOf(known);
    QStringList lines = result.split('\n');
    bool followsKey = false;  // the line before was "Serial Number:" alone
    for (QString& line : lines) {
        // exchange() hands out what the line before was and notes whether this one is a key alone.
        // It stands left of && so that it runs for each line, and before the line is masked. After
        // "Serial Number:" the line "F2L123" becomes "XXXXXX".
        const bool isValue = std::exchange(followsKey, isKeyAlone(line)) && isOneWord(line);
        line = isValue ? masked(line) : maskLine(line, pattern);
    }
    return lines.join('\n');
}
