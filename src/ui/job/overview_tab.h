#pragma once
#include "ui/shared/live_text.h"
#include "ui/shared/shop.h"

namespace ui {

/// What one needs at a glance: warnings, the stage, health, people, details and the job's notes.
class OverviewTab : public ShopScreen {
public:
    OverviewTab(QString jobId, TextValue* newNote);

protected:
    View build() override;

private:
    View details(const Job& job);

    const QString m_jobId;
    TextValue* const m_newNote;
    LiveText m_problem;
};

}  // namespace ui
