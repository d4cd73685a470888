#pragma once
#include "link/record_change.h"

/// One side's version of a record, and when it was made. A null text: it was deleted.
struct RecordVersion {
    QByteArray json;
    DateTime at;
    QByteArray last;  ///< what a deleted record was just before
    QString by;       ///< who made it
};

/// Joins two versions of a record that were changed apart from each other. What only one side changed is kept;
/// amounts such as the stock add up; lists and written texts keep what each side added. Where both changed the same, the
/// newer wins, and at the same time `main`, which is always the main computer's version. Nobody's edit is lost by a
/// deletion, no customer who was anonymised gets a name again, and what is billed stays as billed (link/job_merge.h).
///
/// `before` is what both come from. Null: they have nothing in common.
QByteArray mergeRecord(const QString& collection, const QByteArray& before, const RecordVersion& theirs,
                       const RecordVersion& main);

/// The record with the stock, credit and the like of another version of it.
QByteArray withAmountsOf(const QString& collection, const QByteArray& record, const QByteArray& other);
/// Whether such records have amounts of their own, which documents move.
bool holdsAmounts(const QString& collection);
