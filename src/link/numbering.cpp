/*
 * Gives documents real numbers in place of temporary ones and of numbers that another document
 * holds. placesToFill lists the numbers to decide on by comparing records with m_here; displace
 * makes newer holders give way, giveOut decides, and apply writes the decisions into a record's
 * text. The decisions lie in m_numbers, by owner and old number, so giveOut or giveBack has to run
 * before apply. putNumbered shows the full order, and giveRealNumbers uses it for what already
 * lies in the store.
 */
#include "link/numbering.h"

#include "l10n/l10n.h"
#include "models/json_read.h"
#include "store/taken_numbers.h"
#include "util/json.h"

namespace json = boost::json;

namespace {

/// A document's number, and the date that says in which year's series it belongs.
struct NumberPlace {
    const char *collection, *list;  ///< list: of parts that have numbers of their own
    const char *number, *date;
    NumberKind kind;
};
// isWhole, displace and placesToFill all find numbers through these rows. A collection added here
// also has to be added to the list in recordsOf, or its documents cannot be displaced.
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
    // Goes on after a match, as a collection can have several rows: a job is visited for its own
    // number, its invoice number and its numbered parts.
    for (const NumberPlace& place : kNumbers) {
        if (collection != QLatin1String(place.collection)) continue;
        if (!place.list)
            visit(record, place);
        else
            for (const json::object* part : models::maps(record.if_contains(place.list))) visit(*part, place);
    }
}

json::object objectFrom(const QByteArray& text) { return parseJson(std::string_view(text)).as_object(); }

/// What tells one invoice of a job from another, whatever their numbers: each that was credited in full made room for the
/// next, and one for several jobs is none of the job's own.
auto invoiceOf(const json::object& job) {
    // A job with one credited invoice and no combined one gives (1, ""). When the next invoice is
    // credited too it gives (2, ""), so the number of the old invoice is not taken for that of the
    // new one.
    return std::pair(models::maps(job.if_contains("creditedInvoices")).size(),
                     models::text(job.if_contains("combinedInvoiceId")));
}

void replaceTexts(json::value& value, const std::function<QString(const QString&)>& replaced) {
    if (value.is_array())
        for (json::value& element : value.get_array()) replaceTexts(element, replaced);
    // Keys stay as they are, only values change. formerNumber is left out, as it would otherwise
    // turn into the new number and the old one would be lost.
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
        // The first of each number stays. This works only after the texts were replaced: T-3FA2-5
        // and 2024-17 are the same invoice once both read 2024-17.
        if (!numbers.contains(number)) invoices.push_back(invoice);
        numbers << number;
    }
    *credited = std::move(invoices);
}

/// Who has which number.
class NumbersInUse {
public:
    explicit NumbersInUse(const ShopData& data) {
        m_owners.reserve(2 * data.jobs.size() + data.sales.size());  // years of them, for each new document of a member
        eachNumber(data, [this](NumberKind kind, const QString& number, const QString& owner) {
            if (number.isEmpty()) return;
            // Where several documents have the same number, the first one met counts as its owner.
            // add() differs: there the latest owner replaces an earlier one.
            if (QString& first = m_owners[placeOf(kind, number)]; first.isEmpty()) first = owner;
        });
    }
    bool isAnothers(NumberKind kind, const QString& number, const QString& owner) const {
        // A free number falls back to `owner` itself and so is nobody else's.
        return m_owners.value(placeOf(kind, number), owner) != owner;
    }
    QString ownerOf(NumberKind kind, const QString& number) const { return m_owners.value(placeOf(kind, number)); }
    void add(NumberKind kind, const QString& number, const QString& owner) {
        if (!number.isEmpty()) m_owners.insert(placeOf(kind, number), owner);
    }

private:
    // Keyed by booksOf and not by the kind, so kinds that share books cannot both use a number.
    static std::pair<int, QString> placeOf(NumberKind kind, const QString& number) { return {int(booksOf(kind)), number}; }

    QHash<std::pair<int, QString>, QString> m_owners;
};

QString idOfPart(const json::object& part, const NumberPlace& place) {
    // Empty for a number of the record itself. placesToFill relies on this to tell parts from the
    // record.
    return place.list ? models::text(part.if_contains("id")) : QString();
}
DateTime dateOf(const json::object& part, const NumberPlace& place) {
    return models::moment(part.if_contains(place.date)).value_or(DateTime::now());
}

}  // namespace

