/*
 * Builds the JSON texts with which a PC's open edits move to another place or come back later. One
 * way starts from the PC's own state and changes its marks, another cuts that state down to the
 * unsent edits, and a third builds a state from a plain list of edits. unsent() leaves the device
 * as it was, and comingBack() then sets the new one.
 */
#include "link/member_sync.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

// What a PC that changes its place in the shop takes along: what it did, and nobody has yet.

QByteArray MemberSync::carriedOver(const QString& pcId) {
    json::object carried = parseJson(std::string_view(state())).as_object();
    carried["device"] = pcId.toStdString();
    carried["carriedOver"] = true;
    return jsonText(carried);
}

static json::value withoutSecrets(const json::value& version) {
    RecordChange change = RecordChange::fromJson(version.as_object());
    // Null texts stay null, because null is what marks a deleted record or a version that doesn't
    // exist.
    for (QByteArray* text : {&change.json, &change.before, &change.last})
        if (!text->isNull()) *text = ownForm(change.key, *text, false);
    JsonWriter out;
    toJson(out, change);
    return parseJson(std::string_view(out.take()));
}

QByteArray MemberSync::unsent() {
    // Must come first, so that changes not yet noted as open edits are in both the check and the
    // state below.
    findEdits();
    if (m_open.isEmpty()) return {};
    json::object left = parseJson(std::string_view(state())).as_object();
    json::array open;
    for (const json::value& edit : left.at("open").as_array()) {
        // Edits of the settings stay behind. The others are copied into a new list, and the
        // versions they have are rewritten there.
        if (RecordChange::fromJson(edit.at("own").as_object()).key == settingsKey) continue;
        json::object& kept = open.emplace_back(edit).as_object();
        for (const char* version : {"own", "sent", "expected"})
            if (json::value* known = kept.if_contains(version)) *known = withoutSecrets(*known);
        if (json::value* saved = kept.if_contains("saved"))
            for (json::value& version : saved->as_array()) version = withoutSecrets(version);
    }
    for (const char* place : {"seq", "journal", "fields", "aside", "carriedOver"}) left.erase(place);  // it needs a full copy
    left["open"] = std::move(open);
    left["comesBack"] = true;
    return jsonText(left);
}

QByteArray MemberSync::comingBack(const QByteArray& unsent, const QString& pcId) {
    // This needs a text from unsent() that isn't empty; with no open edits there is nothing to
    // parse.
    json::object left = parseJson(std::string_view(unsent)).as_object();
    left["device"] = pcId.toStdString();
    return jsonText(left);
}

QStringList MemberSync::mediaOfEdits() const {
    QList<RecordChange> edits;
    // A deleted record has a null text here, so its earlier version isn't looked at.
    for (auto open = m_open.begin(); open != m_open.end(); ++open)
        edits << RecordChange{.key = open.key(), .json = open->own.json};
    return mediaIn(edits);
}

QByteArray MemberSync::carriedOver(const QString& pcId, qint64 seq, const QList<RecordEdit>& edits, const QString& person) {
    DateTime at = DateTime::now().toUtc();
    JsonWriter out;
    out.beginObject();
    out.key("device").value(pcId);
    out.key("seq").value(seq);
    for (const char* whole : {"fields", "savedBy"}) out.key(whole).value(knownFields());
    out.key("carriedOver").value(true);
    out.key("open");
    out.beginArray();
    for (const RecordEdit& edit : edits) {
        // Each edit gets its own time, one microsecond after the one before, which keeps the order
        // of the list. Three edits get 1, 2 and 3 microseconds after the start, and lastEdit
        // equals the third.
        at = at + std::chrono::microseconds(1);
        out.beginObject();
        // A deletion has no text of its own, so the text before it also goes along as the last
        // one.
        toJson(out.key("own"), RecordChange{.key = edit.key,
                                            .json = edit.now,
                                            .before = edit.before,
                                            .last = edit.now.isNull() ? edit.before : QByteArray(),
                                            .at = at,
                                            .person = person});
        out.endObject();
    }
    out.endArray();
    out.key("lastEdit").value(at);
    out.endObject();
    return out.take();
}
