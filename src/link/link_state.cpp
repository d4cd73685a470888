#include "link/link_state.h"

#include <QDir>

#include "link/crypto.h"
#include "link/number_map.h"
#include "models/json_read.h"
#include "store/data_folder.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

namespace {

QString fileIn(const QString& folder) { return QDir(folder).filePath("shop_link.json"); }

QByteArray bytesIn(const json::value* value) {
    if (models::isMissing(value)) return {};
    const auto decoded = QByteArray::fromBase64Encoding(models::text(value).toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    if (!decoded) throw JsonError("a key is damaged");
    return *decoded;
}

PcEntry pcFrom(const json::object& o) {
    return {.id = models::text(o.if_contains("id")),
            .name = models::text(o.if_contains("name")),
            .platform = models::text(o.if_contains("platform")),
            .key = bytesIn(o.if_contains("key")),
            .joinedAt = models::moment(o.if_contains("joinedAt")).value_or(DateTime::now()),
            .lastSeen = models::moment(o.if_contains("lastSeen"))};
}

void write(JsonWriter& out, const PcEntry& pc) {
    out.beginObject();
    out.key("id").value(pc.id);
    out.key("name").value(pc.name);
    out.key("platform").value(pc.platform);
    out.key("key").value(std::string_view(pc.key.toBase64()));
    out.key("joinedAt").value(pc.joinedAt);
    out.key("lastSeen");
    pc.lastSeen ? out.value(*pc.lastSeen) : out.null();
    out.endObject();
}

/// Calls visit(key, value) for the entries of an object, if it is there.
template <class Visit>
void eachEntry(const json::value* object, Visit visit) {
    if (models::isMissing(object)) return;
    if (!object->is_object()) throw JsonError("not an object");
    for (const auto& entry : object->get_object())
        visit(QString::fromUtf8(entry.key().data(), qsizetype(entry.key().size())), entry.value());
}

}  // namespace

LinkState LinkState::fromJson(const json::object& o) {
    LinkState state{.role = models::enumOf(o.if_contains("role"), LinkRole::solo),
                    .shopId = models::text(o.if_contains("shopId")),
                    .shopName = models::text(o.if_contains("shopName")),
                    .mainName = models::text(o.if_contains("mainName")),
                    .pcId = models::text(o.if_contains("deviceId")),
                    .term = models::integer(o.if_contains("term")),
                    .toSend = models::texts(o.if_contains("toSend")),
                    .pcKey = bytesIn(o.if_contains("deviceKey")),
                    .wasMain = o.contains("wasMain"),
                    .sent = models::texts(o.if_contains("sent")),
                    .mainAddresses = models::texts(o.if_contains("mainAddresses")),
                    .mainPort = models::integer(o.if_contains("mainPort")),
                    .mainFingerprint = models::text(o.if_contains("mainFingerprint")),
                    .tempCounter = models::integer(o.if_contains("tempCounter")),
                    .wasRemoved = o.contains("wasRemoved"),
                    .removalBackup = models::text(o.if_contains("removalBackup"))};
    state.wasRemoved |= !state.removalBackup.isEmpty();  // earlier versions told it by this alone
    if (state.pcId.isEmpty()) state.pcId = newId();
    if (const json::value* keys = o.if_contains("keys"); keys && keys->is_object()) state.keys = keys->get_object();
    eachEntry(o.if_contains("devices"), [&](const QString& id, const json::value& pc) {
        if (!pc.is_object()) throw JsonError("a PC is damaged");
        state.pcs[id] = pcFrom(pc.get_object());
    });
    eachEntry(o.if_contains("removedKeys"), [&](const QString& id, const json::value& key) {
        if (key.is_string()) state.removedKeys[id] = bytesIn(&key);
    });
    return state;
}

QByteArray LinkState::toJson() const {
    JsonWriter out;
    out.beginObject();
    out.key("role").value(nameOf(role));
    out.key("shopId").value(shopId);
    out.key("shopName").value(shopName);
    out.key("mainName").value(mainName);
    out.key("deviceId").value(pcId);
    out.key("keys");
    keys ? writeJson(out, *keys) : out.null();
    out.key("deviceKey");
    pcKey.isEmpty() ? out.null() : out.value(std::string_view(pcKey.toBase64()));
    out.key("mainAddresses").value(mainAddresses);
    out.key("mainPort").value(mainPort);
    out.key("mainFingerprint").value(mainFingerprint);
    out.key("toSend").value(toSend);
    out.key("devices");
    out.beginObject();
    for (const auto& [id, pc] : pcs) write(out.key(id), pc);
    out.endObject();
    out.key("removedKeys");
    out.beginObject();
    for (const auto& [id, key] : removedKeys) out.key(id).value(std::string_view(key.toBase64()));
    out.endObject();
    out.key("tempCounter").value(tempCounter);
    if (term > 0) out.key("term").value(term);
    if (wasMain) out.key("wasMain").value(true);
    if (!sent.isEmpty()) out.key("sent").value(sent);
    if (wasRemoved) out.key("wasRemoved").value(true);
    if (!removalBackup.isEmpty()) out.key("removalBackup").value(removalBackup);
    out.endObject();
    return out.take();
}

QString LinkState::nextTemporaryNumber(const QString& folder) {
    ++tempCounter;
    save(folder);
    return temporaryNumber(pcId, tempCounter);
}

QString LinkState::newId() { return QString::fromLatin1(randomBytes(8).toHex()); }

LinkState LinkState::load(const QString& folder) {
    const QString path = fileIn(folder);
    QFile file(path);
    if (!file.exists()) return {.pcId = newId()};
    if (file.open(QFile::ReadOnly)) {
        try {
            const json::value stored = parseJson(std::string_view(file.readAll()));
            if (stored.is_object()) return fromJson(stored.get_object());
        } catch (const JsonError& error) {
            qWarning("shop link: %s: %s", qUtf8Printable(path), error.what());
        }
        file.close();
    }
    setAside(path);
    return {.pcId = newId()};
}

void LinkState::save(const QString& folder) const { writeFile(fileIn(folder), toJson(), {.ownerOnly = true}); }
