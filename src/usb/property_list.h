#pragma once
#include <QVariant>

/// Reads an XML property list: dictionaries become QVariantMap, arrays QVariantList, data stays base64 text, and a whole
/// number beyond 64 bits its digits. None when it is damaged or cut off.
std::optional<QVariant> readPropertyList(const QString& xml);
/// The dictionary that it holds; empty when there is none.
QVariantMap readPropertyDict(const QString& xml);
