#include "ui/settings/panels/service_panel.h"

#include "ui/shared/common.h"

namespace ui {

View ServicePanel::testButton(const QString& label, const QString& icon, bool ready) {
    return OutlinedButton{label, ready ? Action([this] { test(); }) : Action(), icon};
}

View ServicePanel::outcome() const {
    return when(m_outcome && m_outcome->account == account(), [&] {
        return Text{m_outcome->text, type::body, m_outcome->good ? color::good : color::warn};
    });
}

Flow ServicePanel::test() {
    m_outcome.reset();
    rebuild();
    Outcome outcome{account()};
    try {
        outcome.text = co_await tryOut();
        outcome.good = true;
    } catch (...) {
        outcome.text = friendlyError(std::current_exception());
    }
    m_outcome = std::move(outcome);
    rebuild();
}

}  // namespace ui
