#pragma once
#include <QCoroTask>
#include <functional>

#include "link/join_invite.h"
#include "link/link_state.h"
#include "link/pause.h"
#include "store/app_store.h"

/// Why this PC did not join; the message is for the user. `cancelled` needs none.
class JoinError : public ShopError {
public:
    enum Reason { cancelled, denied, codeGone, otherDigits, unreachable };
    explicit JoinError(Reason reason);
    const Reason reason;
};

/// The four digits that both screens show while the owner decides.
struct JoinDigits {
    std::function<void(const QString&)> show;
    /// Whether the main computer shows the same. Asked where only a code was typed; without it that joins no shop.
    std::function<QCoro::Task<bool>()> areSame = {};
};

/// Asks the main computer to let this PC into its shop and waits for the owner there. What the store holds is kept in a backup.
/// Returns this PC's new place, not saved yet. Throws JoinError, or FileError when there can be no backup.
QCoro::Task<LinkState> joinShop(AppStore& store, LinkState state, JoinInvite invite, QString pcName, JoinDigits digits,
                                CancelPtr cancel);

/// Keeps everything in a backup beside the data, before it is replaced: "tinkerloft-before-" + `what` + the time. Gives its path.
/// Of a `part` the secrets stay out.
QCoro::Task<QString> keepBefore(AppStore& store, QString what, std::optional<ShopData> part = {});