/// Reading a record is patient: what is missing takes a default. A document without a number or date
/// of its own would so become another one on every PC.
bool isWhole(const QString& collection, const QByteArray& record) {
    bool whole = true;
    eachNumbered(collection, objectFrom(record), [&](const json::object& part, const NumberPlace& place) {
        const json::value *number = part.if_contains(place.number), *date = part.if_contains(place.date);
        // A job may have no invoice yet, so this number and its date may be absent. A present one
        // is checked like the others, and one bad part makes the whole record fail.
        const bool maybeNone = place.number == std::string_view("invoiceNumber");
        whole &= (number && number->is_string()) || (maybeNone && models::isMissing(number));
        whole &= models::moment(date) || (maybeNone && models::isMissing(date));
    });
    return whole;
}

Numbering::Numbering(AppStore& store, const NumberMap& known, const QString& pcId)
    : m_store(store), m_known(known), m_pcId(pcId), m_here(store.data()) {}

// Where an arriving document and one here have the same number, the older document keeps it. A
// newer holder is taken out of m_here and joins `arriving`, so that giveOut finds the number free
// and then gives the holder another. If 2024-17 arrives dated 3 May and the holder is dated 5 May,
// the holder gives way; with the same date or an earlier one it stays, and giveOut renumbers the
// arriving document.
void Numbering::displace(QList<RecordEdit>& arriving) {
    std::optional<NumbersInUse> inUse;
    QList<RecordEdit> displaced;
    for (const Place& place : placesToFill(arriving)) {
        if (isTemporary(place.number) || !place.known.isEmpty()) continue;
        // Built only when the first real number has to be looked up, as it goes through all the
        // data.
        if (!inUse) inUse.emplace(m_here);
        const QString holder = inUse->ownerOf(place.kind, place.number);
        const auto isEdited = [&](const RecordEdit& record) { return record.key.id == holder; };  // on both sides
        if (std::ranges::any_of(arriving, isEdited)) continue;
        const QList<RecordEdit> records = recordsOf(holder);
        const auto isNewer = [&](const RecordEdit& record) {
            bool newer = false;
            eachNumbered(record.key.collection, objectFrom(record.now), [&](const json::object& part, const NumberPlace& at) {
                newer |= models::text(part.if_contains(at.number)) == place.number && dateOf(part, at) > place.date;
            });
            return newer;
        };
        if (std::ranges::any_of(records, isNewer)) displaced << records;
    }
    for (const RecordEdit& record : displaced) {
        // An edit without a new text removes the record. That waits until all places were checked,
        // as recordsOf reads m_here too.
        putRecords(m_here, {{record.key, {}, {}}});
        if (std::ranges::find(arriving, record.key, &RecordEdit::key) == arriving.end()) arriving << record;
    }
}

/// Those that stand under its number: a combined invoice has jobs.
QList<RecordEdit> Numbering::recordsOf(const QString& document) const {
    QList<RecordEdit> records;
    RecordTexts texts(m_here);
    const auto add = [&](const char* list, const QString& id) {
        if (const QByteArray text = texts.find({list, id}); !text.isNull()) records << RecordEdit{{list, id}, {}, text};
    };
    // An owner's id does not tell its collection, so each is tried.
    for (const char* list : {"jobs", "sales", "invoices", "orders"}) add(list, document);
    for (const Job& job : m_here.jobs)
        if (!document.isEmpty() && job.combinedInvoiceId == document) add("jobs", job.id);
    return records;
}

