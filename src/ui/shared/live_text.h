#pragma once
#include "models/job.h"
#include "ui/kit/kit.h"

namespace ui {

/// The text of a field without a save button: each keystroke changes the stored record.
///
///     LiveText m_problem{this, textOf(m_jobId, &Job::problem)};
///     … Field{.value = &m_problem, .label = tr("Reported problem")}
///
/// The field follows the record while the cursor is elsewhere. What was changed elsewhere while
/// somebody types here is never overwritten: the keystroke is made in the newer text.
class LiveText : public TextValue {
public:
    struct Source {
        std::function<QString()> read;
        std::function<void(const QString&)> write;
        bool isNumber = false;  ///< nothing is typed into the middle of a newer number: it is shown
        bool isWhole = false;   ///< written once the cursor leaves: half of it means something else
    };
    LiveText(QWidget* page, Source source);

    /// Shows what is stored, also while somebody types.
    void showStored();
    /// The cursor leaves, or somebody pressed Enter.
    void settle();

private:
    void take();
    void write();
    void show(const QString& text);

    QWidget* const m_page;
    const Source m_source;
    QString m_stored;  ///< when the field last agreed with it
    QString m_shown;
    bool m_showing = false;
};

LiveText::Source textOf(const QString& jobId, QString Job::* member);
/// `read` may show less than the number behind it; it is written only when somebody types.
LiveText::Source numberOf(const QString& jobId, std::function<QString(const Job&)> read,
                          std::function<void(Job&, const QString&)> write);

}  // namespace ui
