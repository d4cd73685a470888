#pragma once
#include <vector>

#include "models/data_file.h"

/// The media files that the shop's records name.
QStringList mediaIn(const ShopData& data);

/// Finds out which files are named no longer, whoever changed the records.
class NamedMedia {
public:
    /// Takes over the records as they are now. Files that only the earlier ones named join `unnamed`; what is named leaves it.
    void follow(const ShopData& now, QStringList& unnamed);

private:
    template <class T>
    struct Known {
        Records<T> records;
        std::vector<QStringList> names;  ///< by place
    };
    struct Changes {
        QStringList before, now;
    };
    template <class T>
    static void follow(Known<T>& known, const Records<T>& now, Changes& changes);

    Known<Job> m_jobs;
    Known<Purchase> m_purchases;
    Known<ManualEntry> m_manuals;
    Known<UsedDevice> m_usedDevices;
    QString m_logo;
};
