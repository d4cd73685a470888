#include "models/format.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"

using namespace page;
using namespace blocks;

namespace {

constexpr int kMostPhotos = 6;
constexpr double kLine = 0.6;
constexpr QSizeF kPhotoSize(160 - 2 * kLine, 120 - 2 * kLine);  // within the line around it

Block photos(const JobRecords& records) {
    Blocks frames;
    int taken = 0;
    for (const JobPhoto& photo : records.job.photos) {
        if (!photo.caption.isEmpty()) continue;  // a picture from the bench says what it shows
        if (++taken > kMostPhotos) break;
        const QImage picture = media(records.shop, photo.file, kPhotoSize, Fit::Cover);
        if (!picture.isNull())
            frames << Box({.border = color::hairline, .line = kLine, .padding = {kLine, kLine, kLine, kLine}},
                          Picture(picture, kPhotoSize, Fit::Cover));
    }
    return Wrap(frames);
}

/// Says how the device may be unlocked; the secret itself stays in the workshop.
QString unlocking(UnlockKind kind) {
    switch (kind) {
        case UnlockKind::notAsked:
            return {};
        case UnlockKind::none:
            return tr("No passcode given. Some tests may not be possible.");
        case UnlockKind::code:
            return tr("Passcode given to the workshop. It is kept only until hand-over, then deleted.");
        case UnlockKind::pattern:
            return tr("Unlock pattern given to the workshop. It is kept only until hand-over, then deleted.");
    }
    return {};
}

/// Who signs by hand accepts the shop's terms with it, as on the screen.
Block acceptedTerms(const Job& job, const AppSettings& settings) {
    const bool signsByHand = job.intakeSignature.isEmpty() && job.intakeTerms.isEmpty();
    Blocks ticks;
    for (const QString& term : signsByHand ? settings.intakeTerms : job.intakeTerms)
        ticks << tick(AppSettings::intakeTermText(term));
    return ticks;
}

Block terms(const AppSettings& settings, bool byPost) {
    const QString keep = byPost ? tr("Keep this receipt. We send your device back by post.")
                                : tr("Keep this receipt and show the job number when you collect your device.");
    return Column{
        Text(settings.reportTermsText(false), {.size = 8, .color = color::muted}),
        Space(6),
        Text(keep, {.size = 8, .bold = true}),
    };
}

Block signatures(const JobRecords& records) {
    const Job& job = records.job;
    const QString technician = job.technician.isEmpty() ? tr("Technician") : tr("Technician: {name}", {{"name", job.technician}});
    const QImage signedByCustomer = media(records.shop, job.intakeSignature, {240, 46});
    return columns({signature(tr("Customer signature"), signedByCustomer, job.intakeSignedAt), signature(technician)}, 30)
        .bottom()
        .together();
}

}  // namespace

Document buildIntakeReceipt(const JobRecords& records) {
    const Job& job = records.job;
    const AppSettings& settings = records.shop.settings;
    const Block code =
        Column{QrCode(job.number, 70), Space(3), Text(job.number, {.size = 7, .color = color::muted, .align = Align::Center})};

    const Block body = Column{
        Row{
            columns({customerBox(records.customerOrNull(), settings), deviceBox(records.deviceOrNull())}).even().stretch(),
            code.wide(70),
        }
            .gap(10),
        Space(10),
        columns({kv(tr("Received"), fmtDateTime(job.createdAt)), kv(tr("Technician"), job.technician)}),
        textSection(tr("Reported problem"), job.problem),
        textSection(tr("Left with the device"), job.accessories),
        textSection(tr("Condition at check-in"), job.condition),
        section(tr("Photos at check-in"), photos(records)),
        textSection(tr("Unlocking"), unlocking(job.unlockKind)),
        Column{
            section(tr("The customer accepts"), acceptedTerms(job, settings)),
            section(tr("Terms"), terms(settings, job.byPost)),
            Space(22),
            signatures(records),
        }
            .together(),  // nobody signs a page that doesn't say what for
    };
    return PdfKit::a4Document(records.shop, tr("Repair receipt {number}", {{"number", job.number}}), job.number,
                              tr("Repair receipt"), body);
}
