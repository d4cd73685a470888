#include "l10n/l10n.h"
#include "link/amount_corrections.h"
#include "link/main_sync.h"
#include "link/record_merge.h"
#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

// The way in for what members changed.

namespace {

/// A document's number, and the date that says in which year's series it belongs.
struct NumberPlace {
    const char *collection, *list;  ///< list: of parts that have numbers of their own
    const char *number, *date;
    NumberKind kind;
};
constexpr NumberPlace kNumbers[] = {{"jobs", nullptr, "number", "createdAt", NumberKind::job},
                                    {"jobs", nullptr, "invoiceNumber", "invoiceDate", NumberKind::invoice},
                                    {"jobs", "creditedInvoices", "number", "date", NumberKind::invoice},
                                    {"jobs", "creditNotes", "number", "date", NumberKind::creditNote},
                                    {"sales", nullptr, "number", "at", NumberKind::receipt},
                                    {"sales", "creditNotes", "number", "date", NumberKind::creditNote},
                                    {"invoices", nullptr, "number", "date", NumberKind::invoice},
                                    {"orders", nullptr, "number", "createdAt", NumberKind::order}};

/// Calls visit(object, place) for every part of a record that has a number.
template <class Visit>
void eachNumbered(const QString& collection, const json::object& record, Visit visit) {
    for (const NumberPlace& place : kNumbers) {
        if (collection != QLatin1String(place.collection)) continue;
        if (!place.list)
            visit(record, place);
        else
            for (const json::object* part : models::maps(record.if_contains(place.list))) visit(*part, place);
    }
}

/// Reading a record is patient: what is missing takes a default. A document without a number or date
/// of its own would so become another one on every PC.
bool isWhole(const QString& collection, const json::object& record) {
    bool whole = true;
    eachNumbered(collection, record, [&](const json::object& part, const NumberPlace& place) {
        const json::value *number = part.if_contains(place.number), *date = part.if_contains(place.date);
        const bool maybeNone = place.number == std::string_view("invoiceNumber");
        whole &= (number && number->is_string()) || (maybeNone && models::isMissing(number));
        whole &= models::moment(date) || (maybeNone && models::isMissing(date));
    });
    return whole;
}

json::object objectFrom(const QByteArray& text) { return parseJson(std::string_view(text)).as_object(); }

/// What tells one invoice of a job from another, whatever their numbers: each that was credited in full made room for the
/// next, and one for several jobs is none of the job's own.
auto invoiceOf(const json::object& job) {
    return std::pair(models::maps(job.if_contains("creditedInvoices")).size(),
                     models::text(job.if_contains("combinedInvoiceId")));
}

void replaceTexts(json::value& value, const std::function<QString(const QString&)>& replaced) {
    if (value.is_array())
        for (json::value& element : value.get_array()) replaceTexts(element, replaced);
    if (value.is_object())
        for (auto& entry : value.get_object())
            if (entry.key() != "formerNumber") replaceTexts(entry.value(), replaced);
    if (value.is_string()) value = replaced(models::text(&value)).toStdString();
}

/// Two PCs may have credited the same invoice, one of them under its temporary number.
void joinCreditedInvoices(json::object& job) {
    json::value* credited = job.if_contains("creditedInvoices");
    if (!credited || !credited->is_array()) return;
    QSet<QString> numbers;
    json::array invoices;
    for (const json::value& invoice : credited->get_array()) {
        const QString number = models::text(invoice.as_object().if_contains("number"));
        if (!numbers.contains(number)) invoices.push_back(invoice);
        numbers << number;
    }
    *credited = std::move(invoices);
}

/// Who has which number.
class NumbersInUse {
public:
    explicit NumbersInUse(const ShopData& data) {
        eachNumber(data, [this](NumberKind kind, const QString& number, const QString& owner) {
            if (!m_owners.contains({booksOf(kind), number})) add(kind, number, owner);
        });
    }
    bool isAnothers(NumberKind kind, const QString& number, const QString& owner) const {
        return m_owners.value({booksOf(kind), number}, owner) != owner;
    }
    void add(NumberKind kind, const QString& number, const QString& owner) {
        if (!number.isEmpty()) m_owners.insert({booksOf(kind), number}, owner);
    }

private:
    QMap<std::pair<NumberKind, QString>, QString> m_owners;
};

}  // namespace

/// The numbers of what one member sent: real ones for its temporary ones, and new ones for those that other documents
/// have by now. That happens when an older copy of some PC's folder was put back.
class MainSync::Numbering {
public:
    Numbering(AppStore& store, const NumberMap& known, const QString& pcId) : m_store(store), m_known(known), m_pcId(pcId) {}

