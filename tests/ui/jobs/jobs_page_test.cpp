#include "ui/jobs/jobs_page.h"

#include "models/format.h"
#include "store/demo_data.h"
#include "support/ui_fixture.h"
#include "ui/jobs/job_details.h"
#include "ui/pages.h"
#include "ui/shared/ui_prefs.h"

using namespace ui;

namespace {

class Jobs : public ScreenTest {
protected:
    ~Jobs() override {
        if (page) Navigator::of(page.get()).closeAll();
        drive::settle();
    }
    void open(QSize size = {1280, 800}) {
        page = std::make_unique<JobsPage>();
        drive::show(*page, size);
    }
    std::unique_ptr<JobsPage> page;
};

TEST_F(Jobs, pictures) {
    loadDemoData(*store);
    open();
    for (const QSize size : {QSize(1280, 800), QSize(800, 600)}) {
        page->resize(size);
        for (const QString& view : {"List", "Board", "Schedule"}) {
            drive::click(*page, view);
            drive::grab(*page, QString("jobs_%1_%2").arg(view).arg(size.width()));
        }
    }
    page->resize(1280, 800);
    drive::click(*page, "List");
    drive::findField(*page, "Search job number, customer, device, serial, problem…")->setFocus();
    drive::press(*page, Qt::Key_Down);
    drive::press(*page, Qt::Key_Down);
    drive::grab(*page, "jobs_details");
}

}  // namespace