void Numbering::giveOut(const QList<RecordEdit>& records) {
    QList<Place> places = placesToFill(records);
    if (places.isEmpty()) return;
    // The oldest document comes first, so it keeps a disputed number and new ones are issued in
    // order of date. Documents of the same date stay in the order of `records`.
    std::ranges::stable_sort(places, {}, &Place::date);
    NumbersInUse inUse(m_here);
    for (const Place& place : places) {
        const bool isTemp = isTemporary(place.number);
        // A PC whose folder was put back gives out its temporary numbers once more: they are known by their document.
        const QString document = QString("%1 %2 %3").arg(place.number, place.owner).arg(int(place.kind));
        // Jobs on a combined invoice share its id as owner. The first one settles the number here
        // and the others find it filled in.
        QString& own = m_numbers[place.owner][place.number];
        if (!place.known.isEmpty()) {
            own = place.known;
        } else if (own.isEmpty()) {
            // A temporary number that was replaced before gets the same real one again. A real
            // number is first tried as it stands.
            const QString number = isTemp ? real(document) : place.number;
            own = number;
            if (own.isEmpty() || inUse.isAnothers(place.kind, own, place.owner)) {
                // If J1 arrives with 2024-17 and J2 has that here, a new number is issued, and
                // again for as long as the issued one has an owner.
                do {
                    own = m_store.issueNumber(place.kind, place.date);
                } while (!inUse.ownerOf(place.kind, own).isEmpty());  // also by another paper of the same job
            }
            if (own != number)
                issued.insert(place.number, own);
            else if (isTemp)
                known << own;
            // Kept under both keys: the bare number serves texts that mention it, the longer key
            // tells apart two documents that used the same temporary number.
            if (isTemp) given[place.number] = given[document] = own;
        }
        // Also for numbers that were kept, so that the places after this one see them as taken.
        inUse.add(place.kind, own, place.owner);
    }
}

// Issues nothing: it only lets apply() translate deleted documents into the numbers they have
// here. `now` must hold the document's text, since placesToFill skips edits without one.
void Numbering::giveBack(const QList<RecordEdit>& deleted) {
    for (const Place& place : placesToFill(deleted))
        if (!place.known.isEmpty()) m_numbers[place.owner][place.number] = place.known;
}

QByteArray Numbering::apply(const RecordKey& key, const QByteArray& text) const {
    if (text.isNull() || (m_numbers.isEmpty() && !text.contains("T-"))) return text;
    json::value record = objectFrom(text);
    // Read before anything is replaced, as formerNumber needs the old one.
    const QString number = models::text(record.get_object().if_contains("number"));
    // The number of a combined invoice is filed under the invoice's id and not the job's.
    const auto ofSharedInvoice = [&](const json::object& billed) {
        return m_numbers.value(models::text(billed.if_contains("combinedInvoiceId")));
    };
    QMap<QString, QString> own = ofSharedInvoice(record.get_object());
    for (const json::object* credited : models::maps(record.get_object().if_contains("creditedInvoices")))
        own.insert(ofSharedInvoice(*credited));
    // Inserted last, so that the record's own decisions win over those of shared invoices for the
    // same old number.
    own.insert(m_numbers.value(key.id));
    // A real number is replaced only where it is the whole value: with 2024-17 changed to 2024-18,
    // a field "2024-17" changes but "see 2024-17" does not. Temporary numbers are replaced inside
    // longer texts too, first by the record's own decisions, then by what real() finds.
    replaceTexts(record, [&](const QString& value) {
        if (!value.isEmpty() && !isTemporary(value) && own.contains(value)) return own[value];
        return withRealNumbers(value, m_pcId, [&](const QString& temporary) { return own.value(temporary, real(temporary)); });
    });
    if (json::value* notes = record.get_object().if_contains("creditNotes"); notes && notes->is_array())
        for (json::value& note : notes->get_array()) {
            // Two notes of one job can arrive with the same number, and the job's own map cannot
            // tell them apart. Such a number is filed under the note's id, so this second pass
            // changes that note alone.
            const QMap<QString, QString> ofNote = m_numbers.value(models::text(note.as_object().if_contains("id")));
            replaceTexts(note, [&](const QString& value) { return ofNote.value(value, value); });
        }
    joinCreditedInvoices(record.get_object());
    const bool keepsFormer = key.collection == "jobs" || key.collection == "sales";
    // Only the first former number is kept: a document renumbered twice still shows the one it had
    // at the start.
    if (keepsFormer && (isTemporary(number) || own.value(number, number) != number) &&
        models::text(record.get_object().if_contains("formerNumber")).isEmpty())
        record.get_object()["formerNumber"] = number.toStdString();
    return jsonText(record);
}

void Numbering::logIssued() const {
    // Separate from giveOut, so that putNumbered can log after the records are in the store.
    for (auto number = issued.cbegin(); number != issued.cend(); ++number)
        m_store.log(tr("{temp} numbered {number}", {{"temp", number.key()}, {"number", number.value()}}));
}

