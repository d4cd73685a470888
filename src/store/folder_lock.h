#pragma once
#include <QString>

#include "util/date_time.h"

/// The run of the program that has the data folder open.
struct LockHolder {
    QString device;
    DateTime since;
};

/// The small file beside the data file that keeps two running programs from
/// overwriting each other's work. Whoever holds it refreshes it every minute;
/// three missed refreshes and it is free. Nothing here throws, everything here
/// waits for the disk.
class FolderLock {
public:
    FolderLock() = default;  ///< holds nothing and never finds anyone
    FolderLock(const QString& folder, const QString& session, const QString& device);
    bool isUsed() const { return !m_path.isEmpty(); }

    struct Check {
        enum Result { Ours, HeldByOther, Unreadable } result = Ours;
        LockHolder other;
    };
    /// Takes the lock or refreshes it, unless another run holds it.
    Check refresh() const;
    void take() const;     ///< whoever holds it
    void release() const;  ///< if it is ours

private:
    void write(const QString& since) const;

    QString m_path, m_session, m_device;
};
