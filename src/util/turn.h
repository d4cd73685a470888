#pragma once
#include <QFuture>
#include <QPromise>
#include <utility>

/// A place in a line of tasks that go one after the other, given up when this goes:
/// const Turn turn(m_line); co_await turn.before();
class Turn {
public:
    explicit Turn(QFuture<void>& line) {
        m_done.start();
        m_before = std::exchange(line, m_done.future());
    }
    ~Turn() { m_done.finish(); }
    const QFuture<void>& before() const { return m_before; }

private:
    QPromise<void> m_done;
    QFuture<void> m_before;
};
