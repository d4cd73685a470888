#include "link/main_session.h"
#include "link/protocol.h"

using namespace std::chrono_literals;

// A main computer may be replaced: by a PC with its backup, or by one of its members. The old one may come back, or two
// may work with copies of one folder. When they meet, the one of the later term goes on.

namespace {

constexpr auto kAnswerWithin = 10s;
constexpr auto kClockSlack = 2 * kMostClockError;

/// Who has the shop's keys is or was its main computer.
QByteArray keyOfMains(const LinkState& state) { return derivePcKey(state.keys.sharedSecret(state.keys.publicKey), state.shopId); }

}  // namespace

std::optional<PcEntry> MainHost::known(const QString& pcId) const {
    if (const PcEntry* pc = m_state.pcs.find(pcId)) return *pc;
    if (pcId == kMainId) return PcEntry{.id = kMainId, .key = keyOfMains(m_state)};
    return {};
}

QCoro::Task<bool> MainHost::holdsFolder() {
    const QPointer<MainHost> here(this);
    co_await m_store.checkLock();
    co_return (here && !m_store.readOnly());
}

QCoro::Task<> MainHost::meet(MainPlace place) {
    const QPointer<MainHost> here(this);
    if (std::exchange(m_meets, true)) co_return;  // first: anybody may answer, and as often as he likes
    const auto over = qScopeGuard([&] {
        if (here) m_meets = false;
    });
    if (!co_await holdsFolder()) co_return;
    const auto other = co_await greetMain(place);
    if (!here || !other) co_return;
    m_otherPlace = place;
    hearOf(*other);
}

QCoro::Task<> MainHost::giveWay() {
    const QPointer<MainHost> here(this);
    if (!m_otherPlace.address.isEmpty()) co_await greetMain(m_otherPlace, true);
    if (!here || !m_rival) co_return;  // that one gave way, too
    m_givesWay = true;
    emit changed();
}

/// The other one knows us by the shop's keys, or as the member that this PC was.
QCoro::Task<std::optional<Message>> MainHost::greetMain(MainPlace place, bool givesWay) {
    const QPointer<MainHost> here(this);
    auto answer = co_await greetMain(place, kMainId, keyOfMains(m_state), givesWay);
    if (here && !answer && !m_state.pcKey.isEmpty()) answer = co_await greetMain(place, m_state.pcId, m_state.pcKey, givesWay);
    co_return std::move(answer);
}

QCoro::Task<std::optional<Message>> MainHost::greetMain(MainPlace place, QString id, QByteArray key, bool givesWay) {
    const QPointer<MainHost> here(this);
    const auto wire =
        co_await Wire::connectTo(place.address, place.port, "/link", kAnswerWithin, std::make_shared<Cancellation>());
    if (!here || !wire) co_return {};
    const QString nonce = QString::fromLatin1(randomBytes(16).toBase64());
    noteGreeting(nonce);  // whoever answered may pass it back to us
    wire->send(writeMessage([&](JsonWriter& json) { json.key("deviceId").value(id); }));
    SealedWire link(wire, key, SealedWire::End::member);
    link.send([&](JsonWriter& json) {
        json.key("type").value("hello");
        json.key("proto").value(kProtocol);
        json.key("t").value(nowInMillis());
        json.key("nonce").value(nonce);
        json.key("isMain").value(true);
        if (givesWay) json.key("givesWay").value(true);
        tellMain(json);
    });
    auto answer = co_await link.next(kAnswerWithin);
    if (!answer || answer->text("type") != "main" || answer->text("nonce") != nonce) co_return {};
    co_return std::move(answer);
}

void MainHost::tellMain(JsonWriter& json) const {
    m_state.tellMain(json);
    write(json.key("journal"), m_journal->latestRows());
}

/// An older one hears of us. Two copies of one folder find out where their journals parted; one that took another's place
/// began a journal of its own, and knows where the former ended.
void MainHost::hearOf(const Message& other) {
    const int term = int(other.number("term"));
    if (term < m_state.term) return;
    const qint64 shared = m_journal->lastSharedWith(other.numbers("journal"));
    m_rival = {other.text("mainName"), term, shared > 0 ? shared : other.number("seqBefore")};
    if (other.text("givesWay") == "true") return goOn(term);
    emit changed();
}

void MainHost::goOn(int termOfOther) {
    m_state.term = termOfOther + 1;
    m_state.save(m_store.folder());
    m_rival.reset();
    if (m_discovery) m_discovery->ask();
    m_looking.start(0);
    emit changed();
}

bool MainHost::isClockBehind() const { return DateTime::now() + kClockSlack < m_newest; }

QStringList MainHost::asideOn() const {
    QStringList names;
    for (const SessionPtr& session : m_sessions)
        if (session->aside > 0) names << session->name;
    return names;
}
