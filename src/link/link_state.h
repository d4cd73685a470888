#pragma once
#include <QCoroTask>
#include <QStringList>
#include <boost/json/object.hpp>
#include <optional>

#include "link/crypto.h"
#include "models/enums.h"
#include "models/ordered_map.h"
#include "util/date_time.h"

class JsonWriter;

/// A member PC, as the main computer knows it.
struct PcEntry {
    QString id;
    QString name;
    QString platform;
    KeyBytes key;  ///< shared with that PC alone
    DateTime joinedAt;
    std::optional<DateTime> lastSeen;
    bool sentAll = false;  ///< it was closed, and nothing waited there

    static PcEntry fromJson(const boost::json::object& object);  ///< throws JsonError
    bool operator==(const PcEntry&) const = default;
};

/// This PC's place in the shop network. It belongs to the PC, not to the shop, and never leaves it.
///
/// How far the records have come is not kept here but with the records (main_sync.h, member_sync.h):
/// both must always be of the same moment, also after a power cut.
struct LinkState {
    LinkRole role = LinkRole::solo;
    QString shopId, shopName, mainName;
    QString pcId;
    int term = 0;  ///< how often another PC became the shop's main computer: the latest one is the right one

    /// Where the journal of the main computer before this one ended, as far as its records came here: who knows no more has
    /// nothing that was lost. 0: there was none.
    qint64 seqBefore = 0;

    // The main computer.
    LinkKeys keys;
    OrderedMap<PcEntry> pcs;           ///< by id, in the order in which they joined
    OrderedMap<KeyBytes> removedKeys;  ///< by id: such a PC can still be told that it was removed
    QStringList toSend;                ///< numbers of receipts that customers still wait for

    // A member, or a main computer that was one.
    KeyBytes pcKey;            ///< empty: it has to join again
    bool wasMain = false;      ///< it was the main computer until another PC took its place
    QStringList sent;          ///< numbers of receipts that were sent here, until the main computer knows
    QStringList filesToBring;  ///< media files whose records went ahead of them to the main computer
    QStringList mainAddresses;
    int mainPort = 0;
    QString mainFingerprint;
    int tempCounter = 0;  ///< of the last temporary number

    // Until this PC has a shop again.
    bool wasRemoved = false;  ///< the owner took it out of its shop
    QString removalBackup;    ///< all that it had by then

    /// Reads the folder's file. Without one, this PC is on its own under a new id. A file that cannot be read is first
    /// copied aside; throws FileError when not even that is possible, and nothing may then replace it.
    static LinkState load(const QString& folder);
    /// Waits for the disk. Throws FileError.
    void save(const QString& folder) const;
    /// The same on a worker, for what will be found again. An error is only logged.
    QCoro::Task<> saveSoon(QString folder) const;
    static QCoro::Task<> allSaved();

    /// Noted there before it stands on any paper; where that can't be, it comes from the clock.
    QString nextTemporaryNumber(const QString& folder);
    void tellMain(JsonWriter& json) const;               ///< which main computer this PC is, or follows
    bool mustJoin() const { return role == LinkRole::member && pcKey.isEmpty(); }

    static LinkState fromJson(const boost::json::object& object);  ///< throws JsonError
    QByteArray toJson() const;
    static QString newId();

    bool operator==(const LinkState&) const = default;
};
