#pragma once
#include <QElapsedTimer>
#include <QKeyEvent>

#include "ui/kit/scroll.h"

class QKeyEvent;
class QMouseEvent;

namespace ui {

/// How the user works just now. Only with the keyboard a ring marks the focus. The mouse's back
/// button leaves pages and dialogs wherever the pointer is.
///
/// People press the same place twice: by habit, for "two", or because nothing seemed to happen. What they pressed stays
/// under the hand while the page around it grows, and takes every press. Anything else that comes there is seen first, and
/// takes a press after a moment. So is what came by itself where a hand was about to press, as when another PC moved a job on.
/// A second Enter counts only for what the first one was meant for, and what ends a word or a line presses nothing.
class InputHabit : public QObject {
public:
    static InputHabit& get();
    bool keyboard = false;
    /// This Enter follows words, maybe of a scanner. Where no text has the cursor it presses nothing.
    bool endsLine(const QKeyEvent& enter) const { return m_endsLine && enter.timestamp() == m_keyAt; }
    /// Views of one key, or of none, hand their widgets on when one of them leaves. What was pressed in `heir` means another
    /// record now if `leaving` held its like: the second half of a double click on a row's bin would remove the next row too.
    void handedOn(const QWidget& heir, const QWidget& leaving);
    /// What changes now is the answer to what the user did a moment ago.
    bool isAnswered() const { return !m_sinceDeed.isValid() || m_sinceDeed.elapsed() < 1000; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    /// What a press acts on, by its name too: a live widget may have come to mean something else.
    struct Target {
        explicit Target(QWidget* on = nullptr) : widget(on), isAny(on), name(on ? on->accessibleName() : QString()) {}
        bool operator==(const Target& other) const {
            return widget == other.widget && isAny == other.isAny && name == other.name;
        }
        QPointer<QWidget> widget;
        bool isAny;  // it may be gone since
        QString name;
    };

    InputHabit();
    void lookUnderHand();
    bool answersTooSoon(const QMouseEvent& press, QWidget* pressed, bool isHand);
    bool answersTooSoon(const QKeyEvent& key);

    Target m_clicked, m_entered;
    InPlace m_held;  // what was clicked, or the field that is typed in
    QPointer<QWidget> m_clickedIn;
    QPoint m_clickedPlace;
    Target m_shown;           // there, in the last frame
    qint64 m_shownAfter = 0;  // ms since the click
    QElapsedTimer m_sinceClick;
    QElapsedTimer m_sinceDeed;  // a press, a key, the wheel, another size or window
    bool m_isHand = false;      // the window tells of a press just now; else something presses the very widget it means
    QPointer<QWidget> m_focus;  // before the press that the window tells of just now
    quint64 m_clickedAt = 0, m_keyAt = 0;  // ms, as the system tells when the hand moved
    int m_key = 0;
    bool m_writes = false;  // the last key wrote a sign, or would have where a text has the cursor
    bool m_writesWords = false, m_endsLine = false;
};

}  // namespace ui