    /// Gives each document that has none of its own yet its number, the oldest first.
    void giveOut(const QList<RecordEdit>& records) {
        QList<Place> places = placesToFill(records);
        if (places.isEmpty()) return;
        std::ranges::stable_sort(places, {}, &Place::date);
        NumbersInUse inUse(m_store.data());
        for (const Place& place : places) {
            const bool isTemp = isTemporary(place.number);
            // A PC whose folder was put back gives out its temporary numbers once more: they are known by their document.
            const QString document = QString("%1 %2 %3").arg(place.number, place.owner).arg(int(place.kind));
            QString& own = m_numbers[place.owner][place.number];
            if (!place.known.isEmpty()) {
                own = place.known;
            } else if (own.isEmpty()) {
                const QString number = isTemp ? real(document) : place.number;
                own = number;
                while (own.isEmpty() || inUse.isAnothers(place.kind, own, place.owner))
                    own = m_store.issueNumber(place.kind, place.date);
                if (own != number) issued.insert(place.number, own);
                if (isTemp) given[place.number] = given[document] = own;
            }
            inUse.add(place.kind, own, place.owner);
        }
    }

    /// What a member deleted under a temporary number may come back: as what this PC knows.
    void giveBack(const QList<RecordEdit>& deleted) {
        for (const Place& place : placesToFill(deleted))
            if (!place.known.isEmpty()) m_numbers[place.owner][place.number] = place.known;
    }

    /// The record with real numbers, wherever it mentions them.
    QByteArray apply(const RecordKey& key, const QByteArray& text) {
        if (text.isNull() || (m_numbers.isEmpty() && !mentionsOne(text))) return text;
        json::value record = objectFrom(text);
        const QString number = models::text(record.get_object().if_contains("number"));
        const auto ofSharedInvoice = [&](const json::object& billed) {
            return m_numbers.value(models::text(billed.if_contains("combinedInvoiceId")));
        };
        QMap<QString, QString> own = ofSharedInvoice(record.get_object());
        for (const json::object* credited : models::maps(record.get_object().if_contains("creditedInvoices")))
            own.insert(ofSharedInvoice(*credited));
        own.insert(m_numbers.value(key.id));
        replaceTexts(record, [&](const QString& value) {
            if (!value.isEmpty() && !isTemporary(value) && own.contains(value)) return own[value];
            return withRealNumbers(value, m_pcId,
                                   [&](const QString& temporary) { return own.value(temporary, real(temporary)); });
        });
        if (json::value* notes = record.get_object().if_contains("creditNotes"); notes && notes->is_array())
            for (json::value& note : notes->get_array()) {
                const QMap<QString, QString> ofNote = m_numbers.value(models::text(note.as_object().if_contains("id")));
                replaceTexts(note, [&](const QString& value) { return ofNote.value(value, value); });
            }
        joinCreditedInvoices(record.get_object());
        const bool keepsFormer = key.collection == "jobs" || key.collection == "sales";
        if (keepsFormer && (isTemporary(number) || own.value(number, number) != number) &&
            models::text(record.get_object().if_contains("formerNumber")).isEmpty())
            record.get_object()["formerNumber"] = number.toStdString();
        return jsonText(record);
    }

    void logIssued() {
        for (auto number = issued.cbegin(); number != issued.cend(); ++number)
            m_store.log(tr("{temp} numbered {number}", {{"temp", number.key()}, {"number", number.value()}}));
    }

    QMap<QString, QString> given;        ///< by the temporary number, and by that and its document
    QMultiMap<QString, QString> issued;  ///< new numbers, by the one that a document had

private:
    struct Place {
        DateTime date;
        NumberKind kind;
        QString number, owner;
        QString known;  ///< that this PC gave it before
    };

