#include "ui/frame/unreadable_data.h"

#include <QDir>

#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace ui {

namespace {

class UnreadableData : public Screen {
public:
    UnreadableData() {
        // The store reads it by itself as soon as it can.
        store().onChange(this, [this] { store().unreadable() ? rebuild() : close(); });
    }

protected:
    View build() override {
        const QString copy = QDir::toNativeSeparators(store().unreadableCopy());
        return DialogFrame{
            tr("The shop's data could not be opened"),
            Column{{
                       Text{tr("The data file cannot be read. It may be in use for a moment: try again. If that does not help, "
                               "restore your last backup.")},
                       when(!copy.isEmpty(),
                            [&] {
                                return Column{{Text{tr("A copy of the file is kept:"), type::body},
                                               selectable(copy, type::small, color::dim)},
                                              4};
                            }),
                       dim(store().lastError()),
                   },
                   14},
            {
                TextButton{tr("Set up a new shop"), m_busy ? Action() : Action([this] { close(); })},
                TextButton{tr("Restore backup"), m_busy ? Action() : Action([this] { return restoreBackup(this); })},
                Button{tr("Try again"), m_busy ? Action() : Action([this] { tryAgain(); })},
            },
            520};
    }

private:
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
