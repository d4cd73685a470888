#include "ui/check_in/begun_check_ins.h"

#include "models/json_read.h"
#include "ui/shared/outlives_page.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace ui {
namespace {

constexpr auto keptFor = std::chrono::days(5);  // unless the user keeps it on purpose; the shop may be closed over Easter

// ---- as the settings hold one -------------------------------------------------------------------

struct TextField {
    const char* key;
    TextValue CheckInForm::*text;
};
constexpr TextField customerTexts[] = {
    {"custName", &CheckInForm::custName}, {"custPhone", &CheckInForm::custPhone}, {"custEmail", &CheckInForm::custEmail}};
constexpr TextField deviceTexts[] = {{"brand", &CheckInForm::brand},         {"model", &CheckInForm::model},
                                     {"serial", &CheckInForm::serial},       {"asset", &CheckInForm::asset},
                                     {"osVersion", &CheckInForm::osVersion}, {"problem", &CheckInForm::problem}};
constexpr TextField accessoryTexts[] = {{"accessoriesMore", &CheckInForm::accessoriesMore}};
constexpr TextField conditionTexts[] = {{"conditionMore", &CheckInForm::conditionMore}};
constexpr TextField postTexts[] = {{"inboundTracking", &CheckInForm::inboundTracking},
                                   {"returnAddress", &CheckInForm::returnAddress}};

QByteArray written(const CheckInForm& form) {
    JsonWriter json;
    const auto texts = [&](std::span<const TextField> fields) {
        for (const auto& [key, text] : fields) json.key(key).value((form.*text).text());
    };
    const auto chips = [&](const char* key, const QStringList& chosen) {
        json.key(key).beginArray();
        for (const QString& chip : chosen) json.value(chip);
        json.endArray();
    };
    json.beginObject();
    json.key("at").value(form.changedAt);
    if (form.isKept) json.key("kept").value(true);
    if (form.customer()) json.key("customerId").value(form.customerId);
    json.key("newCustomer").value(form.newCustomer);
    json.key("kind").value(nameOf(form.kind));
    texts(customerTexts);
    if (form.device()) json.key("deviceId").value(form.deviceId);
    json.key("newDevice").value(form.newDevice);
    json.key("type").value(nameOf(form.deviceKind.type()));
    json.key("os").value(nameOf(form.deviceKind.os()));
    texts(deviceTexts);
    json.key("technician").value(form.technician);
    chips("accessories", form.accessories);
    texts(accessoryTexts);
    chips("condition", form.condition);
    texts(conditionTexts);
    if (form.byPost) json.key("byPost").value(true);
    if (form.byPost || !form.inboundTracking.isBlank()) texts(postTexts);
    if (!form.appointmentId.isEmpty()) json.key("appointmentId").value(form.appointmentId);
    if (!form.selfCheckInId.isEmpty()) json.key("selfCheckInId").value(form.selfCheckInId);
    if (form.hasSecretsOrPhotos() || form.lacksSecrets) json.key("lacksSecrets").value(true);
    json.endObject();
    return json.take();
}

bool isSet(const boost::json::object& draft, const char* key, bool otherwise = false) {
    const boost::json::value* value = draft.if_contains(key);
    return value && value->is_bool() ? value->get_bool() : otherwise;
}

void read(const boost::json::object& draft, CheckInForm& form) {
    const auto at = [&](const char* key) { return draft.if_contains(key); };
    form.appointmentId = models::text(at("appointmentId"));
    form.selfCheckInId = models::text(at("selfCheckInId"));
    if (const QString id = models::text(at("customerId")); store().customer(id)) form.customerId = id;
    if (const QString id = models::text(at("deviceId")); store().device(id)) form.deviceId = id;
    form.newDevice = isSet(draft, "newDevice", form.deviceId.isEmpty());
    form.newCustomer = isSet(draft, "newCustomer");
    form.kind = models::enumOf(at("kind"), form.kind);
    if (const QString name = models::text(at("technician")); !name.isEmpty()) form.technician = name;
    form.accessories = models::texts(at("accessories"));
    form.condition = models::texts(at("condition"));
    form.byPost = isSet(draft, "byPost");
    form.lacksSecrets = isSet(draft, "lacksSecrets");
    for (std::span<const TextField> fields :
         {std::span<const TextField>(customerTexts), {deviceTexts}, {accessoryTexts}, {conditionTexts}, {postTexts}})
        for (const auto& [key, text] : fields) (form.*text).setText(models::text(at(key)));
    // Last, as they may differ from what the model brings.
    form.deviceKind.goOnWith(models::enumOf(at("type"), form.deviceKind.type()), models::enumOf(at("os"), form.deviceKind.os()));
    form.isKept = isSet(draft, "kept");
    form.changedAt = models::moment(at("at")).value_or(form.changedAt);
}

// ---- all of them ----------------------------------------------------------------------------------

/// One stands there alone, as it always did.
QByteArray written(const QList<BegunCheckIns::CheckIn>& all) {
    if (all.isEmpty()) return {};
    if (all.size() == 1) return written(*all.first());
    JsonWriter json;
    json.beginObject();
    json.key("aside").beginArray();
    for (const BegunCheckIns::CheckIn& one : all) {
        const QByteArray draft = written(*one);
        json.beginObject();
        json.key("title").value(one->title());  // for earlier versions
        json.key("draft").raw({draft.constData(), size_t(draft.size())});
        json.endObject();
    }
    json.endArray();
    json.endObject();
    return json.take();
}

/// An earlier version wrote the one that it went on with beside the others.
std::vector<boost::json::object> draftsIn(const QByteArray& stored) {
    if (stored.isEmpty()) return {};
    const boost::json::object all = parseJson({stored.constData(), size_t(stored.size())}).as_object();
    if (!all.contains("aside")) return {all};
    std::vector<boost::json::object> drafts;
    for (const boost::json::value& one : all.at("aside").as_array()) drafts.push_back(one.at("draft").as_object());
    if (const boost::json::value* current = all.if_contains("current")) drafts.push_back(current->as_object());
    return drafts;
}

bool isOver(const CheckInForm& form) { return !form.isKept && DateTime::now() - form.changedAt > keptFor; }

}  // namespace

