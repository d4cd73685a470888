#pragma once
#include <functional>
#include <utility>

/// Lets a server of the test keep its client waiting for as long as the test looks at what it shows meanwhile.
/// Without it, the answer may be there first on a busy computer.
class Patience {
public:
    void begin() { m_waits = true; }
    void end() {
        m_waits = false;
        if (m_answer) std::exchange(m_answer, {})();
    }
    /// Answers now, or when the waiting ends.
    void answer(std::function<void()> give) { m_waits ? void(m_answer = std::move(give)) : give(); }

private:
    bool m_waits = false;
    std::function<void()> m_answer;
};
