#pragma once
#include "store/held_save.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace ui {

/// Tells, for as long as it is so, that what is done here is not saved, and offers the way out. It stands above
/// every page and dialog, and is empty while all is well.
class DataBanner : public ShopScreen {
public:
    DataBanner() { findKept(), findHeld(); }

protected:
    View build() override;

private:
    Flow findKept();
    Flow findHeld();
    Flow bringBack();
    Flow closeHeld();
    void closeKept();
    QString heldMessage() const;
    View strip(const QString& icon, const QString& message, const QString& label, Action action, View other = {});

    QStringList m_kept;   // backups of what could not be saved, also by earlier runs, until the user has closed the message
    QList<HeldSave> m_held;  // saves that came too late, and can be brought back
    QStringList m_lost;   // what they have and the shop lacks, by number or name
    QString m_laterCopy;  // of the data file of a later version; likewise
};

/// The page that the shell shows now. While nothing can be saved it is dimmed and inert.
class PageArea : public ShopScreen {
protected:
    View build() override;

private:
    void takeFocus(Destination page);
    std::optional<Destination> m_page;
};

}  // namespace ui
