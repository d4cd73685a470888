#include "usb/identifier_masking.h"

#include <QRegularExpression>
#include <algorithm>

namespace {

using Regex = QRegularExpression;
using Match = QRegularExpressionMatch;

constexpr auto anyCase = Regex::CaseInsensitiveOption;
constexpr auto unicode = Regex::UseUnicodePropertiesOption;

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
    static const QStringList words{"serialn", "uniquechipid", "uniquedeviceid", "uniqueidentifier",
                                   "integratedcircuitcardidentity", "mobileequipmentident", "subscriberidentity", "phonenumber",
                                   "devicename", "hostname", "appleid", "account", "email", "username", "wifiaddr",
                                   "bluetoothaddr", "ethernetaddr", "macaddr", "wifimac", "btmac", "bdaddr", "btaddr", "btname",
                                   "dieid", "deviceid", "androidid", "cpuid", "uniqueno", "uuid", "guid", "buddyid", "ssid",
                                   "msisdn", "line1", "friendlyname", "remotename", "ipaddr", "ipv4", "ipv6",
                                   // Chips, cameras, cards and the makers' own computers.
                                   "chipid", "fuseid", "preiccid", "balongcid", "buildhost"};
    static const QSet<QString> parts{"did", "sn", "tel", "mdn", "ip", "alias"};
    static const Regex shortKey("(?<![a-z])(imei|meid|ecid|udid|iccid|imsi)s?(?![a-z])|imeisv", anyCase);
    static const Regex notKey("[^a-z0-9]"), between("[^a-z0-9]+");
    const QString lower = key.toLower(), condensed = QString(lower).remove(notKey);
    return shortKey.match(key).hasMatch() || condensed.endsWith("serial") ||
           std::ranges::any_of(words, [&](const QString& word) { return condensed.contains(word); }) ||
           std::ranges::any_of(lower.split(between), [&](const QString& part) { return parts.contains(part); });
}

/// What support needs most: which system runs on the phone. Its numbers only look like addresses and identifiers.
bool isVersionKey(const QString& key) {
    return key.endsWith("display.id") || key.endsWith("version") || key.endsWith("incremental") || key.startsWith("cache_key.");
}

QString masked(QStringView text) {
    QString result;
    result.reserve(text.size());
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
    while (at <= text.size()) {
        const Match match = pattern.match(text, at);
        if (!match.isValid()) {
            text = result + masked(QStringView(text).mid(at));
            return;
        }
        if (!match.hasMatch()) break;
        result += QStringView(text).mid(at, match.capturedStart() - at);
        result += replacement(match);
        at = match.capturedEnd();
        if (match.capturedLength() == 0) result += QStringView(text).mid(at++, 1);
    }
    if (at > 0) text = result + text.mid(at);
}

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
        if (value.size() >= 8) forms << value;
        return forms;
    }
    const bool marked = text.startsWith("0x", Qt::CaseInsensitive);
    if (!hex.match(text).hasMatch() || !(marked || letter.match(text).hasMatch())) return {};
    const QString value = inBase(marked ? text.mid(2) : text, 16, 10);
    return value.size() > 5 ? QStringList{value} : QStringList();
}

/// All forms of all known identifiers in one pattern, the longest first, so that none hides within another.
std::optional<Regex> patternOf(const QStringList& known) {
    static const Regex apostrophe("['’]"), spaces("\\s+", unicode);
    QStringList forms;
    const auto add = [&](const QString& form) {
        if (worthMasking(form) && !forms.contains(form)) forms << form;
    };
    for (const QString& identifier : known) {
        const QString text = identifier.trimmed();
        if (!worthMasking(text)) continue;
        add(text);
        add(QString(text).remove(apostrophe).replace(spaces, "-"));
        for (const QString& form : otherForms(text)) add(form);
    }
    if (forms.isEmpty()) return {};
    std::ranges::stable_sort(forms, std::greater(), &QString::size);
    for (QString& form : forms) form = Regex::escape(form);
    return Regex(forms.join('|'), anyCase);
}

