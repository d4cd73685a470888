#include "usb/property_list.h"

#include <QXmlStreamReader>

namespace {

constexpr int deepest = 100;  // no tool nests farther; a hostile one would end the program

QVariant wholeNumber(const QString& text) {
    const bool isHex = text.startsWith("0x", Qt::CaseInsensitive);
    bool ok = false;
    if (const qint64 number = text.toLongLong(&ok, isHex ? 16 : 10); ok) return number;
    if (const quint64 number = text.toULongLong(&ok, isHex ? 16 : 10); ok) return QString::number(number);
    return text;
}

/// The value whose start tag was just read.
QVariant valueOf(QXmlStreamReader& xml, int depth) {
    if (depth > deepest) xml.raiseError("nested too deeply");
    const QString kind = xml.name().toString();
    if (kind == "dict") {
        QVariantMap map;
        while (xml.readNextStartElement()) {
            if (xml.name() != QLatin1String("key")) xml.raiseError("a key is missing");
            const QString key = xml.readElementText();
            if (!xml.readNextStartElement()) xml.raiseError("a value is missing");
            if (xml.hasError()) return {};
            map[key] = valueOf(xml, depth + 1);
        }
        return map;
    }
    if (kind == "array") {
        QVariantList list;
        while (xml.readNextStartElement()) list << valueOf(xml, depth + 1);
        return list;
    }
    const QString text = xml.readElementText();
    if (kind == "true" || kind == "false") return kind == "true";
    if (kind == "integer") return wholeNumber(text.trimmed());
    if (kind == "real") return text.trimmed().toDouble();
    if (kind == "data") return QString(text).remove(QRegularExpression("\\s+"));
    if (kind != "string" && kind != "date") xml.raiseError("no such value");
    return text;
}

}  // namespace

std::optional<QVariant> readPropertyList(const QString& text) {
    const auto start = text.indexOf("<plist");
    if (start < 0) return {};
    QXmlStreamReader xml(text.mid(start));
    if (!xml.readNextStartElement() || !xml.readNextStartElement()) return {};
    const QVariant value = valueOf(xml, 0);
    return xml.hasError() ? std::nullopt : std::optional(value);
}

QVariantMap readPropertyDict(const QString& xml) { return readPropertyList(xml).value_or(QVariant()).toMap(); }
