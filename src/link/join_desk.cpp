/*
 * Runs the main computer's side of a PC joining by code. newCode() opens an invite; serve() leads
 * one connection through hello, nonce and public key, then parks it as the pending request.
 * accept(), deny(), the expiry timer or the PC hanging up clears that request, and whichever comes
 * first decides. The code and the counters may change while serve() waits, so it looks at them
 * again when it wakes, and a failure carries the number of the invite it belongs to.
 */
#include "link/join_desk.h"

#include <QPointer>
#include <algorithm>

#include "link/message.h"

using namespace std::chrono_literals;

namespace {

constexpr auto kMessageWithin = 20s;
constexpr int kMostWrongCodes = 5, kMostMissedSearches = 20, kMostStarted = 3, kMostFailed = 3;

bool isHash(const QByteArray& text) {
    return text.size() == 64 &&
           std::ranges::all_of(text, [](char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'f'); });
}

/// What a stranger calls itself, as one short line.
QString nameIn(const Message& message, const char* key) { return message.text(key).simplified().left(100); }

}  // namespace

JoinDesk::JoinDesk(LinkKeys keys) : m_keys(std::move(keys)) {
    m_expiry.setSingleShot(true);
    // The request is cleared before its wire closes, so serve() finds another m_pending when it
    // wakes and counts no failure.
    m_expiry.callOnTimeout(this, [this] {
        const JoinRequestPtr late = m_pending;
        setPending({});
        refuse(late->wire, "code");
    });
}

QString JoinDesk::newCode() {
    const QString code = newJoinCode();
    m_code = code.toLatin1();
    m_until = QDeadlineTimer(JoinInvite::Life);
    m_wrongCodes = m_missedSearches = m_started = m_failed = 0;
    m_spent = false;
    // Attempts begun under the former code keep its number: their failures no longer count, and
    // accept() turns down a request from it.
    ++m_invite;
    emit changed();
    return code;
}

bool JoinDesk::isFoundBy(const QByteArray& code) {
    if (!isInviting() || m_missedSearches >= kMostMissedSearches) return false;
    const bool right = isValid(code);
    // A miss counts towards its own limit and leaves the invite alone: after 20 of them searches
    // fail even with the right code, while serve() still takes it.
    m_missedSearches += !right;
    return right;
}

QCoro::Task<> JoinDesk::serve(std::shared_ptr<Wire> wire, std::function<void()> hasCode) {
    const QPointer<JoinDesk> here(this);
    const auto hello = readMessage((co_await wire->next(kMessageWithin)).value_or(QByteArray()));
    if (!here || !hello) co_return refuse(wire);
    const QByteArray code = hello->text("code").toUtf8(), keyHash = hello->text("keyHash").toLatin1();
    if (!isValid(code)) {
        if (isInviting() && ++m_wrongCodes == kMostWrongCodes) spend();
        co_return refuse(wire, "code");
    }
    if (m_pending) co_return refuse(wire, "code");  // which is for one PC, and the owner said nothing to this one
    if (!isHash(keyHash)) co_return refuse(wire);
    // The fourth PC is turned away without spending the invite, as one of the three before it may
    // still finish.
    if (m_started == kMostStarted) co_return refuse(wire, "code");
    ++m_started;
    hasCode();

    // The PC named its key before it sees our random number, so neither can choose the digits.
    const int invite = m_invite;
    const QByteArray nonce = randomBytes(16);
    wire->send(writeMessage([&](JsonWriter& json) {
        json.key("mainPublicKey").value(std::string_view(m_keys.publicKey.toBase64()));
        json.key("nonce").value(std::string_view(nonce.toBase64()));
    }));
    const auto answer = readMessage((co_await wire->next(kMessageWithin)).value_or(QByteArray()));
    if (!here) co_return;
    JoinRequestPtr request;
    // Meanwhile the invite may have run out or another PC become pending. The key must also match
    // the hash from the first message, or a PC could pick its key after seeing the nonce.
    if (const QByteArray key = answer ? answer->bytes("publicKey") : QByteArray();
        isValid(code) && !m_pending && sha256Hex(key) == keyHash) {
        try {
            const QByteArray secret = m_keys.sharedSecret(key);
            request = std::make_shared<JoinRequest>(JoinRequest{.name = nameIn(*hello, "name"),
                                                                .platform = nameIn(*hello, "platform"),
                                                                .digits = joinDigits(secret, nonce),
                                                                .pcKey = derivePcKey(secret, QString::fromLatin1(code)),
                                                                .invite = invite,
                                                                .wire = wire});
        } catch (const LinkAuthError&) {
        }
    }
    if (!request) {
        refuse(wire, isValid(code) && !m_pending ? nullptr : "code");
        co_return countFailure(invite);
    }

    setPending(request);
    while (co_await wire->next()) {  // until the owner has answered, or the PC gives up
    }
    // accept(), deny() and the timer clear m_pending first, so a request still pending here means
    // that the PC hung up, which counts as a failure.
    if (!here || m_pending != request) co_return;
    setPending({});
    countFailure(invite);
}

void JoinDesk::setPending(JoinRequestPtr request) {
    m_pending = std::move(request);
    m_pending ? m_expiry.start(std::chrono::milliseconds(std::max<qint64>(0, m_until.remainingTime()))) : m_expiry.stop();
    emit changed();
}

bool JoinDesk::accept(JoinRequestPtr request) {
    if (!request || request != m_pending) return false;
    // A request that outlived its invite is refused. One that counts keeps its wire open, and
    // accepting it does not end the invite: endInvite() does.
    const bool counts = isInviting() && request->invite == m_invite;
    setPending({});
    if (!counts) refuse(request->wire, "code");
    return counts;
}

void JoinDesk::endInvite() {
    m_code.clear();
    emit changed();
}

void JoinDesk::deny(JoinRequestPtr request) {
    if (!request || request != m_pending) return;
    setPending({});
    countFailure(request->invite);
    refuse(request->wire);
}

void JoinDesk::refuse(const std::shared_ptr<Wire>& wire, const char* reason) {
    wire->send(writeMessage([&](JsonWriter& json) {
        json.key("denied").value(true);
        if (reason) json.key("reason").value(reason);
    }));
    wire->close();
}

void JoinDesk::countFailure(int invite) {
    if (invite == m_invite && ++m_failed == kMostFailed) spend();
}

void JoinDesk::spend() {
    m_code.clear();
    m_spent = true;
    emit changed();
}
