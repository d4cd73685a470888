#include "l10n/sentence.h"
#include "models/format.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"
#include "rules/handed_in.h"

using namespace page;
using namespace blocks;

namespace {

constexpr int kMostPhotos = 6;
constexpr double kLine = 0.6;
constexpr QSizeF kPhotoSize(160 - 2 * kLine, 120 - 2 * kLine);  // within the line around it

/// Of those that were there with the receipt, or of the later ones.
Block photos(const JobRecords& records, bool later) {
    Blocks frames;
    for (const JobPhoto& photo : records.job.photos) {
        if (frames.size() == kMostPhotos) break;
        if (!photo.caption.isEmpty()) continue;  // a picture from the bench says what it shows
        if (later != (records.job.receiptAt() && photo.at > *records.job.receiptAt())) continue;
        const QImage picture = media(records.shop, photo.file, kPhotoSize);
        if (!picture.isNull())
            frames << Box({.border = color::hairline, .line = kLine, .padding = {kLine, kLine, kLine, kLine}},
                          Picture(picture, kPhotoSize));
    }
    return Wrap(frames);
}

/// Says how the device may be unlocked; the secret itself stays in the workshop.
QString unlocking(const Job& job, const Job& today) {
    const bool isLocked = job.unlockKind == UnlockKind::code || job.unlockKind == UnlockKind::pattern;
    const bool isSame = today.unlockKind == job.unlockKind;  // else there was one that somebody deleted
    if (isLocked && isSame && isOpen(job.status) && !job.hasUnlockSecret()) return {};  // nobody typed it
    switch (job.unlockKind) {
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

/// Those that were ticked. Who signs by hand accepts the shop's terms with it; of a device that came by post nobody does.
Block acceptedTerms(const Job& job, const AppSettings& settings) {
    Blocks terms;
    for (const QString& term : job.intakeTerms) terms << tick(AppSettings::intakeTermText(term));
    if (job.intakeSignedAt || job.byPost || !terms.isEmpty()) return section(tr("The customer accepts"), terms);
    for (const QString& term : settings.intakeTerms)
        terms << Text("• " + AppSettings::intakeTermText(term), {.size = 8.5}) << Space(3);
    return section(tr("By signing, the customer accepts"), terms);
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
    const QImage signedByCustomer = handwriting(records.shop, job.intakeSignature);
    const Block customer = signature(tr("Customer signature"), signedByCustomer, job.intakeSignedAt);
    return columns({when(job.intakeSignedAt || !job.byPost, customer), signature(technician)}, 30).bottom().together();
}

/// What was written or photographed after the customer had signed, or got the paper.
Block changedLater(const JobRecords& records) {
    const Job& job = records.job;
    if (!job.receiptAt() || job.isReceiptOpen()) return {};
    const auto later = [&](std::string_view field, const QString& title, const QString& text) {
        const auto at = job.changedSince(*job.receiptAt(), field);
        if (!at) return Block();
        return Block(Column{Text(fmtDate(*at) + "  ·  " + labelled(title, text.trimmed().isEmpty() ? "–" : text)), Space(3)});
    };
    return section(job.intakeSignedAt ? tr("Changed after the signature") : tr("Changed after the check-in"),
                   Column{Column{later("problem", tr("Reported problem"), handedInWords(job.problem)),
                                 later("accessories", tr("Left with the device"), handedInWords(job.accessories)),
                                 later("condition", tr("Condition at check-in"), handedInWords(job.condition))}
                              .together(),
                          photos(records, true)});
}

}  // namespace

Document buildIntakeReceipt(const JobRecords& stored) {
    JobRecords today = stored;
    const bool isNew = today.job.isReceiptOpen();
    if (isNew) today.job.receiptPrintedAt = DateTime::now();
    const JobRecords records = today.job.receiptAt() && !isNew ? today.asOf(*today.job.receiptAt()) : today;
    const Job& job = records.job;
    const AppSettings& settings = records.shop.settings;
    // Earlier versions didn't note when one was printed that was signed by hand: when the device came in.
    const AppSettings asSigned = job.receiptAt() ? settings : settings.asOf(job.createdAt);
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
        textSection(tr("Reported problem"), handedInWords(job.problem)),
        textSection(tr("Left with the device"), handedInWords(job.accessories)),
        textSection(tr("Condition at check-in"), handedInWords(job.condition)),
        section(tr("Photos at check-in"), photos(records, false)),
        textSection(tr("Unlocking"), unlocking(job, today.job)),
        Column{
            acceptedTerms(job, asSigned),
            section(tr("Terms"), terms(asSigned, job.byPost)),
            Space(22),
            signatures(records),
        }
            .together(),  // nobody signs a page that doesn't say what for
        changedLater(today),
    };
    return PdfKit::a4Document(records.shop, tr("Repair receipt {number}", {{"number", job.number}}), job.number,
                              tr("Repair receipt"), body);
}
