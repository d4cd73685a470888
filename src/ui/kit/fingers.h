#pragma once
#include <QEventPoint>
#include <QMouseEvent>

namespace ui {

class InputHabit;

/// What fingers write on, or move and enlarge. Everywhere else they scroll.
class FollowsFingers {
public:
    virtual ~FollowsFingers() = default;
    virtual bool followsFingers() const { return true; }
    /// Each finger writes by itself, also beside a hand that rests on the screen. In an unknown state it counts no more.
    /// False: the first one is told as the mouse.
    virtual bool write(const QEventPoint&) { return false; }
    /// Two fingers moved apart by this factor around `at`, and both by `way`.
    virtual void spread(double /*factor*/, QPointF /*at*/, QPointF /*way*/) {}
};

/// Whether a finger did what is told as the mouse's.
bool isByFinger(const QMouseEvent& event);
/// Of the screen at this place.
double pixelsPerMillimetre(QPoint place);

/// Systems tell of a finger as of a mouse, whose button goes down at once. But a finger that lands may be about to scroll: so
/// it presses when it leaves, and only what it did not slide over.
void hearFingers(InputHabit& habit);

}  // namespace ui
