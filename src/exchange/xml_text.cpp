#include "exchange/xml_text.h"

namespace {

bool isAllowed(QChar c) { return (c >= u' ' && c < QChar(0xFFFE)) || c == u'\t' || c == u'\n' || c == u'\r'; }

QString escaped(QString value) {
    value.removeIf([](QChar c) { return !isAllowed(c); });
    return value.toHtmlEscaped().replace('\'', "&apos;");
}

}  // namespace

Xml::Xml(const QString& name, const QString& value, const QString& attributes)
    : m_name(name), m_attributes(attributes), m_value(escaped(value)) {}

Xml::Xml(const QString& name, const QList<Xml>& children, const QString& attributes)
    : m_name(name), m_attributes(attributes), m_children(children) {}

QString Xml::toDocument() const {
    QString text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    write(text, 0);
    return text;
}

void Xml::write(QString& text, int level) const {
    if (m_name.isEmpty()) return;
    const QString indent(2 * level, ' ');
    text += indent + '<' + m_name + (m_attributes.isEmpty() ? QString() : ' ' + m_attributes) + '>';
    if (m_children.isEmpty()) {
        text += m_value;
    } else {
        text += '\n';
        for (const Xml& child : m_children) child.write(text, level + 1);
        text += indent;
    }
    text += "</" + m_name + ">\n";
}
