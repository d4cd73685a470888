#pragma once
#include <QHash>

#include "link/record_change.h"
#include "link/record_merge.h"
#include "link/shop_records.h"
#include "store/moved_amounts.h"

class AppStore;

/// Keeps the stock, customers' credit and points, and gift cards true when versions of a document are merged.
///
/// Each PC moves them when it changes a document, and the moves of all PCs add up. Where two of them made the same
/// change, such as cancelling the same job, one move is too many; this finds out what has to be taken back.
class AmountCorrections {
public:
    explicit AmountCorrections(const AppStore& store) : m_store(store) {}
    /// For all that another PC sends at once: a part, customer or gift card that it doesn't send was not moved there.
    static AmountCorrections ofDelivery(const AppStore& store) {
        AmountCorrections corrections(store);
        corrections.m_others = Begin::main;
        return corrections;
    }

    /// `theirs` was made on `before` and merged with `main` into `merged`.
    void merged(const RecordKey& key, const RecordVersion& before, const RecordVersion& theirs, const QByteArray& main,
                const QByteArray& merged);
    /// Whether parts, customers or gift cards came that the main computer had not.
    bool hasNewHolders() const;
    /// The main computer's documents went from one to the other before the other PC heard of it.
    void missed(const QString& collection, const QByteArray& before, const QByteArray& now);
    /// `theirs` was made on `before` and stays as it is: the main computer has no such document.
    void kept(const QString& collection, const RecordVersion& before, const RecordVersion& theirs);
    /// A merge was counted on that the main computer never made.
    void expected(const QString& collection, const RecordVersion& before, const RecordVersion& theirs, const QByteArray& main,
                  const QByteArray& merged);
    /// A document became another one, or was deleted.
    void changed(const QString& collection, const QByteArray& before, const QByteArray& now);
    /// A document became another one without anybody having moved what it moves.
    void replaced(const QString& collection, const QByteArray& before, const QByteArray& now);
    /// A deleted document came back, as it was before that.
    void restored(const QString& collection, const QByteArray& document);
    MovedAmounts amounts() const;

private:
    /// What the amount of an item, customer or gift card begins with. The documents that were merged move it from there.
    enum class Begin {
        known,   ///< a version that both sides know, with what each did since
        main,    ///< the main computer's amount: both have it, though nobody knows what it was before
        theirs,  ///< the other PC's: the main computer had none
    };
    struct Step {
        QString collection;
        RecordVersion main, theirs, merged;
    };
    MovedAmounts movedBy(const QString& collection, const RecordVersion& document) const;
    Begin beginOf(MovedAmounts::Kind kind, const QString& id) const;

    const AppStore& m_store;
    MovedAmounts m_amounts;
    QHash<QString, Begin> m_begins;  ///< by id
    Begin m_others = Begin::known;
    QList<Step> m_steps;             ///< what became of the documents
};

/// Moves the amounts of these parts, customers and gift cards alone; the store stays as it is.
void moveHolders(AppStore& store, QList<RecordEdit>& holders, const MovedAmounts& amounts);
