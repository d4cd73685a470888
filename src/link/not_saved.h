#pragma once
#include <QCoroTask>

#include "link/journal.h"
#include "models/data_file.h"

class AppStore;
class HeldSave;

/// What a save held that never came into the data file, as somebody else changed that first (store/held_save.h). It is merged
/// with what was done since, as if another PC had been without a connection.
class NotSaved {
public:
    /// `before`: the data file that the save was to replace.
    NotSaved(const ShopData& before, const ShopData& held, const ShopData& now);
    /// Throws FileError or JsonError.
    static QCoro::Task<std::shared_ptr<const NotSaved>> read(HeldSave held, ShopData now);

    const QStringList& names() const { return m_names; }  ///< of what is missing now
    /// What was changed since stays, and what is there already changes nothing. Throws ShopError or FileError.
    void bringInto(AppStore& store) const;

private:
    QList<RecordChange> changesFor(AppStore& store) const;

    Journal m_since;  ///< of what was there before, what became of it
    QList<RecordChange> m_changes;
    QStringList m_names;
};
