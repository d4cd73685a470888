#include "ui/check_in/check_in_draft.h"

#include "models/format.h"
#include "models/json_read.h"
#include "ui/shared/shop.h"
#include "util/joined.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace ui {
namespace {

constexpr auto saveDelay = std::chrono::milliseconds(800);
constexpr auto keptFor = std::chrono::hours(24);  // unless the user keeps it on purpose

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

QByteArray written(const CheckInForm& form, bool isKept) {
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
    if (isKept) json.key("kept").value(true);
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
    json.endObject();
    return json.take();
}

boost::json::value parsed(const QByteArray& json) { return parseJson({json.constData(), size_t(json.size())}); }

bool isSet(const boost::json::object& draft, const char* key, bool otherwise = false) {
    const boost::json::value* value = draft.if_contains(key);
    return value && value->is_bool() ? value->get_bool() : otherwise;
}

void read(const QByteArray& written, CheckInForm& form) {
    const boost::json::value json = parsed(written);
    const boost::json::object& draft = json.as_object();
    const auto at = [&](const char* key) { return draft.if_contains(key); };
    if (const QString id = models::text(at("customerId")); store().customer(id)) form.customerId = id;
    if (const QString id = models::text(at("deviceId")); store().device(id)) form.deviceId = id;
    form.newDevice = isSet(draft, "newDevice", form.deviceId.isEmpty());
    form.newCustomer = isSet(draft, "newCustomer");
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
    QList<CheckInPhoto> photos;
    UnlockKind unlockKind{};
    QString unlockCode, pattern, inboundTracking, returnAddress;
    bool byPost = false;

    static Unwritten of(const CheckInForm& form) {
        return {form.photos,
                form.unlockKind,
                form.unlockCode.text(),
                form.pattern,
                form.inboundTracking.text(),
                form.returnAddress.text(),
                form.byPost};
    }
    void fill(CheckInForm& form) const {
        form.photos = photos;
        form.unlockKind = unlockKind;
        form.unlockCode.setText(unlockCode);
        form.pattern = pattern;
        form.byPost = byPost;
        form.inboundTracking.setText(inboundTracking);
        form.returnAddress.setText(returnAddress);
    }
};

struct PutAside {
    CheckInDraft::Aside shown;
    DateTime at;
    bool isKept;
    QByteArray draft;
    Unwritten rest;

    static PutAside of(const CheckInForm& form, bool isKept) {
        const Customer* customer = form.customer();
        const Device* device = form.device();
        const QString title =
            joined({customer ? customer->name : form.custName.text(), device ? device->title() : form.model.text(),
                    form.problem.text().simplified(), fmtTime(DateTime::now())});
        return {{newId(), title}, DateTime::now(), isKept, written(form, isKept), Unwritten::of(form)};
    }
};

/// As the settings hold them: the draft to go on with alone, or beside those that were put aside.
QByteArray together(const QByteArray& current, const QList<PutAside>& aside) {
    if (aside.isEmpty()) return current;
    JsonWriter json;
    json.beginObject();
    if (!current.isEmpty()) json.key("current").raw({current.constData(), size_t(current.size())});
    json.key("aside").beginArray();
    for (const PutAside& one : aside) {
        json.beginObject();
        json.key("title").value(one.shown.title);
        json.key("draft").raw({one.draft.constData(), size_t(one.draft.size())});
        json.endObject();
    }
    json.endArray();
    json.endObject();
    return json.take();
}

QByteArray currentIn(const QByteArray& stored) {
    if (stored.isEmpty()) return {};
    const boost::json::value json = parsed(stored);
    if (!json.as_object().contains("aside")) return stored;
    const boost::json::value* current = json.as_object().if_contains("current");
    return current ? jsonText(*current) : QByteArray();
}

QList<PutAside> asideIn(const QByteArray& stored) {
    if (stored.isEmpty()) return {};
    const boost::json::value json = parsed(stored);
    const boost::json::value* all = json.as_object().if_contains("aside");
    QList<PutAside> aside;
    if (!all) return aside;
    for (const boost::json::value& one : all->as_array()) {
        const boost::json::object& draft = one.at("draft").as_object();
        const auto at = models::moment(draft.if_contains("at"));
        aside << PutAside{{newId(), models::text(one.as_object().if_contains("title"))},
                          at.value_or(DateTime::now()),
                          isSet(draft, "kept"),
                          jsonText(draft),
                          {}};
    }
    return aside;
}

/// Of this shop. Only its drafts outlive the program.
struct Interrupted {
    QString session;  ///< of the store
    std::optional<Unwritten> paused;
    QList<PutAside> aside;
};
Interrupted& interrupted() {
    static auto* kept = new Interrupted;
    if (kept->session != store().session()) *kept = {store().session(), {}, asideIn(store().settings().checkInDraft)};
    kept->aside.removeIf([](const PutAside& one) { return !one.isKept && DateTime::now() - one.at > keptFor; });
    return *kept;
}

}  // namespace

