#include "ui/check_in/check_in_draft.h"

#include "models/json_read.h"
#include "ui/shared/shop.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace ui {
namespace {

constexpr auto saveDelay = std::chrono::milliseconds(800);
constexpr auto keptFor = std::chrono::hours(24);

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
    json.key("at").value(DateTime::now());
    if (form.customer()) json.key("customerId").value(form.customerId);
    json.key("newCustomer").value(form.newCustomer);
    json.key("kind").value(nameOf(form.kind));
    texts(customerTexts);
    if (form.device()) json.key("deviceId").value(form.deviceId);
    json.key("type").value(nameOf(form.deviceKind.type()));
    json.key("os").value(nameOf(form.deviceKind.os()));
    texts(deviceTexts);
    json.key("technician").value(form.technician);
    chips("accessories", form.accessories);
    texts(accessoryTexts);
    chips("condition", form.condition);
    texts(conditionTexts);
    json.endObject();
    return json.take();
}

void read(const boost::json::object& draft, CheckInForm& form) {
    const auto at = [&](const char* key) { return draft.if_contains(key); };
    if (const QString id = models::text(at("customerId")); store().customer(id)) form.customerId = id;
    if (const QString id = models::text(at("deviceId")); store().device(id)) {
        form.deviceId = id;
        form.newDevice = false;
    }
    const auto* newCustomer = at("newCustomer");
    form.newCustomer = newCustomer && newCustomer->is_bool() && newCustomer->get_bool();
    form.kind = models::enumOf(at("kind"), form.kind);
    if (const QString name = models::text(at("technician")); !name.isEmpty()) form.technician = name;
    form.accessories = models::texts(at("accessories"));
    form.condition = models::texts(at("condition"));
    for (std::span<const TextField> fields :
         {std::span<const TextField>(customerTexts), {deviceTexts}, {accessoryTexts}, {conditionTexts}})
        for (const auto& [key, text] : fields) (form.*text).setText(models::text(at(key)));
    // Last, as they may differ from what the model brings.
    form.deviceKind.goOnWith(models::enumOf(at("type"), form.deviceKind.type()), models::enumOf(at("os"), form.deviceKind.os()));
}

/// What stays in memory of an interrupted check-in.
struct Unwritten {
    QString session;  ///< of the store
    QList<CheckInPhoto> photos;
    UnlockKind unlockKind{};
    QString unlockCode, pattern, inboundTracking, returnAddress;
    bool byPost = false;
};
std::optional<Unwritten>& unwritten() {
    static auto* kept = new std::optional<Unwritten>;
    if (*kept && (*kept)->session != store().session()) kept->reset();
    return *kept;
}

}  // namespace

CheckInDraft::CheckInDraft(CheckInForm& form) : m_form(form), m_done(!form.isGeneral()) {
    m_timer.setSingleShot(true);
    m_timer.callOnTimeout([this] { save(); });
}

bool CheckInDraft::restore() {
    if (m_done) return false;
    const auto rest = std::exchange(unwritten(), std::nullopt);
    const bool wasWritten = !ui::store().settings().checkInDraft.isEmpty(), isWritten = restoreStored();
    if (!rest || isWritten != wasWritten) return isWritten;  // too old
    m_form.photos = rest->photos;
    m_form.unlockKind = rest->unlockKind;
    m_form.unlockCode.setText(rest->unlockCode);
    m_form.pattern = rest->pattern;
    m_form.byPost = rest->byPost;
    m_form.inboundTracking.setText(rest->inboundTracking);
    m_form.returnAddress.setText(rest->returnAddress);
    return true;
}

bool CheckInDraft::restoreStored() {
    const QByteArray stored = ui::store().settings().checkInDraft;
    if (stored.isEmpty()) return false;
    const boost::json::value json = parseJson({stored.constData(), size_t(stored.size())});
    const boost::json::object& draft = json.as_object();
    const auto writtenAt = models::moment(draft.if_contains("at"));
    if (writtenAt && DateTime::now() - *writtenAt > keptFor) {
        store({});
        return false;
    }
    read(draft, m_form);
    return true;
}

void CheckInDraft::saveSoon() {
    if (!m_done) m_timer.start(saveDelay);
}

void CheckInDraft::save() {
    m_timer.stop();
    if (m_done) return;
    const bool worthIt = m_form.customer() || m_form.device() || m_form.hasDescription();
    store(worthIt ? written(m_form) : QByteArray());
}

void CheckInDraft::pause() {
    save();
    unwritten() = Unwritten{ui::store().session(),       m_form.photos,  m_form.unlockKind,
                            m_form.unlockCode.text(),    m_form.pattern, m_form.inboundTracking.text(),
                            m_form.returnAddress.text(), m_form.byPost};
}

void CheckInDraft::end() {
    m_timer.stop();
    if (!std::exchange(m_done, true)) store({});
}

void CheckInDraft::startFresh() {
    m_form.startFresh();
    save();
}

void CheckInDraft::store(const QByteArray& draft) {
    if (draft == ui::store().settings().checkInDraft) return;
    ui::store().saveQuietly([&](AppSettings& settings) { settings.checkInDraft = draft; });
}

}  // namespace ui
