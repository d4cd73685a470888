#pragma once
#include "link/shop_link.h"
#include "ui/kit/kit.h"
#include "ui/shared/shop.h"

namespace ui {

/// How the shop network stands, as one coloured dot with its words.
struct LinkDot {
    QColor color;
    QString text;   ///< a sentence
    QString label;  ///< a word or two
};
/// None for a PC that is on its own.
std::optional<LinkDot> linkDot(const LinkView& view);

/// What somebody should do something about, as a sentence; empty: nothing.
QString networkTrouble(const LinkView& view);
bool mustJoin(const LinkView& view);  ///< once more, with the main computer's code
/// A member that works without its main computer. One that was taken out of the shop doesn't, even when its records
/// could not be erased.
bool isAlone(const LinkView& view);

View dotView(const QColor& color, int size);
/// "Windows" for the platform that a PC tells.
QString platformName(const QString& platform);

/// A screen that follows the shop network. Where there is none, `link()` is null.
class LinkScreen : public ShopScreen {
public:
    LinkScreen() {
        if (link()) link()->onChange(this, [this] { followLink(); });
    }

protected:
    static ShopLink* link() { return shopLink(); }
    static LinkView linkView() { return link() ? link()->view() : LinkView(); }
    virtual void followLink() { rebuild(); }
};

}  // namespace ui
