#pragma once
#include <QByteArray>
#include <QHash>
#include <QStringList>
#include <boost/json/object.hpp>

#include "util/date_time.h"

class JsonWriter;

/// Names one record of the shop: its list in the data file, and its id there.
struct RecordKey {
    QString collection, id;

    QString name() const { return collection + "/" + id; }
    bool operator==(const RecordKey&) const = default;
    friend size_t qHash(const RecordKey& key, size_t seed = 0) { return qHashMulti(seed, key.collection, key.id); }
};

/// One change of one record, as the PCs send it to each other and the main computer's journal keeps it.
/// Records are JSON texts here, and null means that there is none: it was deleted, or not there yet.
struct RecordChange {
    RecordKey key;
    QByteArray json;    ///< the whole record after the change
    QByteArray before;  ///< what it was made on, as the main computer last confirmed it; only from members
    QByteArray last;    ///< of a deleted record: what it was just before; only from members
    qint64 base = 0;    ///< the journal's number of that version, where `before` is unknown
    DateTime at;
    QString person;
    QString pcId;    ///< the PC on which it was made
    qint64 seq = 0;  ///< its number in the journal; 0 until it has one

    /// What is missing takes its default; throws JsonError when a number is none.
    static RecordChange fromJson(const boost::json::object& object);
    /// Names this one change in answers.
    QString name() const;
    bool operator==(const RecordChange&) const = default;
};

// Journals of 300,000 grow without copying each.
Q_DECLARE_TYPEINFO(RecordChange, Q_RELOCATABLE_TYPE);

void toJson(JsonWriter& out, const RecordChange& change);

QList<RecordChange> changesFrom(const boost::json::value& list);  ///< leaves out what is no object
void write(JsonWriter& out, const QList<RecordChange>& changes);
