#include "ui/shared/sample_data.h"

#include "store/demo_data.h"
#include "ui/shared/shop.h"
#include "ui/shared/staff_lock.h"

namespace ui {

void addSamples(QWidget* from) {
    if (store().hasDemoData()) return;
    loadDemoData(store());
    snack(from, tr("Sample data added"));
}

Task<> removeSamples(Caller from) {
    if (!allowed(from, Permission::delete_)) co_return;
    const Question question{
        .title = tr("Remove the sample data?"),
        .message = tr("The sample customers, devices, jobs, sales and prices are removed, also sample jobs that you tried out. "
                      "Jobs for your own customers and devices stay, and so does what you entered, changed or used."),
        .confirmLabel = tr("Remove"),
        .destructive = true};
    if (!co_await confirm(from, question)) co_return;
    store().removeDemoData();
    snack(from, tr("Sample data removed"));
}

}  // namespace ui
