#include "ui/settings/panels/team.h"
#include "ui/shared/staff_lock.h"

namespace ui {

bool isLastOwner(const QString& person) { return ownersWithPin() == QStringList{person}; }

bool mayManage(const QString& person) { return store().isOwner() && store().settings().technicians.contains(person); }

namespace {

/// Every change is in force at once.
class StaffDialog : public SettingsPanel {
public:
    explicit StaffDialog(QString person) : m_person(std::move(person)) {}

protected:
    View build() override {
        if (!mayManage(m_person)) close();
        const StaffProfile profile = store().settings().staff.value(m_person);
        const bool last = isLastOwner(m_person);
        const Handler<bool> setOwner = [this](bool on) {
            if (isLastOwner(m_person)) return;
            edit(tr("{name}: owner {state}", {{"name", m_person}, {"state", stateText(on)}}),
                 [&](StaffProfile& changed) { changed.owner = on; });
        };
        return DialogFrame{
            m_person,
            Column{{
                       pinRow(!profile.pinHash.isEmpty(), last),
                       Switch{tr("Owner"), profile.owner, last ? Handler<bool>() : setOwner,
                              tr("May do everything, including changing staff and PINs")},
                       when(last, [] { return dim(tr("The last owner with a PIN cannot be removed.")); }),
                       Divider{4},
                       Text{tr("Everyone can work on jobs and record payments. Also allowed:"), type::body, color::dim},
                       each(valuesOf<Permission>(), [&](Permission permission) { return box(profile, permission); }),
                   },
                   10},
            {Button{tr("Done"), [this] { close(); }}},
            440};
    }

private:
    View pinRow(bool isSet, bool last) {
        return Row{{Icon{isSet ? "lock" : "lock_open", 20, isSet ? color::good : color::warn},
                    Text{isSet ? tr("PIN is set") : tr("No PIN yet"), type::label}.expand(),
                    when(isSet && !last,
                         [this] {
                             return TextButton{tr("Remove"), [this] { removePin(); }}.key("remove");
                         }),
                    TextButton{isSet ? tr("Change PIN") : tr("Set PIN"), [this] { setPin(); }}.key("set")},
                   10};
    }

    View box(const StaffProfile& profile, Permission permission) {
        const Handler<bool> allow = [this, permission](bool on) {
            const TextValues values{{"name", m_person}, {"permission", label(permission)}, {"state", stateText(on)}};
            edit(tr("{name}: {permission} {state}", values), [&](StaffProfile& changed) {
                changed.permissions.removeAll(permission);
                if (on) changed.permissions << permission;
            });
        };
        return CheckBox{label(permission), profile.owner || profile.permissions.contains(permission),
                        profile.owner ? Handler<bool>() : allow};
    }

    static QString stateText(bool on) { return on ? tr("on") : tr("off"); }
    void edit(const QString& logged, const std::function<void(StaffProfile&)>& change) {
        if (!mayManage(m_person)) return;
        store().log(logged);
        store().updateSettings([&](AppSettings& settings) { change(settings.staff[m_person]); });
    }

    Flow setPin() {
        const std::optional<QString> pin = co_await askNewPin(this, m_person);
        if (pin && mayManage(m_person)) co_await store().setPin(m_person, *pin);
    }

    Flow removePin() {
        const TextValues name{{"name", m_person}};
        const bool sure = co_await confirm(
            this, {.title = tr("Remove the PIN of {name}?", name),
                   .message = tr("With the PIN lock on, {name} cannot sign in until a new PIN is set.", name),
                   .confirmLabel = tr("Remove PIN"),
                   .destructive = true});
        if (!sure || !mayManage(m_person)) co_return;
        if (isLastOwner(m_person)) co_return snack(this, tr("The last owner with a PIN cannot be removed."));
        co_await store().setPin(m_person, {});
    }

    const QString m_person;
};

}  // namespace

Task<> showStaffDialog(Caller from, QString person) {
    if (!mayManage(person)) co_return;
    // Somebody without a profile has fewer rights than one with a new profile, which is what the dialog shows.
    if (!store().profileOf(person)) store().updateSettings([&](AppSettings& settings) { settings.staff[person]; });
    co_await showDialog<StaffDialog>(from, person);
}

}  // namespace ui
