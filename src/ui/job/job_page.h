#pragma once
#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace ui {

/// The page of one repair job: its work in five tabs, of which only the shown one exists,
/// and below them what comes next.
class JobPage : public ShopScreen {
public:
    JobPage(QString jobId, JobTab tab);
    ~JobPage() override;
    void showTab(JobTab tab);
    const QString& jobId() const { return m_jobId; }

protected:
    View build() override;
    bool isEdited() const override;

private:
    View tab();

    const QString m_jobId;
    JobTab m_tab;
    TextValue m_newNote, m_newStep;  ///< being written on the Overview and the Repair tab; they outlive a look at another one
    const QString m_focusedBefore;
};

}  // namespace ui
