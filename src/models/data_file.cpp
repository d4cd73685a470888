/*
 * Turns a shop's data into one JSON object and back. Reading streams through the object member by
 * member and charges list entries against a memory allowance; keys that name a list fill that
 * list, the others set single fields. Both ways of writing share write(), which fixes the order of
 * the members and leaves the contents of the lists to a callback. The full text goes through one
 * writer, while ShopDataText cuts long lists into parts, renders these on several threads and
 * takes over packed parts from the text before where their records are still the same objects.
 */
#include "models/data_file.h"

#include <QtConcurrentMap>

#include "models/checklists.h"
#include "models/data_text.h"
#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"
#include "util/worker.h"

namespace json = boost::json;

namespace {

constexpr const char* kApp = "Tinkerloft Technician Console";
constexpr int kSchema = 1;  ///< a higher one tells earlier versions that they would lose something

/// The memory that a file's records may take. A record has its size even when its text is only "{}", of which
/// a small archive can hold many millions; honest files stay far below.
class Allowance {
public:
    // A byte of text earns 16 and an opening brace costs 350, so objects of less than about 22
    // bytes eat into the 64 million. "{}," repeated loses 302 each time and is refused at about
    // 212,000 records.
    explicit Allowance(std::string_view text)
        : m_left(64'000'000 + 16 * qint64(text.size()) - 350 * std::count(text.begin(), text.end(), '{')) {
        // Takes nothing, but throws if the braces alone have used up the allowance, before any
        // record is read.
        take(0);
    }
    void take(size_t bytes) {
        if ((m_left -= qint64(bytes)) < 0) throw JsonError("more records than content");
    }

private:
    qint64 m_left;
};

/// False when there is no list.
template <class T>
bool readList(JsonStream& in, Records<T>& list, Allowance& memory) {
    list.clear();
    if (!in.skip('[')) {
        // What stands in place of the list must still be consumed, or the next member would be
        // looked for in the middle of this one.
        in.value();
        return false;
    }
    if (in.skip(']')) return true;
    do {
        const json::value& record = in.value();
        // Charged before the record is built, and also for entries that are no object and are
        // dropped.
        memory.take(sizeof(T));
        if (record.is_object()) list.append(T::fromJson(record.get_object()));
    } while (in.skip(','));
    in.expect(']');
    return true;
}

// A key that comes twice counts as it stood last, but the mark of a later version stays once an
// unknown key or a higher schema has set it. "app" may hold anything.
void readMember(JsonStream& in, const std::string& key, ShopData& data, bool& isShop, Allowance& memory) {
    bool isList = false;
    ShopData::eachList(data, [&](std::string_view listKey, auto& list) {
        if (key != listKey) return;
        isList = true;
        const bool found = readList(in, list, memory);
        if (key == "customers") isShop = found;
    });
    // readList has already consumed the value; reading another here would swallow what follows.
    if (isList) return;

    const json::value& value = in.value();
    if (key == "settings")
        data.settings = value.is_object() ? AppSettings::fromJson(value.get_object()) : AppSettings();
    else if (key == "savedAt")
        data.savedAt = models::localTime(&value);
    else if (key == "device")
        data.pcName = models::text(&value);
    else if (key == "deviceId")
        data.pcId = models::text(&value);
    else if (key == "writeId")
        data.writeId = models::text(&value);
    else if (key == "link")
        data.link = value.is_object() ? jsonText(value) : QByteArray();
    else if (key == "schema")
        data.isOfLaterVersion |= models::integer(&value) > kSchema;
    else if (key != "app")
        data.isOfLaterVersion = true;
}

ShopData readText(std::string_view text, bool& isShop) {
    ShopData data;
    isShop = false;
    Allowance memory(text);
    JsonStream in(text);
    in.expect('{');
    if (!in.skip('}')) {
        do {
            const json::value& key = in.value();
            if (!key.is_string()) throw JsonError("a key is not a text");
            const std::string name(key.get_string());
            in.expect(':');
            readMember(in, name, data, isShop, memory);
        } while (in.skip(','));
        in.expect('}');
    }
    if (!in.atEnd()) throw JsonError("text after the end");
    return data;
}

}  // namespace

QByteArray placeInJournal(const QByteArray& link) {
    if (link.isEmpty()) return {};
    const json::value kept = parseJson(std::string_view(link));
    const json::value* rows = kept.is_object() ? kept.get_object().if_contains("journal") : nullptr;
    return rows ? jsonText(json::object{{"journal", *rows}}) : QByteArray();
}

bool holdsRecords(const ShopData& data) {
    bool any = false;
    ShopData::eachList(data, [&](const char*, const auto& list) {
        // The lists differ in type, so the log is told apart by its address.
        any |= !list.isEmpty() && static_cast<const void*>(&list) != &data.activity;
    });
    return any;
}

ShopData readShopData(QByteArrayView text, bool* isShop) {
    if (!QUtf8StringView(text).isValidUtf8()) {  // one bad character must not cost the shop
        // Decoding puts replacement characters for the bad bytes, so the mended text is valid and
        // the call repeats only once.
        const QByteArray mended = QString::fromUtf8(text).toUtf8();
        return readShopData(mended, isShop);
    }
    bool hasCustomers = false;
    ShopData data = readingHalfSurrogates(std::string_view(text.data(), size_t(text.size())),
                                          [&](std::string_view json) { return readText(json, hasCustomers); });
    if (isShop) *isShop = hasCustomers;
    return data;
}