    QList<Place> placesToFill(const QList<RecordEdit>& records) const {
        QList<Place> places;
        RecordTexts texts(m_store.data());
        for (const RecordEdit& record : records) {
            const bool hasNumber = std::ranges::any_of(
                kNumbers, [&](const NumberPlace& place) { return record.key.collection == QLatin1String(place.collection); });
            if (record.now.isNull() || !hasNumber) continue;
            const json::object document = objectFrom(record.now);
            // While it was deleted, its number may have gone to another one.
            const QByteArray here = texts.find(record.key);
            const json::object current = here.isNull() ? json::object() : objectFrom(here);
            QList<std::pair<NumberKind, QString>> known;
            QHash<QString, QString> knownParts;
            eachNumbered(record.key.collection, current, [&](const json::object& part, const NumberPlace& place) {
                known << std::pair(booksOf(place.kind), models::text(part.if_contains(place.number)));
                knownParts[idOfPart(part, place)] = known.last().second;
            });
            const bool isSameInvoice = invoiceOf(document) == invoiceOf(current);
            eachNumbered(record.key.collection, document, [&](const json::object& part, const NumberPlace& place) {
                const QString number = models::text(part.if_contains(place.number));
                if (number.isEmpty()) return;
                if (!isTemporary(number) && known.contains(std::pair(booksOf(place.kind), number))) {
                    // Two main computers may have credited the same document, each under this number.
                    if (const QString id = idOfPart(part, place); !id.isEmpty() && knownParts.value(id) != number)
                        places << Place{dateOf(part, place), place.kind, number, id, knownParts.value(id)};
                    return;
                }
                // What has a number here keeps it; a job's invoice does while it is the same one.
                const bool isInvoiceOfJob = place.number == std::string_view("invoiceNumber");
                const bool isSame = !place.list && (!isInvoiceOfJob || (isTemporary(number) && isSameInvoice));
                const QString own = isSame ? models::text(current.if_contains(place.number)) : QString();
                const QString shared =
                    place.kind == NumberKind::invoice ? models::text(part.if_contains("combinedInvoiceId")) : "";
                places << Place{dateOf(part, place), place.kind, number, shared.isEmpty() ? record.key.id : shared,
                                isTemporary(own) ? QString() : own};
            });
        }
        return places;
    }
    static QString idOfPart(const json::object& part, const NumberPlace& place) {
        return place.list ? models::text(part.if_contains("id")) : QString();
    }
    static DateTime dateOf(const json::object& part, const NumberPlace& place) {
        return models::moment(part.if_contains(place.date)).value_or(DateTime::now());
    }
    static bool mentionsOne(const QByteArray& text) { return text.contains("T-"); }
    bool isTemporary(const QString& number) const {
        return withRealNumbers(number, m_pcId, [](const QString&) { return QString("real"); }) == "real";
    }
    QString real(const QString& temporary) const {
        const QString now = given.value(temporary);
        return now.isEmpty() ? m_known.find(m_pcId, temporary) : now;
    }

    AppStore& m_store;
    const NumberMap& m_known;
    QHash<QString, QMap<QString, QString>> m_numbers;  ///< by the document
    const QString m_pcId;
};

void MainSync::giveRealNumbers(AppStore& store) {
    bool anyWaits = false;
    eachNumber(store.data(),
               [&](NumberKind, const QString& number, const QString&) { anyWaits |= AppStore::isTempNumber(number); });
    if (!anyWaits) return;

    QList<RecordEdit> records;
    for (const RecordEdit& record : editsBetween({}, store.data()))
        if (record.key != settingsKey && record.now.contains("T-")) records << record;
    const NumberMap none;
    Numbering numbering(store, none, {});
    numbering.giveOut(records);
    for (RecordEdit& record : records) record.now = numbering.apply(record.key, record.now);
    store.editRecords([&](ShopData& all) { putRecords(all, records); });
    numbering.logIssued();
    store.changed();
}

