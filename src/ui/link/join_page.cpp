#include "ui/link/link_dot.h"
#include "ui/pages.h"
#include "ui/shared/camera.h"
#include "ui/shared/common.h"

namespace ui {
namespace {

QString askForDigits() { return tr("Type the 6 digits shown on the main computer."); }

QString messageOf(const JoinError& error) {
    if (error.reason == JoinError::cancelled) return {};
    const QString message = QString::fromUtf8(error.what());
    // A main computer doesn't answer to a mistyped code.
    return error.reason == JoinError::unreachable ? message + "\n" + askForDigits() : message;
}

/// Makes this PC a member of a shop whose main computer shows a code.
class JoinPage : public LinkScreen {
public:
    JoinPage() : m_name(store().pcName()) {
        QTimer::singleShot(0, this, [this] {
            m_canScan = Cameras::current().any();
            rebuild();
        });
    }
    ~JoinPage() override {
        if (m_joining && link()) link()->cancelJoin();
    }

protected:
    View build() override {
        return PageFrame{
            .title = tr("Join my shop"),
            .body = Panel{Column{{m_joining ? waiting() : form(), when(!m_error.isEmpty(),
                                                                       [this] {
                                                                           return Text{m_error, type::body, color::error};
                                                                       })},
                                 16}},
            .bodyWidth = 560};
    }
    void followLink() override {
        m_answer.end();
        rebuild();
    }
    Task<bool> mayLeave() override {
        cancel();
        co_return true;
    }

private:
    View form() {
        const bool replaces = linkView().role != LinkRole::member && holdsRecords(store().data());
        return Column{
            {Text{tr("Work on your shop's data on this device too, over your own Wi-Fi.")},
             dim(tr("On the main computer, open Settings, then Your shop, and tap Add a device.")),
             when(replaces,
                  [] {
                      return Callout{"warning", ::tr("This device's own data will be replaced by your shop's.") + "\n" +
                                                    ::tr("A backup of it is saved first.")};
                  }),
             when(m_canScan,
                  [this] {
                      return OutlinedButton{tr("Scan the code"), [this] { scan(); }, "qr_code_scanner"}.align(Qt::AlignLeft);
                  }),
             Field{.value = &m_code,
                   .label = tr("6-digit code"),
                   .onSubmit = [this] { joinByDigits(); },
                   .maxLength = 7,
                   .onlyDigits = true,
                   .autofocus = true},
             Field{.value = &m_name,
                   .label = tr("Name of this device"),
                   .help = tr("The owner sees this name"),
                   .onSubmit = [this] { joinByDigits(); }},
             Button{tr("Join"), [this] { joinByDigits(); }}.align(Qt::AlignLeft)},
            14};
    }
    View waiting() {
        const auto centred = [](const QString& text, Type type, QColor ink = color::text) {
            return Text{text, type, ink, 0, Qt::AlignHCenter};
        };
        const View ring = ProgressRing{{}, 32}.align(Qt::AlignHCenter);
        if (m_isIn) return Column{{ring, centred(arrival(), type::section)}, 14};
        return Column{{ring, centred(tr("Waiting for the owner…"), type::section),
                       centred(tr("The main computer shows who wants to join. The owner taps Allow."), type::small, color::dim),
                       when(!m_digits.isEmpty(), [&] { return digits(); }),
                       OutlinedButton{tr("Cancel"), [this] { cancel(); }}.align(Qt::AlignHCenter)},
                      14};
    }

    /// It may also be that somebody has to set this PC's clock first.
    QString arrival() {
        const LinkView view = linkView();
        const bool isOnTheWay = view.connection.value_or(MemberConnection::offline) == MemberConnection::offline;
        return isOnTheWay ? tr("Getting the shop's records…") : linkDot(view).value_or(LinkDot()).text;
    }

    /// Whoever typed a code may have been answered by anybody: then this side compares the digits, too.
    View digits() {
        const auto large = [](const QString& text) { return Text{text, type::title, color::text, 0, Qt::AlignHCenter}; };
        if (!m_asks) return large(tr("Show this to the owner: {digits}", {{"digits", m_digits}}));
        const auto yes = [this] {
            m_asks = false;
            m_areSame = true;
            m_answer.end();
            rebuild();
        };
        const auto no = [this] {
            cancel();
            fail(messageOf(JoinError(JoinError::otherDigits)));
        };
        return Column{{large(tr("Does the main computer show {digits}?", {{"digits", m_digits}})),
                       Wrap{{OutlinedButton{tr("No"), no}, Button{tr("Yes"), yes}}, 10}.align(Qt::AlignHCenter)},
                      12};
    }
    Task<bool> areSame() {
        const Alive here(this);
        while (here && m_joining && m_asks) co_await m_answer.wait();
        co_return (here && m_areSame);
    }

    void joinByDigits() {
        static const QRegularExpression blanks("\\s"), sixDigits("^[0-9]{6}\\z");
        const QString code = QString(m_code.text()).remove(blanks);
        sixDigits.match(code).hasMatch() ? void(join(JoinInvite::typed(code))) : fail(askForDigits());
    }
    Flow scan() {
        const auto code = co_await scanCode(this, tr("Join my shop"), tr("Point the camera at the code on the main computer"));
        if (!code) co_return;
        const auto invite = JoinInvite::fromQr(*code);
        invite ? void(join(*invite)) : fail(tr("This is not the code with which a device joins a shop."));
    }
    Flow join(JoinInvite invite) {
        if (!link()) co_return fail(tr("This device can't join a shop."));
        if (m_joining) co_return;
        const Alive here(this);
        const int attempt = ++m_attempt;
        m_joining = true;
        m_digits.clear();
        m_asks = invite.isTyped();
        m_areSame = false;
        m_error.clear();
        setFocus();  // else "Cancel" would get it, and a second Enter
        rebuild();
        QString error;
        try {
            const QString name = m_name.isBlank() ? store().pcName() : m_name.trimmed();
            const auto show = [this, here, attempt](const QString& digits) {
                if (!here || attempt != m_attempt) return;
                m_digits = digits;
                rebuild();
            };
            co_await link()->join(invite, name, {show, [this] { return areSame(); }});
            shellGoTo().set(Destination::today);
            // Until they are here this PC would ask to set up a new shop, and a large one takes a while.
            m_isIn = true;
            rebuild();
            while (here && m_joining && isAlone(linkView())) co_await m_answer.wait();
            if (!here) co_return;
            m_joining = m_isIn = false;
            co_return Navigator::of(this).closeAll();
        } catch (const JoinError& failure) {
            error = messageOf(failure);
        } catch (...) {
            error = friendlyError(std::current_exception());
        }
        // What was cancelled or begun anew has nothing more to say.
        if (attempt != m_attempt) co_return;
        m_joining = false;
        fail(error);
    }
    void fail(const QString& error) {
        m_error = error;
        rebuild();
    }
    void cancel() {
        if (!std::exchange(m_joining, false)) return;
        ++m_attempt;
        if (link()) link()->cancelJoin();
        m_answer.end();
        fail({});
    }

    TextValue m_code, m_name;
    QString m_digits, m_error;
    bool m_joining = false, m_canScan = false;
    bool m_asks = false, m_areSame = false;  ///< whether the digits are those of the main computer
    bool m_isIn = false;                     ///< and waits for the shop's records
    Pause m_answer;
    int m_attempt = 0;
};

}  // namespace

Task<> openJoinPage(Caller from) { co_await pushPage<JoinPage>(from); }
bool canJoinShop() { return shopLink() && shopLink()->view().canJoin; }

}  // namespace ui