BegunCheckIns& BegunCheckIns::ofShop() {
    auto& all = outlivingPage<std::unique_ptr<BegunCheckIns>>();
    if (!all) all.reset(new BegunCheckIns);
    return *all;
}

BegunCheckIns::BegunCheckIns() {
    for (const boost::json::object& draft : draftsIn(store().settings().checkInDraft)) {
        const CheckIn form = std::make_shared<CheckInForm>();
        read(draft, *form);
        if (form->isDirty()) m_all << form;
    }
}

BegunCheckIns::CheckIn BegunCheckIns::begin(const QString& customerId, const QString& deviceId, const QString& appointmentId) {
    m_all << std::make_shared<CheckInForm>(customerId, deviceId, appointmentId);
    m_all.last()->isInHand = true;
    return m_all.last();
}

BegunCheckIns::CheckIn BegunCheckIns::takeUp(const QString& id) {
    const auto found = std::ranges::find_if(m_all, [&](const CheckIn& one) { return one->id == id && !one->isInHand; });
    if (found == m_all.end()) return {};
    const CheckIn taken = *found;
    taken->isInHand = true;
    emit changed();
    return taken;
}

void BegunCheckIns::putAside(const CheckIn& checkIn) {
    if (!m_all.contains(checkIn)) return;
    checkIn->isInHand = false;
    if (checkIn->isGivenUp || !checkIn->isDirty()) m_all.removeOne(checkIn);
    checkIn->isGeneral = true;
    save();
    emit changed();
}

void BegunCheckIns::end(const QString& id) {
    m_all.removeIf([&](const CheckIn& one) { return one->id == id; });
    save();
    emit changed();
}

QList<BegunCheckIns::CheckIn> BegunCheckIns::aside(const CheckInForm& insteadOf) const {
    QList<CheckIn> all = m_all;
    all.removeIf([&](const CheckIn& one) {
        const bool concerns = insteadOf.isGeneral || (!one->customerId.isEmpty() && one->customerId == insteadOf.customerId);
        return one->isInHand || isOver(*one) || !concerns || !one->isDirty();
    });
    return all;
}

QList<BegunCheckIns::CheckIn> BegunCheckIns::partlyUnwritten() const {
    QList<CheckIn> all = m_all;
    all.removeIf([](const CheckIn& one) {
        return !one->isGeneral || one->isGivenUp || !one->hasSecretsOrPhotos() || (!one->isInHand && isOver(*one));
    });
    return all;
}

void BegunCheckIns::save() const {
    QList<CheckIn> all = m_all;
    all.removeIf([](const CheckIn& one) {
        return !one->isGeneral || one->isGivenUp || !one->isWorthWriting() || (!one->isInHand && isOver(*one));
    });
    const QByteArray drafts = written(all);
    if (drafts == store().settings().checkInDraft) return;
    store().saveQuietly([&](AppSettings& settings) { settings.checkInDraft = drafts; });
}

}  // namespace ui
