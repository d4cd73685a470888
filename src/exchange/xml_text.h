#pragma once
#include <QList>
#include <QString>

/// An element of an XML text, with a value or with children. A default one is nothing and leaves no trace:
///
///     Xml("cac:Country", {{"cbc:IdentificationCode", country}})
class Xml {
public:
    Xml() = default;
    /// The attributes stand as in the text: schemeID="DK:CVR". The value may hold anything.
    Xml(const QString& name, const QString& value, const QString& attributes = {});
    Xml(const QString& name, const QList<Xml>& children, const QString& attributes = {});

    QString toDocument() const;

private:
    void write(QString& text, int level) const;

    QString m_name, m_attributes, m_value;
    QList<Xml> m_children;
};