namespace {

/// As the data file has them: a shop keeps its closed jobs for years, and each change writes them all.
template <class T>
void writeBriefly(JsonWriter& out, const T& record) {
    toJson(out, record);
}
void writeBriefly(JsonWriter& out, const Job& job) {
    if (isOpen(job.status)) return toJson(out, job);
    // Only the copy gets the short checks; the job in the list keeps its own.
    Job written = job;
    written.checks = shortChecks(job.checks);
    toJson(out, written);
}

// Longer lists are cut at multiples of this: 1200 records make parts from 0, 500 and 1000, the
// last one with 200.
constexpr int kPart = 500;  ///< records

template <class T>
void writePart(JsonWriter& out, const Records<T>& list, int from) {
    out.isBrief = true;
    for (int i = from; i < std::min(from + kPart, list.size()); ++i) writeBriefly(out, list.at(i));
    out.isBrief = false;
}

/// Whether a part of the list holds the same records as it did there.
template <class T>
bool isSamePart(const Records<T>& before, const Records<T>& list, int from) {
    const auto endIn = [&](const Records<T>& all) { return std::min(from + kPart, all.size()); };
    bool same = endIn(before) == endIn(list);
    // Comparing addresses is enough because the last text keeps handles on its records. Appending
    // to 1200 records changes only the part from 1000; inserting at the front shifts them all, so
    // each part is written anew.
    for (int i = from; same && i < endIn(list); ++i) same = &before.at(i) == &list.at(i);
    return same;
}

template <class T>
QByteArray textOfPart(const Records<T>& list, int from) {
    JsonWriter out;
    out.beginArray();
    writePart(out, list, from);
    out.endArray();
    QByteArray text = out.take();
    // "[a,b]" becomes ",a,b": the bracket's place serves for the comma that joins this part to the
    // one before.
    text[0] = ',';
    text.chop(1);
    return text;
}

template <class WriteList>
void write(JsonWriter& out, const ShopData& data, bool secrets, WriteList writeList) {
    out.beginObject();
    out.key("app").value(kApp);
    out.key("schema").value(kSchema);
    out.key("savedAt").value(data.savedAt.value_or(DateTime::now()));
    out.key("device").value(data.pcName);
    out.key("deviceId").value(data.pcId);
    out.key("writeId").value(data.writeId);
    // Without secrets only the journal's place is written, and no "link" at all if there is none.
    if (const QByteArray link = secrets ? data.link : placeInJournal(data.link); !link.isEmpty())
        out.key("link").raw(std::string_view(link));
    out.key("settings");
    toJson(out, data.settings, secrets);
    ShopData::eachList(data, [&](std::string_view key, const auto& list) {
        out.key(key);
        out.beginArray();
        writeList(key, list);
        out.endArray();
    });
    out.endObject();
}

}  // namespace

void writeShopData(JsonWriter& out, const ShopData& data, bool secrets) {
    write(out, data, secrets, [&](std::string_view, const auto& list) {
        for (const auto& record : list) toJson(out, record, secrets);
    });
}

ShopDataText::ShopDataText(const ShopData& data, const ShopDataText* last) : m_data(data) {
    JsonWriter out;
    write(out, data, true, [&]<class T>(std::string_view name, const Records<T>& list) {
        if (list.size() <= kPart) return writePart(out, list, 0);
        QMap<int, QByteArray>& texts = m_lists[name];
        const auto keepTexts = [&]<class Other>(std::string_view other, const Records<Other>& before) {
            if constexpr (std::is_same_v<T, Other>)
                if (other == name)
                    for (const auto& [from, text] : last->m_lists.value(name).asKeyValueRange())
                        if (isSamePart(before, list, from)) texts[from] = text;
        };
        if (last) ShopData::eachList(last->m_data, keepTexts);
        struct Part {
            int from;
            QByteArray packed, text;
        };
        std::vector<Part> written;
        for (int from = 0; from < list.size(); from += kPart) written.push_back({from, texts.value(from), {}});
        // Blocks until all parts are done, so the captured references stay valid. Each thread
        // changes only its own part; the shared map is filled afterwards.
        QtConcurrent::blockingMap(workers(), written, [&](Part& part) {
            part.text = part.packed.isNull() ? textOfPart(list, part.from) : qUncompress(part.packed);
            if (part.packed.isNull()) part.packed = qCompress(part.text, 1);
            part.packed.squeeze();
        });
        // The first part follows the opening bracket and needs no comma. It is cut only after
        // packing, so the packed text keeps its comma and the next text can cut it likewise.
        written.front().text.remove(0, 1);
        // What the writer holds so far, up to the opening bracket, must come before the parts,
        // which bypass it; the closing bracket follows from write().
        parts << out.take();
        for (const Part& part : written) {
            texts[part.from] = part.packed;
            parts << part.text;
        }
    });
    parts << out.take();
}
