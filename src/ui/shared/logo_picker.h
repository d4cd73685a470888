#pragma once
#include "ui/shared/shop.h"

namespace ui {

/// Shows the logo on the shop's documents and lets the user replace or remove it:
/// part<LogoPicker>() puts it into a view.
class LogoPicker : public ShopScreen {
protected:
    View build() override;

private:
    Flow choose();
    Task<QString> takeLogo();  ///< returns what is wrong with the file
    void remove();

    QString m_error;
};

}  // namespace ui
