#include "ui/shared/live_text.h"

#include "ui/shared/common.h"
#include "ui/shared/shop.h"
#include "util/numbers.h"
#include "util/text_edit.h"

namespace ui {

LiveText::LiveText(QWidget* page, Source source)
    : TextValue(source.read()), m_page(page), m_source(std::move(source)), m_stored(text()), m_shown(text()) {
    connect(this, &TextValue::changed, this, &LiveText::take);
    connect(this, &TextValue::left, this, &LiveText::settle);
    store().onChange(this, [this] {
        if (!hasFocus()) showStored();
    });
}

void LiveText::settle() {
    if (m_source.isWhole && text() != m_shown && error().isEmpty()) write();
    showStored();
}

void LiveText::showStored() {
    m_stored = m_source.read();
    show(m_stored);
    setError({});
}

void LiveText::show(const QString& text) {
    m_shown = text;
    m_showing = true;
    setText(text);
    m_showing = false;
}

void LiveText::take() {
    if (m_showing) return;
    // None of the numbers that are edited in place can be negative. What is stored comes back when the cursor leaves.
    const bool negative = m_source.isNumber && (text().trimmed().startsWith(u'-') || text().trimmed().startsWith(u'\u2212'));
    const bool unread = m_source.isNumber && !isBlank() && !isWrittenNumber(text());
    setError(negative ? ::tr("Enter 0 or more.") : unread ? ::tr("This is no number.") : QString());
    if (error().isEmpty() && !(m_source.isWhole && hasFocus())) write();
}

void LiveText::write() {
    const QString newer = m_source.read();
    if (newer != m_stored && m_source.isNumber) return showStored();
    const QString result = newer == m_stored ? text() : TextEdit(m_shown, text()).madeIn(newer).value_or(newer);
    bool isKept = result == newer;
    if (!isKept) guarded(m_page, [&] { m_source.write(result), isKept = true; });
    if (!isKept) return showStored();
    m_stored = m_source.read();
    show(result);
}

// ---- fields of a job -----------------------------------------------------------------------

LiveText::Source textOf(const QString& jobId, QString Job::* member) {
    return {[=] {
                const Job* job = store().job(jobId);
                return job ? job->*member : QString();
            },
            [=](const QString& text) { store().editJob(jobId, [&](Job& job) { job.*member = text; }); }};
}

LiveText::Source numberOf(const QString& jobId, std::function<QString(const Job&)> read,
                          std::function<void(Job&, const QString&)> write) {
    return {[=] {
                const Job* job = store().job(jobId);
                return job ? read(*job) : QString();
            },
            [=](const QString& text) { store().editJob(jobId, [&](Job& job) { write(job, text); }); }, true};
}

}  // namespace ui
