#include "ui/settings/panels/service_panel.h"

#include "messaging/ai_client.h"
#include "messaging/email.h"
#include "messaging/sms.h"
#include "ui/shared/common.h"

namespace ui {
namespace {

/// The services' errors carry their own words.
QString messageOf(const std::exception_ptr& error) {
    try {
        std::rethrow_exception(error);
    } catch (const EmailException& refused) {
        return refused.message;
    } catch (const SmsException& refused) {
        return refused.message;
    } catch (const AiException& refused) {
        return refused.message;
    } catch (...) {
        return friendlyError(error);
    }
}

}  // namespace

View ServicePanel::testButton(const QString& label, const QString& icon, bool ready) {
    return Wrap{{
        OutlinedButton{label, ready && !m_testing ? Action([this] { test(); }) : Action(), icon},
        when(m_testing, [] { return ProgressRing{.size = 18}.pad(4, 10, 4, 10); }),
    }};
}

View ServicePanel::outcome() const {
    return when(m_outcome && m_outcome->account == account(), [&] {
        return Text{m_outcome->text, type::body, m_outcome->good ? color::good : color::warn};
    });
}

Flow ServicePanel::test() {
    const Alive here(this);
    m_testing = true;
    m_outcome.reset();
    rebuild();
    Outcome outcome{account()};
    try {
        outcome.text = co_await tryOut();
        outcome.good = true;
    } catch (...) {
        outcome.text = messageOf(std::current_exception());
    }
    if (!here) co_return;
    m_testing = false;
    m_outcome = std::move(outcome);
    rebuild();
}

}  // namespace ui