namespace {

/// What the screens let everybody set, and what the program notes by itself.
constexpr auto kForEveryone =
    std::tuple(&AppSettings::language, &AppSettings::documentLanguage, &AppSettings::reportViews, &AppSettings::monthlyGoal,
               &AppSettings::demoIds, &AppSettings::gettingStartedDismissed, &AppSettings::printedOnce,
               &AppSettings::lastBackupAt, &AppSettings::backupElsewhere, &AppSettings::lastAutoBackupAt);

/// What a member may change in the settings while people sign in.
QByteArray allowedSettings(const AppSettings& now, const QByteArray& merged, const QString& person) {
    const AppSettings wanted = AppSettings::fromJson(objectFrom(merged));
    const StaffProfile* profile = now.staff.find(person);
    if (profile && profile->owner) return merged;

    AppSettings settings = profile && profile->permissions.contains(Permission::prices) ? wanted : now;
    std::apply([&](auto... field) { ((settings.*field = wanted.*field), ...); }, kForEveryone);
    settings.staff = now.staff;
    settings.staffLock = now.staffLock && wanted.staffLock;  // whoever has the recovery code turns it off
    settings.recoveryHash = now.recoveryHash;
    settings.recoverySalt = now.recoverySalt;
    if (profile) {
        const StaffProfile seen = wanted.staff.value(person);
        settings.staff[person].todayView = seen.todayView;
        settings.staff[person].seenVersion = seen.seenVersion;
    }
    JsonWriter out;
    toJson(out, settings);
    return out.take();
}

/// The new numbers of receipts and invoices that can be sent to their customer.
QStringList sendable(const ShopData& data, const QList<RecordEdit>& records, const QStringList& given) {
    QStringList numbers;
    const auto add = [&](const QString& number, const QString& customerId) {
        const Customer* customer = data.customers.find(customerId);
        const bool canBeReached = customer && !(customer->email.trimmed().isEmpty() && customer->phone.trimmed().isEmpty());
        if (canBeReached && given.contains(number) && !numbers.contains(number)) numbers << number;
    };
    for (const RecordEdit& record : records) {
        if (const Job* job = record.key.collection == "jobs" ? data.jobs.find(record.key.id) : nullptr)
            add(job->invoiceNumber, job->customerId);
        if (const Sale* sale = record.key.collection == "sales" ? data.sales.find(record.key.id) : nullptr)
            add(sale->number, sale->customerId);
    }
    return numbers;
}

/// Of each record the newest change alone: it has what the others had.
QList<RecordChange> newestOf(const QList<RecordChange>& changes) {
    QHash<RecordKey, RecordChange> newest;
    for (const RecordChange& change : changes)
        if (const auto known = newest.constFind(change.key); known == newest.constEnd() || known->at <= change.at)
            newest[change.key] = change;
    QList<RecordChange> inOrder = newest.values();
    std::ranges::sort(inOrder, {}, &RecordChange::at);
    return inOrder;
}

/// The earlier names of customers who were anonymised after that entry of the journal.
QHash<QString, QStringList> anonymisedSince(const Journal& journal, qint64 seq) {
    QHash<QString, QStringList> names;
    QSet<QString> anonymised;
    const auto note = [&](const QByteArray& json) {
        if (json.isNull()) return;
        const Customer customer = Customer::fromJson(objectFrom(json));
        if (customer.anonymised)
            anonymised << customer.id;
        else
            names[customer.id] << customer.name << customer.contactPerson;
    };
    for (const RecordChange& entry : journal.since(seq)) {
        if (entry.key.collection != "customers") continue;
        if (!names.contains(entry.key.id)) note(journal.versionAt(entry.key, seq));
        note(entry.json);
    }
    names.removeIf([&](const auto& customer) { return !anonymised.contains(customer.key()); });
    return names;
}

}  // namespace

/// What one member sent, on its way into the store. The steps are called in this order.
class MainSync::Delivery {
public:
    Delivery(MainSync& sync, const QString& pcId, const QList<RecordChange>& changes)
        : m_sync(sync),
          m_store(sync.m_store),
          m_pcId(pcId),
          m_changes(changes),
          m_amounts(m_store),
          m_numbering(m_store, sync.m_numbers, pcId) {}

    /// Every record's newest change with what this PC has.
    void merge() {
        for (const RecordChange& change : newestOf(m_changes)) {
            if (!isSynced(change.key) || m_sync.wasTaken(m_pcId, change)) continue;
            if (!isReadable(change)) {
                m_refused << change.name();
                continue;
            }
            m_records << merged(change);
            m_taken << Taken{change.key, m_pcId, change.person, change.at};
        }
    }

    void giveNumbers() {
        try {
            m_numbering.giveOut(m_records);
        } catch (...) {  // what was given out stays with its document, which comes again
            m_sync.m_numbers.add(m_pcId, m_numbering.given);
            throw;
        }
        m_sync.m_numbers.add(m_pcId, m_numbering.given);

        QList<RecordEdit> deleted;
        for (const RecordChange& change : m_changes)
            if (!change.last.isNull()) deleted << RecordEdit{change.key, {}, ownForm(change.key, change.last)};
        m_numbering.giveBack(deleted);
        for (RecordEdit& record : m_records) {
            record.now = m_numbering.apply(record.key, record.now);
            if (!record.now.isNull()) record.key = keyOf(record.key.collection, record.now);
        }
    }

    bool isNews() const { return !m_records.isEmpty() || !m_refused.isEmpty(); }

