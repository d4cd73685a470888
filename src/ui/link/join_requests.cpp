#include "ui/link/link_dot.h"
#include "ui/pages.h"
#include "ui/shared/staff_lock.h"

namespace ui {
namespace {

/// Asks the owner whether a PC may join. It closes by itself when the PC gave up or was answered elsewhere.
class JoinRequestDialog : public LinkScreen {
public:
    explicit JoinRequestDialog(JoinRequestPtr request) : m_request(std::move(request)), m_owner(ownersWithPin().value(0)) {
        focusIn("deny");  // it opens unasked: an Enter meant for the page below must let nobody in
    }

protected:
    void followLink() override {
        if (m_answered && isIn()) close();
        if (m_answered || linkView().pending == m_request) return;
        snack(this, tr("{name} no longer asks to join.", {{"name", pcName()}}));
        close();
    }
    /// Only an answer closes it.
    Task<bool> mayLeave() override { co_return bool(m_answered); }

    View build() override {
        const QString name = pcName();
        if (m_answered)
            return DialogFrame{
                tr("{name} wants to join", {{"name", name}}), digits(), {TextButton{tr("Close"), [this] { close(); }}}};
        return DialogFrame{
            tr("{name} wants to join", {{"name", name}}),
            Column{{when(!m_request->platform.isEmpty(), [this] { return dim(platformName(m_request->platform)); }),
                    Text{tr("Allow it only if it is one of your shop's devices. It gets all of the shop's data.")},
                    when(!m_request->digits.isEmpty(), [this] { return digits(); }), when(m_asksPin, [this] { return pin(); })},
                   12},
            {View(TextButton{tr("Deny"), [this] { answer(false); }}).key("deny"), Button{tr("Allow"), [this] { allow(); }}}};
    }

private:
    QString pcName() const { return m_request->name.isEmpty() ? tr("Device") : m_request->name; }
    View digits() {
        return Text{tr("Check that {name} shows {digits}", {{"name", pcName()}, {"digits", m_request->digits}}),
                    type::section.sized(20)};
    }
    View pin() {
        const QStringList names = ownersWithPin();
        const auto chip = [this](const QString& name) {
            return Chip{name, name == m_owner, [this, name] {
                            m_owner = name;
                            rebuild();
                            m_pin.focus();
                        }};
        };
        const View who =
            names.size() < 2 ? View(Text{tr("Owner: {name}", {{"name", m_owner}}), type::label}) : View(Wrap{each(names, chip)});
        return Column{{who, Field{.value = &m_pin, .label = tr("Owner PIN"), .input = Input::Password, .autofocus = true}}, 10};
    }

    Flow allow() {
        if (store().lockEnabled() && !std::exchange(m_asksPin, true)) co_return rebuild();
        if (store().lockEnabled()) {
            m_pin.setError({});
            const StaffProfile* profile = store().profileOf(m_owner);
            const bool right = profile && profile->owner && co_await store().checkPin(m_owner, m_pin.trimmed());
            if (!right) {
                m_pin.clear();
                m_pin.setError(tr("Wrong PIN"));
                co_return rebuild();
            }
        }
        answer(true);
    }
    void answer(bool approve) {
        if (std::exchange(m_answered, true)) return;
        if (link()) link()->answerJoin(m_request, approve);
        // Whoever typed the code there is asked for these digits, too, and may only get to that PC now.
        approve && !m_request->digits.isEmpty() && !isIn() ? rebuild() : close();
    }
    bool isIn() const {
        const auto isIt = [this](const PcEntry& pc) { return pc.key == m_request->pcKey && pc.lastSeen; };
        return link() && std::ranges::any_of(link()->pcs(), isIt);
    }

    const JoinRequestPtr m_request;
    QString m_owner;
    TextValue m_pin;
    bool m_asksPin = false, m_answered = false;
};

}  // namespace

/// One dialog for each request, as long as the shell is there.
void watchJoinRequests(QWidget* shell) {
    if (!shopLink()) return;
    const auto look = [shell, shown = std::make_shared<JoinRequestPtr>()] {
        const JoinRequestPtr pending = shopLink() ? shopLink()->view().pending : nullptr;
        if (!pending || std::exchange(*shown, pending) == pending) return;
        guarded(shell, [&] { return showDialog<JoinRequestDialog>(shell, pending); });
    };
    shopLink()->onChange(shell, look);
    QTimer::singleShot(0, shell, look);
}

}  // namespace ui