CheckInDraft::CheckInDraft(CheckInForm& form) : m_form(form), m_done(!form.isGeneral()) {
    m_timer.setSingleShot(true);
    m_timer.callOnTimeout([this] { save(); });
}

bool CheckInDraft::restore() {
    if (m_done) return false;
    const auto rest = std::exchange(interrupted().paused, std::nullopt);
    const bool wasWritten = !currentIn(ui::store().settings().checkInDraft).isEmpty(), isWritten = restoreStored();
    m_isContinued = isWritten || (rest && !wasWritten);
    if (rest && m_isContinued) rest->fill(m_form);
    return m_isContinued;
}

bool CheckInDraft::restoreStored() {
    const QByteArray stored = currentIn(ui::store().settings().checkInDraft);
    if (stored.isEmpty()) return false;
    const boost::json::value json = parsed(stored);
    const boost::json::object& draft = json.as_object();
    const auto writtenAt = models::moment(draft.if_contains("at"));
    m_isKept = isSet(draft, "kept");
    if (!m_isKept && writtenAt && DateTime::now() - *writtenAt > keptFor) {
        store({});
        return false;
    }
    read(stored, m_form);
    return true;
}

void CheckInDraft::saveSoon() {
    if (!m_done) m_timer.start(saveDelay);
}

void CheckInDraft::save() {
    m_timer.stop();
    if (m_done) return;
    const bool worthIt = m_form.customer() || m_form.device() || m_form.hasDescription();
    store(worthIt ? written(m_form, m_isKept) : QByteArray());
}

void CheckInDraft::pause() {
    m_isKept = true;
    save();
    interrupted().paused = Unwritten::of(m_form);
}

void CheckInDraft::end() {
    m_timer.stop();
    if (!std::exchange(m_done, true)) store({});
}

void CheckInDraft::startFresh() {
    if (m_form.isDirty()) interrupted().aside << PutAside::of(m_form, m_isKept);
    m_isContinued = m_isKept = false;
    m_form.startFresh();
    save();
}

QList<CheckInDraft::Aside> CheckInDraft::aside() const {
    QList<Aside> shown;
    if (m_form.isGeneral())
        for (const PutAside& one : std::as_const(interrupted().aside)) {
            const QString day = sameDay(one.at, DateTime::now()) ? QString() : fmtDate(one.at);
            shown << Aside{one.shown.id, joined({one.shown.title, day})};
        }
    return shown;
}

void CheckInDraft::forget(const QString& id) {
    interrupted().aside.removeIf([&](const PutAside& one) { return one.shown.id == id; });
    save();
}

void CheckInDraft::goOnWith(const QString& id) {
    QList<PutAside>& aside = interrupted().aside;
    const auto found = std::ranges::find(aside, id, [](const PutAside& one) { return one.shown.id; });
    if (found == aside.end()) return;
    const PutAside earlier = *found;
    aside.erase(found);
    startFresh();
    m_isContinued = true;
    m_isKept = earlier.isKept;
    m_form.change([&] {
        read(earlier.draft, m_form);
        earlier.rest.fill(m_form);
    });
    m_form.goOn();
}

void CheckInDraft::store(const QByteArray& draft) {
    const QByteArray all = together(draft, interrupted().aside);
    if (all == ui::store().settings().checkInDraft) return;
    ui::store().saveQuietly([&](AppSettings& settings) { settings.checkInDraft = all; });
}

}  // namespace ui