    void putIntoStore() {
        const ShopData before = m_store.data();
        m_store.editRecords([&](ShopData& data) {
            const AppSettings own = data.settings;
            putRecords(data, m_records);
            for (const NumberSeries& series : numberSeries) data.settings.*series.next = own.*series.next;
        });
        m_store.move(m_amounts.amounts());
        settleArrivals(m_store, before);
        m_sync.m_taken << m_taken;
    }

    /// What was written before its PC heard that somebody was anonymised.
    void forgetPeople() {
        const auto forgotten = anonymisedSince(m_sync.m_journal, std::ranges::min(m_changes, {}, &RecordChange::base).base);
        for (auto customer = forgotten.begin(); customer != forgotten.end(); ++customer)
            m_store.forgetPerson(customer.key(), customer.value());
    }

    void tell(const QString& pcName) {
        m_numbering.logIssued();
        if (!m_refused.isEmpty())
            m_store.log(trn(m_refused.size(), "A change from {name} could not be read and was skipped",
                            "{n} changes from {name} could not be read and were skipped", {{"name", pcName}}));
        m_store.arrived();
    }

    /// An edit may have come with the deletion that ended it: should the record come back, it comes with that.
    void keepDeleted() {
        RecordTexts now(m_store.data());
        for (const RecordChange& change : m_changes)
            if (change.last != change.before && now.find(change.key).isNull())
                m_sync.m_deleted[change.key] = m_numbering.apply(change.key, ownForm(change.key, change.last));
    }

    Acceptance answer() const {
        Acceptance answer{.refused = m_refused, .toSend = sendable(m_store.data(), m_records, m_numbering.issued.values())};
        for (const RecordChange& change : m_changes) answer.acknowledged << change.name();
        return answer;
    }

private:
    static bool isReadable(const RecordChange& change) {
        return change.json.isNull() ||
               (!ownForm(change.key, change.json).isNull() && isWhole(change.key.collection, objectFrom(change.json)));
    }

    RecordEdit merged(const RecordChange& change) {
        const QString& list = change.key.collection;
        const Journal& journal = m_sync.m_journal;
        const QByteArray theirs = ownForm(change.key, change.json);
        const QByteArray before =
            change.before.isNull() && change.base > 0 ? journal.versionAt(change.key, change.base) : change.before;
        QByteArray current = m_texts.find(change.key);
        if (current.isNull() && wasErased(change)) return {change.key, {}, {}};
        if (current.isNull() && !theirs.isNull() && theirs != before) {
            // Deleted here, but edited there: it comes back with all that others had added.
            current = m_sync.m_deleted.value(change.key, journal.lastVersion(change.key));
            if (!current.isNull()) m_amounts.restored(list, current);
        }
        // A clock that once ran ahead must not win for ever.
        const DateTime present = DateTime::now();
        const RecordChange* latest = journal.latest(change.key);
        const RecordVersion version{theirs, std::min(change.at, present), ownForm(change.key, change.last)};
        QByteArray merged = mergeRecord(list, before, version, {current, latest ? std::min(latest->at, present) : DateTime()});
        if (change.key == settingsKey && m_store.lockEnabled())
            merged = allowedSettings(m_store.settings(), merged, change.person);
        if (before.isNull() && !current.isNull()) merged = withAmountsOf(list, merged, current);
        m_amounts.merged(change.key, {before}, version, current, merged);
        return {change.key, current, merged};
    }

    /// With all the shop's records, after this change was made.
    bool wasErased(const RecordChange& change) const {
        const auto erasedAt = m_store.settings().erasedAt;
        return erasedAt && change.at <= *erasedAt && !m_sync.m_journal.lastVersion(change.key).isNull();
    }

    MainSync& m_sync;
    AppStore& m_store;
    const QString m_pcId;
    const QList<RecordChange>& m_changes;
    RecordTexts m_texts{m_store.data()};  ///< as they were before
    AmountCorrections m_amounts;
    Numbering m_numbering;
    QList<RecordEdit> m_records;
    QList<Taken> m_taken;
    QStringList m_refused;
};

Acceptance MainSync::accept(const QString& pcId, const QString& pcName, const QList<RecordChange>& changes) {
    Delivery delivery(*this, pcId, changes);
    delivery.merge();
    delivery.giveNumbers();
    if (delivery.isNews()) {
        delivery.putIntoStore();
        delivery.forgetPeople();
        delivery.tell(pcName);
        delivery.keepDeleted();
    }
    dropUnnamedUploads(pcId);
    return delivery.answer();
}

/// Somebody may take a photo back while it travels.
void MainSync::dropUnnamedUploads(const QString& pcId) { m_store.dropMedia(m_uploads.take(pcId)); }
