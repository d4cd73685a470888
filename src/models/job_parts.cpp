#include "models/job_parts.h"

#include "models/built_in_names.h"
#include "models/reading_value.h"
#include "models/record_codec.h"
#include "util/joined.h"

QString LineItem::feeName() const {
    if (isPart) return {};
    const QString name = fee.isEmpty() || !stillMeans(fee, description) ? builtInName(description) : fee;
    const bool isForDiagnosis = itemId.isEmpty() && (name == "Diagnosis fee" || name == "Agreed fee");
    return name == "Return shipping" || isForDiagnosis ? name : QString();
}

bool LineItem::isReturnShipping() const { return feeName() == "Return shipping"; }

bool LineItem::isDiagnosisFee() const { return !feeName().isEmpty() && !isReturnShipping(); }

template <>
struct Codec<LineItem> {
    static LineItem blank() { return {}; }
    static constexpr auto fields =
        std::tuple(field("description", &LineItem::description, LooseKey), field("qty", &LineItem::qty),
                   field("unitPrice", &LineItem::unitPrice), field("isPart", &LineItem::isPart),
                   field("itemId", &LineItem::itemId, OmitDefault | LooseKey), field("unitCost", &LineItem::unitCost),
                   field("serial", &LineItem::serial, OmitDefault), field("fee", &LineItem::fee, OmitDefault));
};
TL_CODEC(LineItem)

template <>
struct Codec<Payment> {
    static Payment blank() { return {.id = {}, .at = {}, .points = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &Payment::id, OwnId), field("at", &Payment::at), field("amount", &Payment::amount),
                   field("method", &Payment::method, BuiltInName), field("note", &Payment::note, Mentions),
                   field("rounding", &Payment::rounding, OmitDefault), field("points", &Payment::points, OmitDefault),
                   field("bookedAt", &Payment::bookedAt, OmitDefault), field("due", &Payment::due, OmitDefault));
};
TL_CODEC(Payment)

template <>
struct Codec<NoteEntry> {
    static NoteEntry blank() { return {.at = {}}; }
    static constexpr auto fields =
        std::tuple(field("at", &NoteEntry::at, ElementKey), field("author", &NoteEntry::author, ElementKey),
                   field("text", &NoteEntry::text, ElementKey | Mentions), field("internal", &NoteEntry::internal),
                   field("system", &NoteEntry::system));
};
TL_CODEC(NoteEntry)

template <>
struct Codec<JobPhoto> {
    static JobPhoto blank() { return {.at = {}}; }
    static constexpr auto fields =
        std::tuple(field("file", &JobPhoto::file, ElementKey | Media), field("caption", &JobPhoto::caption, KeepsBoth),
                   field("goodBoard", &JobPhoto::goodBoard, OmitDefault), field("at", &JobPhoto::at));
};
TL_CODEC(JobPhoto)

template <>
struct Codec<RepairStep> {
    static RepairStep blank() { return {}; }
    static constexpr auto fields = std::tuple(field("label", &RepairStep::label, ElementKey), field("done", &RepairStep::done));
};
TL_CODEC(RepairStep)

template <>
struct Codec<CheckResult> {
    static CheckResult blank() { return {}; }
    static constexpr auto fields =
        std::tuple(field("key", &CheckResult::key, ElementKey), field("category", &CheckResult::category),
                   field("label", &CheckResult::label), field("status", &CheckResult::status),
                   field("detail", &CheckResult::detail, KeepsBoth), field("weight", &CheckResult::weight),
                   field("automated", &CheckResult::automated), field("byHand", &CheckResult::byHand, OmitDefault));
    static void finish(CheckResult& check, const boost::json::object&) {
        if (check.key.isEmpty()) check.key = "c." + newId();
    }
};
TL_CODEC(CheckResult)

template <>
struct Codec<BoardReading> {
    static BoardReading blank() { return {.id = {}, .at = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &BoardReading::id, StoredId | ElementKey), field("net", &BoardReading::net),
                   field("part", &BoardReading::part), field("pin", &BoardReading::pin), field("kind", &BoardReading::kind),
                   field("value", &BoardReading::value), field("expected", &BoardReading::expected),
                   field("note", &BoardReading::note, KeepsBoth), field("by", &BoardReading::by),
                   field("goodBoard", &BoardReading::goodBoard, OmitDefault), field("at", &BoardReading::at, ElementKey));
};
TL_CODEC(BoardReading)

template <>
struct Codec<BoardNote> {
    static BoardNote blank() { return {.id = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &BoardNote::id, OwnId), field("x", &BoardNote::x), field("y", &BoardNote::y),
                   field("w", &BoardNote::w), field("h", &BoardNote::h), field("text", &BoardNote::text, KeepsBoth),
                   field("side", &BoardNote::side), field("board", &BoardNote::board, OmitDefault));
};
TL_CODEC(BoardNote)

QString boardPlace(const QString& part, const QString& pin, const QString& net) {
    return joined({part.isEmpty() || pin.isEmpty() ? part : part + '.' + pin, net});
}

QString BoardReading::display() const {
    if (value.isEmpty()) return {};
    return (kind == ReadingKind::diode ? diodeMillivolts(value) : value) + ' ' + unit(kind);
}