QList<Numbering::Place> Numbering::placesToFill(const QList<RecordEdit>& records) const {
    QList<Place> places;
    RecordTexts texts(m_here);
    for (const RecordEdit& record : records) {
        const bool hasNumber = std::ranges::any_of(
            kNumbers, [&](const NumberPlace& place) { return record.key.collection == QLatin1String(place.collection); });
        if (record.now.isNull() || !hasNumber) continue;
        const json::object document = objectFrom(record.now);
        // While it was deleted, its number may have gone to another one.
        const QByteArray here = texts.find(record.key);
        // A record that is not here gives an empty object: it has no known numbers, and each
        // number it brings becomes a place.
        const json::object current = here.isNull() ? json::object() : objectFrom(here);
        QList<std::pair<NumberKind, QString>> known;
        QHash<QString, QString> knownParts;
        eachNumbered(record.key.collection, current, [&](const json::object& part, const NumberPlace& place) {
            known << std::pair(booksOf(place.kind), models::text(part.if_contains(place.number)));
            // The record's own numbers share the empty key and overwrite each other, so only look
            // up parts with an id here.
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
            // A job here has invoice 2024-17 and none credited. If T-3FA2-4 arrives, also with
            // none credited, it is the same invoice and takes 2024-17. With one credited it is the
            // next invoice and gets a number of its own.
            const bool isSame = !place.list && (!isInvoiceOfJob || (isTemporary(number) && isSameInvoice));
            const QString own = isSame ? models::text(current.if_contains(place.number)) : QString();
            const QString shared = place.kind == NumberKind::invoice ? models::text(part.if_contains("combinedInvoiceId")) : "";
            // A number here that is still temporary counts as none. Without this, giveRealNumbers
            // would keep the very numbers it is to replace, as its records are compared with
            // themselves.
            places << Place{dateOf(part, place), place.kind, number, shared.isEmpty() ? record.key.id : shared,
                            isTemporary(own) ? QString() : own};
        });
    }
    return places;
}

bool Numbering::isTemporary(const QString& number) const {
    // The whole text has to be one temporary number: "see T-3FA2-17" becomes "see real" and does
    // not count.
    return withRealNumbers(number, m_pcId, [](const QString&) { return QString("real"); }) == "real";
}

QString Numbering::real(const QString& temporary) const {
    // What was given in this run goes before what the map knows from earlier ones. giveOut also
    // asks with its longer key of number, owner and kind.
    const QString now = given.value(temporary);
    return now.isEmpty() ? m_known.find(m_pcId, temporary) : now;
}

QStringList giveRealNumbers(AppStore& store) {
    // Looks at the numbers first, as turning the whole store into texts is needed only if one of
    // them is temporary.
    bool anyWaits = false;
    eachNumber(store.data(),
               [&](NumberKind, const QString& number, const QString&) { anyWaits |= AppStore::isTempNumber(number); });
    if (!anyWaits) return {};

    QList<RecordEdit> records;
    // Takes records that merely mention such a number as well, so that their texts follow the
    // document's new number.
    for (const RecordEdit& record : editsBetween({}, store.data()))
        if (record.key != settingsKey && record.now.contains("T-")) records << record;
    const QStringList given = putNumbered(store, records);
    store.changed();
    return sendable(store.data(), records, given);
}

QStringList putNumbered(AppStore& store, QList<RecordEdit> records) {
    const NumberMap none;
    Numbering numbering(store, none, {});
    // displace may add records to the list, and giveOut has to see those. apply waits until all
    // numbers are decided, as one record may name another's.
    numbering.displace(records);
    numbering.giveOut(records);
    for (RecordEdit& record : records) record.now = numbering.apply(record.key, record.now);
    store.editRecords([&](ShopData& all) { putRecords(all, records); });
    numbering.logIssued();
    return numbering.issued.values();
}

QStringList sendable(const ShopData& data, const QList<RecordEdit>& records, const QStringList& given) {
    QStringList numbers;
    const auto add = [&](const QString& number, const QString& customerId) {
        const Customer* customer = data.customers.find(customerId);
        // Blanks alone count as no address or phone. A customer who is not in the data cannot be
        // reached either.
        const bool canBeReached = customer && !(customer->email.trimmed().isEmpty() && customer->phone.trimmed().isEmpty());
        // Jobs on one combined invoice have the same number, which is listed once.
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
