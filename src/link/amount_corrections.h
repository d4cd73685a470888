#pragma once
#include "link/record_merge.h"
#include "store/moved_amounts.h"

class AppStore;

/// Keeps the stock, customers' credit and points, and gift cards true when versions of a document are merged.
///
/// Each PC moves them when it changes a document, and the moves of all PCs add up. Where two of them made the same
/// change, such as cancelling the same job, one move is too many; this finds out what has to be taken back.
class AmountCorrections {
public:
    explicit AmountCorrections(const AppStore& store) : m_store(store) {}

    /// `theirs` was made on `before` and merged with `main` into `merged`.
    void merged(const QString& collection, const RecordVersion& before, const RecordVersion& theirs, const QByteArray& main,
                const QByteArray& merged);
    /// A document became another one without anybody having moved what it moves.
    void replaced(const QString& collection, const QByteArray& before, const QByteArray& now);
    /// A deleted document came back, as it was before that.
    void restored(const QString& collection, const QByteArray& document);
    const MovedAmounts& amounts() const { return m_amounts; }

private:
    MovedAmounts movedBy(const QString& collection, const RecordVersion& document) const;

    const AppStore& m_store;
    MovedAmounts m_amounts;
};
