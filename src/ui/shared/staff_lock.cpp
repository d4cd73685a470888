#include "ui/shared/staff_lock.h"

#include "models/format.h"
#include "store/shop_errors.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {

bool allowed(Caller from, Permission permission) {
    if (store().can(permission)) return true;
    snack(from, NotAllowed(permission).message);
    return false;
}

QStringList ownersWithPin() {
    QStringList owners = store().settings().technicians;
    owners.removeIf([](const QString& name) {
        const StaffProfile* profile = store().profileOf(name);
        return !profile || !profile->isOwnerWithPin();
    });
    return owners;
}

bool mayShowCost(double cost) { return cost == 0 || store().can(Permission::reports); }

namespace {

class NewPinDialog : public ScreenWith<QString> {
public:
    explicit NewPinDialog(QString person) : m_person(std::move(person)) {}

protected:
    View build() override {
        return DialogFrame{tr("PIN for {name}", {{"name", m_person}}),
                           Column{{
                                      Field{.value = &m_pin,
                                            .label = tr("New PIN (4 to 8 digits)"),
                                            .input = Input::Password,
                                            .onSubmit = [this] { m_repeated.focus(); },
                                            .maxLength = 8,
                                            .onlyDigits = true,
                                            .autofocus = true},
                                      Field{.value = &m_repeated,
                                            .label = tr("Repeat the PIN"),
                                            .input = Input::Password,
                                            .maxLength = 8,
                                            .onlyDigits = true},
                                  },
                                  12},
                           {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Save"), [this] { save(); }}},
                           360};
    }

private:
    void save() {
        const QString pin = m_pin.text();
        if (pin.size() < 4 || pin.size() > 8) return m_repeated.setError(tr("Use 4 to 8 digits"));
        if (pin != m_repeated.text()) return m_repeated.setError(tr("The two PINs are not the same"));
        finish(pin);
    }

    const QString m_person;
    TextValue m_pin, m_repeated;
};

/// Only its button closes it: the code is never shown again.
class RecoveryCodeDialog : public ScreenWith<bool> {
public:
    explicit RecoveryCodeDialog(QString code) : m_code(std::move(code)) {}

protected:
    View build() override {
        return DialogFrame{
            tr("Your recovery code"),
            Column{{
                       Text{tr("If the owner PIN is forgotten, this code turns the PIN lock off. Write it down and "
                               "keep it away from the till. It is shown only now."),
                            type::body, color::dim},
                       selectable(m_code, Type{24, QFont::Bold, 2}),
                   },
                   16},
            {Button{tr("I wrote it down"), [this] { finish(true); }}}};
    }
    Task<bool> mayLeave() override { co_return false; }

private:
    const QString m_code;
};

class ActivityLogDialog : public ShopScreen {
protected:
    View build() override {
        const Records<ActivityEntry>& log = store().activity();
        const auto line = [log](int i) {
            const ActivityEntry& entry = log.at(log.size() - 1 - i);
            const QString by = entry.user.isEmpty() ? QString() : " · " + entry.user;
            return Column{{Text{entry.text}, dim(fmtDateTime(entry.at) + by)}, 2};
        };
        constexpr qsizetype mostLines = 500;
        const View lines = log.isEmpty() ? View(Text{tr("Nothing logged yet."), type::body, color::dim, 0, Qt::AlignCenter})
                                         : View(LazyList{int(std::min<qsizetype>(log.size(), mostLines)), line, 44, 12});
        const auto cutOff = [&] { return dim(tr("Only the newest {count} are shown.", {{"count", mostLines}})); };
        return DialogFrame{tr("Activity log"),
                           View(Column{{lines, when(log.size() > mostLines, cutOff)}}).minHeight(360),
                           {Button{tr("Close"), [this] { close(); }}},
                           560};
    }
};

}  // namespace

Task<std::optional<QString>> askNewPin(Caller from, QString person) {
    co_return co_await showDialog<NewPinDialog>(from, std::move(person));
}

Task<> showNewRecoveryCode(Caller from) {
    store().requireWritable();  // else the code on the paper would open nothing
    const QString code = co_await store().createRecoveryCode();
    if (code.isEmpty()) co_return;  // the program ends
    const auto noted = co_await showDialog<RecoveryCodeDialog>(from, code);
    // A code that nobody saw opens nothing, but would keep the owner from being asked for one.
    if (!noted) store().updateSettings([](AppSettings& settings) { settings.recoveryHash.clear(); });
}

Task<> showActivityLog(Caller from) { co_await showDialog<ActivityLogDialog>(from); }

}  // namespace ui
