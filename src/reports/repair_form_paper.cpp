#include "insights/repair_form.h"
#include "models/format.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"

using namespace page;
using namespace blocks;

namespace {

Block partHeading(const QString& title) {
    const Block band = Box({.fill = color::panel, .padding = {8, 5, 8, 5}}, Text(title, {.size = 9.5, .bold = true}));
    return Column{Space(12), band, Space(4)}.leadingNext();
}

/// What is still missing is filled in by hand.
Block valueOf(const RepairFormRow& row) {
    if (row.missing) return Column{Space(10.5), Rule(color::muted, 0.5)};
    return Text(row.value.isEmpty() ? "–" : row.value);
}

Blocks rowsOf(const QList<RepairFormRow>& rows) {
    Blocks blocks;
    for (const RepairFormRow& row : rows) {
        const Block columns = Row{
            Text(row.number, {.size = 8, .color = color::muted}).wide(18),
            Text(row.label, {.size = 8.5, .bold = true}).wide(170),
            valueOf(row).stretch(),
        };
        blocks << Column{Box({.padding = {0, 6, 0, 6}}, columns), Rule(color::hairline, 0.5)}.together();
    }
    return blocks;
}

}  // namespace

Document buildRepairInformationForm(const JobRecords& today) {
    const JobRecords records = today.job.isFormCurrent() ? today.asOf(*today.job.formIssuedAt) : today;
    const Job& job = records.job;
    const AppSettings& settings = records.shop.settings;
    const Fmt::Scope formats(settings);
    const QString customerName = records.customer ? records.customer->name : QString();
    const RepairFormData form = repairFormData(job, settings, customerName, records.deviceOrNull());
    const QString repairer = job.technician.isEmpty() ? tr("Repairer") : tr("Repairer: {name}", {{"name", job.technician}});

    const Block body = Column{
        columns({kv(tr("Issued"), fmtDate(form.issued)), kv(tr("Valid until"), fmtDate(form.validUntil)),
                 kv(tr("For"), customerName)}),
        partHeading(tr("Part I · Identity and contact details of the repairer")),
        Column(rowsOf(form.repairerRows)),
        partHeading(tr("Part II · Repair service")),
        Column(rowsOf(form.serviceRows)),
        // The promise and its signatures stay on one page.
        Column{
            Space(14),
            Text(repairFormNotice(settings, form), {.size = 8, .color = color::muted}),
            Space(26),
            columns({signature(tr("Accepted by the consumer (signature and date)")), signature(repairer)}, 30),
        }
            .together(),
    };
    return PdfKit::a4Document(records.shop, tr("European Repair Information Form {number}", {{"number", job.number}}), job.number,
                              tr("European Repair Information Form"), body);
}
