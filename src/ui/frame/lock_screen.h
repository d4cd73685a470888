#pragma once
#include "ui/shared/shop.h"

namespace ui {

/// Fills the window while the staff lock is on and nobody is signed in: who works here, and their PIN.
class LockScreen : public ShopScreen {
public:
    LockScreen();

protected:
    View build() override;
    void showEvent(QShowEvent*) override { setFocus(); }
    void keyPressEvent(QKeyEvent* event) override;

private:
    View who();
    View people();
    View pin();
    View keypad();
    View pinDots() const;

    void choose(const QString& person);
    void type(QChar digit);
    void erase();
    Flow submit();
    void forgotPin();
    bool isLow() const { return window()->height() < 700 * textScale(); }
    bool isBeside() const;

    QString m_person, m_pin, m_message;
    bool m_busy = false;  // a PIN is being checked
};

}  // namespace ui