/// What is masked by its shape alone.
const std::vector<Regex>& shapes() {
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
    static const Regex label("^([ \\t]*)([A-Za-z][\\w.\\- ]{0,60}?)([ \\t]*[:=][ \\t]*)(\\S.*)$");
    static const Regex json(
        "(([\"'])([^\"'\\\\\\n]{1,80})\\2[ \\t]*:[ \\t]*)"
        "(\"(?:[^\"\\\\\\n]|\\\\.)*\"|'(?:[^'\\\\\\n]|\\\\.)*'|\\[[^\\[\\]\\n]*\\]|[^\\s,{}\\[\\]\"']+)");
    static const Regex pair(
        "(?<![\\w.\\-])([A-Za-z][\\w.\\-]{0,60})([ \\t]*[:=][ \\t]*)"
        "(\"[^\"\\n]*\"|'[^'\\n]*'|\\[[^\\]\\n]*\\]|[^\\s,;)\\]}>]+)");
    static const Regex ssid("(?<![A-Za-z])(B?SSID)(?!\\w)([ \\t]*[:=]?[ \\t]*)(\"[^\"\\n]*\"|[^,;<>\\n]*)", anyCase);
    static const Regex network(
        "(\\b(?:network|joined|joining|connected to|connecting to|associated with|associating with)[ \\t]+)"
        "(\"[^\"\\n]*\"|'[^'\\n]*')",
        anyCase);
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
        "(\\b(?:phone|phonenumber|number|msisdn|tel|mdn|mobile|line1|line1number|caller|callerid)\\b[ \\t]*"
        "(?:[:=#]|is)?[ \\t]*[\"'\\[(]?[ \\t]*)(\\d(?:[ \\-]?\\d){7,})(?!\\d)",
        anyCase);
    static const Regex id(
        "(\\b(?:imei\\d?|imeisv|meid|iccid|imsi|ecid|udid|serial|serialno|sn|s/n|uuid|cpuid|msisdn|android_id|deviceid|"
        "device_id)\\b[ \\t]+(?:(?:is|#)[ \\t]*)?)(\"[^\"\\n]*\"|[^\\s,;)\\]}>]*\\d[^\\s,;)\\]}>]*)",
        anyCase);
    static const Regex owner(
        "(?<![\\p{L}\\p{N}])(\\p{Lu}[\\p{Ll}\\-]*(?:['’]s|s))(?=[ \\-_]+(?:iPhone|iPad|iPod|iMac|MacBook|Mac|AirPods|"
        "Apple Watch|Watch|Galaxy|Buds|Pixel|Phone|Tablet|Xperia|OnePlus|Redmi|Xiaomi|Huawei|Nokia|Moto|Headphones|"
        "Speaker)(?![\\p{Ll}]))",
        unicode);

    /// Keeps all groups but the last, which is masked when its key says so.
    const auto value = [](int keyGroup, int valueGroup) {
        return [=](const Match& match) -> QString {
            if (keyGroup && !sensitiveKey(match.captured(keyGroup))) return match.captured();
            const auto before = match.capturedStart(valueGroup) - match.capturedStart();
            return match.captured().left(before) + masked(match.capturedView(valueGroup)) +
                   match.captured().mid(before + match.capturedLength(valueGroup));
        };
    };
    const auto whole = [](const Match& match) { return masked(match.capturedView()); };

    const Match named = property.match(line);
    const bool isVersion = named.hasMatch() && isVersionKey(named.captured(2));
    replace(line, property, value(2, 3));
    replace(line, label, value(2, 4));
    replace(line, json, value(3, 4));
    replace(line, pair, value(1, 3));
    replace(line, ssid, value(0, 3));
    replace(line, network, value(0, 2));
    replace(line, joined, value(0, 2));
    if (known) replace(line, *known, whole);
    if (isVersion) return line;
    for (const Regex& shape : shapes()) replace(line, shape, whole);
    const QString beforeAddresses = line;
    replace(line, ipv4, [&](const Match& match) {
        const QString address = match.captured();
        const auto from = match.capturedStart();
        const QString before = beforeAddresses.mid(std::max<qsizetype>(0, from - 40), std::min<qsizetype>(from, 40));
        const bool stays = address.startsWith("127.") || address.startsWith("255.") || address == "0.0.0.0" ||
                           versionBefore.match(before).hasMatch();
        return stays ? address : masked(address);
    });
    replace(line, ipv6,
            [](const Match& match) { return match.captured() == "::1" ? match.captured() : masked(match.capturedView()); });
    replace(line, phone, value(0, 2));
    replace(line, id, value(0, 2));
    replace(line, owner, whole);
    return line;
}

}  // namespace

QStringList findIdentifiers(const QString& text) {
    static const Regex scalar("<key>([^<]*)</key>\\s*<(?:string|integer)>([^<]*)</(?:string|integer)>");
    static const Regex property("^\\[([^\\]]+)\\]: \\[(.*)\\]\\s*$", Regex::MultilineOption);
    QStringList found;
    const auto add = [&](const QString& key, const QString& value) {
        if (identifierKeys().contains(key) && value.size() > 4 && worthMasking(value) && !found.contains(value)) found << value;
    };
    for (auto all = scalar.globalMatch(text); all.hasNext();) {
        const Match match = all.next();
        QString value = match.captured(2).trimmed();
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
    replace(result, value, [](const Match& match) {
        return sensitiveKey(match.captured(2)) ? match.captured(1) + maskedXml(match.captured(4)) + match.captured(5)
                                               : match.captured();
    });
    replace(result, data, [](const Match& match) {
        const QString content = match.captured(2).trimmed();
        const bool isAnswer = content == "WUVT" || content == "Tk8=";  // a plain YES or NO
        return isAnswer ? match.captured() : match.captured(1) + masked(match.capturedView(2)) + match.captured(3);
    });
    const std::optional<Regex> pattern = patternOf(known);
    QStringList lines = result.split('\n');
    for (QString& line : lines) line = maskLine(line, pattern);
    return lines.join('\n');
}
