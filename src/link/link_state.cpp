#include "link/link_state.h"

#include <QDir>

#include "link/number_map.h"
#include "models/record_codec.h"
#include "store/data_folder.h"
#include "util/files.h"
#include "util/json.h"
#include "util/worker.h"

namespace json = boost::json;

// Keys stand in the file as base64, and null where there is none.

static void read(KeyBytes& to, const json::value* from) {
    if (models::isMissing(from)) return;
    auto decoded = QByteArray::fromBase64Encoding(models::text(from).toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    if (!decoded) throw JsonError("a key is damaged");
    to = *decoded;
}
static void write(JsonWriter& out, const KeyBytes& key, bool) {
    key.isEmpty() ? out.null() : out.value(std::string_view(key.toBase64()));
}
static void read(LinkKeys& to, const json::value* from) {
    if (!from || !from->is_object()) return;
    read(to.privateKey, from->get_object().if_contains("private"));
    read(to.publicKey, from->get_object().if_contains("public"));
}
static void write(JsonWriter& out, const LinkKeys& keys, bool) {
    if (keys.isNone()) return out.null();
    out.beginObject();
    write(out.key("private"), keys.privateKey, true);
    write(out.key("public"), keys.publicKey, true);
    out.endObject();
}

template <>
struct Codec<PcEntry> {
    static PcEntry blank() { return {}; }
    static constexpr auto fields =
        std::tuple(field("id", &PcEntry::id), field("name", &PcEntry::name), field("platform", &PcEntry::platform),
                   field("key", &PcEntry::key), field("joinedAt", &PcEntry::joinedAt), field("lastSeen", &PcEntry::lastSeen),
                   field("sentAll", &PcEntry::sentAll, OmitDefault));
};
PcEntry PcEntry::fromJson(const json::object& object) { return codec::readRecord<PcEntry>(object); }
void toJson(JsonWriter& out, const PcEntry& pc, bool secrets) { codec::writeRecord(out, pc, secrets); }

template <>
struct Codec<LinkState> {
    static LinkState blank() { return {}; }
    static constexpr auto fields = std::tuple(
        field("role", &LinkState::role), field("shopId", &LinkState::shopId), field("shopName", &LinkState::shopName),
        field("mainName", &LinkState::mainName), field("deviceId", &LinkState::pcId), field("keys", &LinkState::keys),
        field("deviceKey", &LinkState::pcKey), field("mainAddresses", &LinkState::mainAddresses),
        field("mainPort", &LinkState::mainPort), field("mainFingerprint", &LinkState::mainFingerprint),
        field("toSend", &LinkState::toSend), field("devices", &LinkState::pcs), field("removedKeys", &LinkState::removedKeys),
        field("tempCounter", &LinkState::tempCounter), field("term", &LinkState::term, OmitDefault),
        field("seqBefore", &LinkState::seqBefore, OmitDefault), field("wasMain", &LinkState::wasMain, OmitDefault),
        field("sent", &LinkState::sent, OmitDefault), field("wasRemoved", &LinkState::wasRemoved, OmitDefault),
        field("removalBackup", &LinkState::removalBackup, OmitDefault),
        field("filesToBring", &LinkState::filesToBring, OmitDefault));
    static void finish(LinkState& state, const json::object&) {
        if (state.pcId.isEmpty()) state.pcId = LinkState::newId();
        state.wasRemoved |= state.role == LinkRole::solo && !state.removalBackup.isEmpty();  // as earlier versions told it
    }
};

LinkState LinkState::fromJson(const json::object& object) { return codec::readRecord<LinkState>(object); }

QByteArray LinkState::toJson() const {
    JsonWriter out;
    codec::writeRecord(out, *this, true);
    return out.take();
}

QString LinkState::nextTemporaryNumber(const QString& folder) {
    ++tempCounter;
    try {
        save(folder);
        return temporaryNumber(pcId, tempCounter);
    } catch (const FileError& error) {  // such as a full disk: people still sell, and a moment comes only once
        qWarning("shop link: %s", error.what());
        --tempCounter;
        static int last = 0;
        last = std::max(last + 1, int((DateTime::now().micros() - DateTime::utc(2026).micros()) / 1'000'000));
        return temporaryNumber(pcId, last);
    }
}

void LinkState::tellMain(JsonWriter& json) const {
    json.key("mainName").value(mainName);
    json.key("term").value(term);
    json.key("seqBefore").value(seqBefore);
}

QString LinkState::newId() { return QString::fromLatin1(randomBytes(8).toHex()); }

static QString fileIn(const QString& folder) { return QDir(folder).filePath("shop_link.json"); }

/// Writes one state after the other.
static QThreadPool* writer() {
    static QThreadPool* const thread = newThreads(1);
    return thread;
}

LinkState LinkState::load(const QString& folder) {
    writer()->waitForDone();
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

void LinkState::save(const QString& folder) const {
    writer()->waitForDone();
    writeFile(fileIn(folder), toJson(), {.ownerOnly = true});
}

QCoro::Task<> LinkState::allSaved() {
    return onWorker([] {}, writer());
}

QCoro::Task<> LinkState::saveSoon(QString folder) const {
    const auto write = [path = fileIn(folder), text = toJson()] { writeFile(path, text, {.ownerOnly = true}); };
    try {
        co_await onWorker(write, writer());
    } catch (const FileError& error) {
        qWarning("shop link: %s", error.what());
    }
}
