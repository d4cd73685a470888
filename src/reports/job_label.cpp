#include "models/format.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"
#include "reports/papers.h"

using namespace page;

Document buildLabel(const JobRecords& records) {
    const Job& job = records.job;
    const Paper paper = labelPaper(records.shop.settings.labelSize);
    const double scale = labelScale(records.shop.settings.labelSize);
    const QrCode code(job.number, paper.innerHeight());
    const double gap = 6, textWidth = paper.innerWidth() - code.naturalWidth() - gap;
    const auto line = [](const QString& text, TextStyle style) {
        style.maxLines = 1;
        return Text(text, style);
    };

    // The number is what the label is for: a long one gets smaller instead of being cut. Letters
    // don't shrink evenly with their size, so each size is measured.
    TextStyle numberStyle{.size = 11 * scale, .bold = true};
    while (numberStyle.size > 1 && Text(job.number, numberStyle).naturalWidth() > textWidth) numberStyle.size *= 0.98;

    const Block texts = Column{
        line(job.number, numberStyle),
        Space(1.5 * scale),
        line(records.customer ? records.customer->name : QString(), {.size = 7 * scale}),
        line(records.device ? records.device->title() : QString(), {.size = 7 * scale}),
        line(fmtDate(job.createdAt), {.size = 6 * scale, .color = color::muted}),
    };
    return {{.title = tr("Label {number}", {{"number", job.number}})},
            {.paper = paper, .body = Row{code, texts.stretch()}.gap(gap).middle()}};
}
