#pragma once
#include <QString>
#include <functional>
#include <memory>
#include <optional>

#include "util/date_time.h"

class FolderGuard;  // store/folder_guard.h
struct LockWatch;

/// The run of the program that has the data folder open.
struct LockHolder {
    QString pc;  ///< its name; empty: unknown
    DateTime since;
};

/// Which run of the program holds the shop's data: the one that a small file beside the data file names.
/// Its holder refreshes the file every minute; after three missed refreshes it is free. Nobody relies on
/// what an earlier look found: each save, and whatever gives out a number, asks again through whileOurs().
/// Everything here waits for the disk and throws FileError. Copies are the same lock.
class FolderLock {
public:
    FolderLock() = default;  ///< holds nothing and never finds anyone
    FolderLock(const QString& folder, const QString& session, const QString& pc);
    bool isUsed() const { return !m_path.isEmpty(); }

    /// Takes or refreshes the lock, unless another run holds it: that one is returned.
    std::optional<LockHolder> refresh() const;
    void take() const;     ///< whoever holds it
    void release() const;  ///< if it is ours. Never throws
    /// Does `work` if the lock is ours, while no other run can take it. Otherwise returns who holds it.
    /// An unused lock is always ours, and has no guard.
    std::optional<LockHolder> whileOurs(const std::function<void(FolderGuard*)>& work) const;

private:
    void write(const QString& since) const;

    QString m_folder, m_path, m_session, m_pc;
    std::shared_ptr<LockWatch> m_watch;
};
