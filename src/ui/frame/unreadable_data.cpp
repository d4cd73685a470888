#include "ui/frame/unreadable_data.h"

#include <QDir>

#include "link/shop_link.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace ui {

namespace {

class UnreadableData : public Screen {
public:
    UnreadableData() {
        // The store reads it by itself as soon as it can.
        store().onChange(this, [this] { store().unreadable() ? rebuild() : end(); });
        if (shopLink()) shopLink()->onChange(this, [this] { rebuild(); });
    }

protected:
    View build() override {
        const QString copy = QDir::toNativeSeparators(store().unreadableCopy());
        const bool isInNetwork = shopLink() && shopLink()->view().dataLost, isMember = store().memberClient();
        return DialogFrame{
            tr("The shop's data could not be opened"),
            Column{{
                       Text{isInNetwork ? tr("This computer lost the shop's records. The shop network still has them.")
                            : isMember
                                ? tr("The data file cannot be read. The shop's records come from the main computer as soon as "
                                     "it is on.")
                                : tr("The data file cannot be read. It may be in use for a moment: try again. If that "
                                     "does not help, restore your last backup.")},
                       when(!copy.isEmpty(),
                            [&] {
                                return Column{{Text{tr("A copy of the file is kept:"), type::body},
                                               selectable(copy, type::small, color::dim)},
                                              4};
                            }),
                       dim(store().lastError()),
                   },
                   14},
            isInNetwork ? Views{restoring(), TextButton{tr("Try again"), retrying()},
                                Button{tr("Bring them back"), unlessBusy([] { return shopLink()->bringBack(); })}}
                        : Views{TextButton{tr("Set up a new shop"), unlessBusy([this] { close(); })},
                                when(!isMember, [this] { return restoring(); }), Button{tr("Try again"), retrying()}},
            640};
    }

private:
    Action unlessBusy(Action action) const { return m_busy ? Action() : std::move(action); }
    Action retrying() {
        return unlessBusy([this] { tryAgain(); });
    }
    View restoring() {
        return TextButton{tr("Restore backup"), unlessBusy([this] { return restoreBackup(this); })};
    }

    /// A member gets its records from the main computer without a click. What it had not sent is in the copy alone.
    void end() {
        const QString copy = QDir::toNativeSeparators(store().unreadableCopy());
        if (store().memberClient() && !copy.isEmpty())
            snack(this, {.text = tr("Your data from before is kept in {file}.", {{"file", copy}}), .stays = true});
        close();
    }

    Flow tryAgain() {
        setBusy(true);
        co_await store().reload();
        setBusy(false);
        if (store().unreadable()) snack(this, tr("The data file still cannot be read."));
    }

    void setBusy(bool busy) {
        m_busy = busy;
        rebuild();
    }

    bool m_busy = false;
};

}  // namespace

Task<> showUnreadableData(Caller from) {
    const Question question{
        .title = ::tr("Set up a new shop?"),
        .message = ::tr("It takes the place of the data file that cannot be read. The copy of that file is kept."),
        .confirmLabel = ::tr("Set up a new shop")};
    do co_await showDialog<UnreadableData>(from);
    while (from && store().unreadable() && !co_await confirm(from, question) && from);
}

}  // namespace ui
