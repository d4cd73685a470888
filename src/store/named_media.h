#pragma once
#include <QHash>

#include "models/data_file.h"

/// The media files that the shop's records name. In a large shop that takes half a second: let a worker look.
QStringList mediaIn(const ShopData& data);
QStringList missingMedia(const ShopData& data, const QString& mediaDir);  ///< those that are not in the folder

/// Finds out which files are named no longer, whoever changed the records.
class NamedMedia {
public:
    /// Takes over the records as they are now. Files that only the earlier ones named join `unnamed`; what is named leaves it.
    void follow(const ShopData& now, QStringList& unnamed);
    void become(NamedMedia next, QStringList& unnamed);  ///< the same with what a worker read
    bool contains(const QString& name) const;

private:
    ShopData m_known;            ///< only the records that can name files
    QHash<QString, int> m_uses;  ///< in how many places each file is named
};
