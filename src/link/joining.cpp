/*
 * Runs the joining PC's side. joinShop() tries the invite's addresses in order; askAt() connects
 * to one, exchanges keys, shows the digits and waits for the verdict. No answer moves on to the
 * next address, while a refusal or a wrong key ends the whole attempt with a JoinError. After a
 * yes, joinShop() checks the shop, has the digits compared if there is no fingerprint, backs up
 * what the store holds and returns the new LinkState.
 */
#include "link/joining.h"

#include <QDir>

#include "link/crypto.h"
#include "link/wire.h"

using namespace std::chrono_literals;

namespace {

// Eleven minutes for the owner is one more than JoinInvite::Life, so the main computer's own
// refusal when the code runs out can still arrive.
constexpr auto kConnectWithin = 5s, kOwnerWithin = 660s;

QString textOf(JoinError::Reason reason) {
    switch (reason) {
        case JoinError::cancelled:
            break;
        case JoinError::denied:
            return tr("The owner said no.");
        case JoinError::codeGone:
            return tr("This code no longer works. Ask for a new one.");
        case JoinError::otherDigits:
            return tr(
                "Another device answered in place of the main computer. Make a new code there and scan it, or ask who else "
                "is on your Wi-Fi.");
        case JoinError::unreachable:
            return tr(
                "Couldn't find the main computer. Make sure both are on the same Wi-Fi, and that the firewall there lets "
                "Tinkerloft through.");
    }
    return {};
}

/// What the main computer said at last, and the secret that both now have.
struct Answer {
    Message message;
    QByteArray mainKey, secret;
};

/// None when this address leads nowhere.
QCoro::Task<std::optional<Answer>> askAt(QString address, JoinInvite invite, QString pcName,
                                         std::function<void(const QString&)> showDigits, CancelPtr cancel) {
    const auto wire = co_await Wire::connectTo(address, invite.port, "/join", kConnectWithin, cancel);
    if (!wire) co_return {};
    // A new key pair for this address. Its hash goes out first and the key itself after the nonce
    // has come, so the main computer can tell that the key wasn't chosen to fit.
    const LinkKeys keys = LinkKeys::generate();
    wire->send(writeMessage([&](JsonWriter& json) {
        json.key("code").value(invite.code);
        json.key("name").value(pcName);
        json.key("platform").value(QSysInfo::kernelType() == "winnt" ? "windows" : QSysInfo::kernelType());
        json.key("keyHash").value(std::string_view(sha256Hex(keys.publicKey)));
    }));
    const auto offer = readMessage((co_await wire->next(kOwnerWithin)).value_or(QByteArray()));
    if (!offer) co_return {};
    if (offer->text("denied") == "true") co_return Answer{*offer, {}, {}};

    const QByteArray mainKey = offer->bytes("mainPublicKey"), nonce = offer->bytes("nonce");
    // An invite typed by hand has no fingerprint, so any key of the right length passes here and
    // joinShop() relies on the digits instead.
    if (mainKey.size() != 32 || nonce.size() != 16 ||
        (!invite.fingerprint.isEmpty() && fingerprint(mainKey) != invite.fingerprint))
        throw JoinError(JoinError::denied);
    wire->send(writeMessage([&](JsonWriter& json) { json.key("publicKey").value(std::string_view(keys.publicKey.toBase64())); }));
    QByteArray secret;
    try {
        secret = keys.sharedSecret(mainKey);
    } catch (const LinkAuthError&) {
        throw JoinError(JoinError::denied);
    }
    showDigits(joinDigits(secret, nonce));
    const auto verdict = readMessage((co_await wire->next(kOwnerWithin)).value_or(QByteArray()));
    if (!verdict) co_return {};
    co_return Answer{*verdict, mainKey, secret};
}

}  // namespace

JoinError::JoinError(Reason reason) : ShopError(textOf(reason)), reason(reason) {}

QCoro::Task<QString> keepBefore(AppStore& store, QString what, std::optional<ShopData> part) {
    const QString time = QDateTime::currentDateTime().toString("yyyy-MM-dd_HHmmss");
    const QString path = QDir(store.folder()).filePath("tinkerloft-before-" + what + "-" + time + ".zip");
    // `secrets` looks at `part` before the last initializer moves it away; they run in the order
    // written.
    co_await store.exportBackup(path, {.record = false, .secrets = !part, .force = true, .part = std::move(part)});
    co_return QString(path);
}

QCoro::Task<LinkState> joinShop(AppStore& store, LinkState state, JoinInvite invite, QString pcName, JoinDigits digits,
                                CancelPtr cancel) {
    const auto giveUpIfCancelled = [&] {
        if (cancel->isCancelled()) throw JoinError(JoinError::cancelled);
    };
    std::optional<Answer> answer;
    QString address;
    // A denial is an answer too and stops the loop.
    for (qsizetype i = 0; i < invite.addresses.size() && !answer; ++i) {
        address = invite.addresses[i];
        answer = co_await askAt(address, invite, pcName, digits.show, cancel);
        giveUpIfCancelled();
    }
    if (!answer) throw JoinError(JoinError::unreachable);
    const Message& message = answer->message;
    if (message.text("denied") == "true")
        throw JoinError(message.text("reason") == "code" ? JoinError::codeGone : JoinError::denied);
    // The verdict has to repeat the key from the handshake, name this PC and the shop, and match
    // the shop of a scanned invite.
    const QString pcId = message.text("deviceId"), shop = message.text("shopId");
    if (message.bytes("mainPublicKey") != answer->mainKey || pcId.isEmpty() || shop.isEmpty() ||
        (!invite.shopId.isEmpty() && shop != invite.shopId))
        throw JoinError(JoinError::denied);
    // Anybody on the network may have answered to digits that were typed.
    if (invite.fingerprint.isEmpty() && !(digits.areSame && co_await digits.areSame()))
        throw JoinError(cancel->isCancelled() ? JoinError::cancelled : JoinError::otherDigits);

    // Comes after the checks, so a refused join makes no backup. The user may cancel while it is
    // written, hence the second look.
    if (holdsRecords(store.data())) co_await keepBefore(store, "joining");
    giveUpIfCancelled();

    const QString shopName = message.text("shopName");
    invite.addresses.removeAll(address);
    // Of the old state just removedKeys and tempCounter live on. The address that answered goes
    // first: if B of A, B and C did, the list becomes B, A, C. The desk derives the same pcKey
    // from the same secret and code.
    co_return LinkState{.role = LinkRole::member,
                        .shopId = shop,
                        .shopName = shopName.isEmpty() ? invite.shopName : shopName,
                        .mainName = message.text("mainName"),
                        .pcId = pcId,
                        .removedKeys = state.removedKeys,
                        .pcKey = derivePcKey(answer->secret, invite.code),
                        .mainAddresses = QStringList(address) + invite.addresses,
                        .mainPort = invite.port,
                        .mainFingerprint = fingerprint(answer->mainKey),
                        .tempCounter = state.tempCounter};
}
