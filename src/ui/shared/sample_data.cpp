#include "ui/shared/sample_data.h"

#include "store/demo_data.h"
#include "ui/shared/shop.h"

namespace ui {

void addSamples(QWidget* from) {
    if (store().hasDemoData()) return;
    loadDemoData(store());
    snack(from, tr("Sample data added"));
}

Task<> removeSamples(Caller from) {
    const Question question{
        .title = tr("Remove the sample data?"),
        .message = tr("The sample customers, devices, jobs, sales and prices are removed, also sample jobs that you worked on. "
                      "What else you entered, changed or used stays."),
        .confirmLabel = tr("Remove"),
        .destructive = true};
    if (!co_await confirm(from, question)) co_return;
    store().removeDemoData();
    snack(from, tr("Sample data removed"));
}

}  // namespace ui
