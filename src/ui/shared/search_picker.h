#pragma once
#include "ui/shared/shop.h"

namespace ui {

/// A dialog in which one searches a list and takes one of it, by its id: with a click, from row to row with the arrows, or
/// with Enter when it is the only match.
class SearchPicker : public ShopScreenOf<ScreenWith<QString>> {
protected:
    struct Look {
        QString title, hint;
        int width = 440, height = 460;
    };
    explicit SearchPicker(Look look);

    virtual QStringList found(const QString& query) = 0;  ///< the ids, in order
    virtual bool isSure(const QString&) { return true; }  ///< whether Enter may take the only match
    virtual View row(const QString& id) = 0;              ///< a click finishes with the id
    virtual View nothingFound() { return {}; }
    virtual View otherWay() { return {}; }  ///< a button beside the one that cancels

    TextValue m_query;

private:
    View build() final;
    void takeOnlyMatch();
    void enterList();

    const Look m_look;
};

}  // namespace ui
