#pragma once
#include <QMultiMap>

#include "link/number_map.h"
#include "link/shop_records.h"
#include "store/app_store.h"

/// The numbers of documents that come into the store from elsewhere: real ones for temporary ones, and new ones where two
/// documents have the same. That happens when an older copy of some PC's folder was put back.
class Numbering {
public:
    /// `pcId`: whose documents they are.
    Numbering(AppStore& store, const NumberMap& known, const QString& pcId);

    /// Of two documents with one number the older keeps it: its paper is out for longer. Those in the store that have to part
    /// with theirs join `arriving`.
    void displace(QList<RecordEdit>& arriving);
    /// Gives each document that has none of its own yet its number, the oldest first.
    void giveOut(const QList<RecordEdit>& records);
    /// What a member deleted under a temporary number may come back: as what this PC knows.
    void giveBack(const QList<RecordEdit>& deleted);
    /// The record with real numbers, wherever it mentions them.
    QByteArray apply(const RecordKey& key, const QByteArray& text) const;
    void logIssued() const;

    QMap<QString, QString> given;        ///< by the temporary number, and by that and its document
    QMultiMap<QString, QString> issued;  ///< new numbers, by the one that a document had
    QStringList known;                   ///< issued before, to documents that were lost here

private:
    struct Place {
        DateTime date;
        NumberKind kind;
        QString number, owner;
        QString known;  ///< that this PC gave it before
    };
    QList<Place> placesToFill(const QList<RecordEdit>& records) const;
    QList<RecordEdit> recordsOf(const QString& document) const;
    bool isTemporary(const QString& number) const;
    QString real(const QString& temporary) const;

    AppStore& m_store;
    const NumberMap& m_known;
    const QString m_pcId;
    ShopData m_here;                                   ///< whose documents keep their numbers
    QHash<QString, QMap<QString, QString>> m_numbers;  ///< by the document
};

/// Documents that a member had numbered for itself may come with a backup, or with the PC's change of place: they get real
/// numbers, the oldest first. For a PC that gives out numbers. Returns those that can be sent.
QStringList giveRealNumbers(AppStore& store);
/// Puts records into the store under numbers that nobody else has there. Returns the new ones.
QStringList putNumbered(AppStore& store, QList<RecordEdit> records);

/// Of the new numbers those of receipts and invoices whose customer can be reached.
QStringList sendable(const ShopData& data, const QList<RecordEdit>& records, const QStringList& given);

/// Reading a record is patient: what is missing takes a default. A document without a number or date
/// of its own would so become another one on every PC.
bool isWhole(const QString& collection, const QByteArray& record);
