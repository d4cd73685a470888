#pragma once
#include "ui/kit/focus.h"
#include "ui/kit/navigator.h"

namespace ui {

/// Of a control that had the focus when its page was laid out anew, without it.
inline constexpr char leftWithFocus[] = "leftWithFocus";

/// One page, dialog or menu over the window.
class Layer : public QWidget {
public:
    Layer(QWidget* window, Navigator& navigator, Screen* content, Place where, QWidget* from);
    /// Whoever still waits when the window goes away learns that nothing was chosen.
    ~Layer() override { answer.give({}); }

    void placePlate();
    void enter();
    void depart();
    void focusFirst();
    QWidget* plate() const { return m_plate; }

    Screen* const screen;
    const Place place;
    Answer answer;
    FocusPlace focusBefore;
    bool asking = false;  // whether it may be left
    bool isLeft = false;  // by Escape or the like: nothing was done in it

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    Navigator& m_navigator;
    QPointer<QWidget> m_anchor;
    QWidget* const m_plate;  // carries the content
    double m_entered = 1;  // how far a dialog has come in
    bool m_asksScreen = false;
    QPoint m_offset;
    std::optional<int> m_top;  // of a dialog that was seen: what comes and goes in it moves nothing above that
};

}  // namespace ui
