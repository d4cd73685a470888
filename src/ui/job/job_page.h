#pragma once
#include "ui/jobs/job_flows.h"
#include "ui/shared/shop.h"

namespace ui {

/// The page of one repair job.
class JobPage : public ShopScreen {
public:
    JobPage(QString jobId, JobTab tab);
    ~JobPage() override;
    void showTab(JobTab tab);

protected:
    View build() override;

private:
    const QString m_jobId;
    JobTab m_tab;
    const QString m_focusedBefore;
};

}  // namespace ui
