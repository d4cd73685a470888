#pragma once
#include <QSet>

#include "link/record_change.h"
#include "models/data_file.h"

class AppStore;

// The shop's records as the shop network sees them: each has a key and one JSON text, which two PCs write alike.
// The settings count as one more record. An unfinished check-in belongs to its PC: it is no part of their text and
// stays as it is when they arrive.

inline const RecordKey settingsKey{"settings", "settings"};

/// The record as the store will hold and write it; null when this is no record that we can read.
QByteArray ownForm(const RecordKey& key, const QByteArray& json, bool secrets = true);
RecordKey keyOf(const QString& collection, const QByteArray& json);
bool isSynced(const RecordKey& key);
QString nameIn(const QByteArray& record);  ///< what people know it by, such as its number; empty: nothing

/// The record after an edit, with what it was for the papers that show it. PCs of earlier versions don't keep that.
QByteArray withFormer(const RecordKey& key, const QByteArray& before, const QByteArray& now);
inline bool hasFormer(const QByteArray& record) { return record.contains(R"("former":)"); }  ///< it remembers any of that

/// Finds the texts of records, as long as the data stays as it is.
class RecordTexts {
public:
    explicit RecordTexts(const ShopData& data) : m_data(data) {}
    QByteArray find(const RecordKey& key);  ///< null: there is none

private:
    const ShopData& m_data;
    QHash<QString, QByteArray> m_log;  ///< its lines have no id to be found by
};

/// A record before and after; null where it is not there.
struct RecordEdit {
    RecordKey key;
    QByteArray before, now;
};
/// What differs. Records that both hold in common are not even looked at, so this costs next to nothing
/// between a copy of the data and the data a little later.
QList<RecordEdit> editsBetween(const ShopData& before, const ShopData& now);

/// Puts each record in the place of the one with its key, or behind the others; null removes. Only `now` counts.
void putRecords(ShopData& data, const QList<RecordEdit>& edits);

/// Whether `ours` has anything that the copy lacks. Old lines of the log end everywhere.
bool lacksRecordsOf(const ShopData& copy, const ShopData& ours);

/// Whether some of our own customers or documents are in the other one too.
bool sharesRecords(const ShopData& other, const ShopData& ours);
/// The ids of a few such records, by which another PC can tell the same: every backup of the shop has them.
QStringList oldestIn(const ShopData& data);
bool hasAnyOf(const ShopData& data, const QStringList& ids);

QStringList mediaIn(const QList<RecordChange>& changes);  ///< the media files that they name

/// What follows when changes of other PCs came into the store, which held `before`: what is written here of customers who
/// were anonymised there goes.
void settleArrivals(AppStore& store, const ShopData& before);

/// Whether one cancelled a visit and the other moved it. The later word counts, and the log tells it.
bool isContestedVisit(const RecordKey& key, const QByteArray& before, const QByteArray& one, const QByteArray& other);
void tellOfVisits(AppStore& store, const QStringList& ids);

/// Names all fields that records have. A PC whose data another version of the program kept may lack some of them.
const QString& knownFields();

/// All records by list and id: what a PC that joins gets.
void writeSnapshot(JsonWriter& out, const ShopData& data);
ShopData readSnapshot(const boost::json::object& snapshot);  ///< what is no record is left out
