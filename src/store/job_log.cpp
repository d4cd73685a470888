#include <algorithm>

#include "l10n/l10n.h"
#include "l10n/sentence.h"
#include "models/format.h"
#include "store/app_store.h"

namespace {

/// Where the job has the reading that a screen shows; -1: nowhere. Some old readings have no id.
qsizetype placeOf(const BoardReading& shown, const Job* job) {
    if (!job) return -1;
    const auto found = std::ranges::find_if(job->readings, [&](const BoardReading& reading) {
        return shown.id.isEmpty() ? reading == shown : reading.id == shown.id;
    });
    return found == job->readings.end() ? -1 : found - job->readings.begin();
}

}  // namespace

void AppStore::addNote(QString jobId, const QString& text, bool internal) {
    editJob(jobId, [&](Job& job) {
        job.notes << noteBy(job, text);
        job.notes.last().internal = internal;
    });
}

QCoro::Task<> AppStore::addPhoto(QString jobId, QByteArray bytes, QString extension, QString caption) {
    const auto keep = [=, this](const QString& file) {
        return editJob(jobId, [&](Job& job) { job.photos << JobPhoto{.file = file, .caption = caption}; });
    };
    return saveMediaFor(keep, bytes, jobId, extension);
}

void AppStore::removePhoto(QString jobId, QString file) {
    const auto isIt = [&](const JobPhoto& photo) { return photo.file == file; };
    const Job* stored = job(jobId);
    const auto photo = stored ? std::ranges::find_if(stored->photos, isIt) : QList<JobPhoto>::const_iterator();
    if (!stored || photo == stored->photos.end()) return;
    if (!mayRemoveFrom(*stored)) require(Permission::delete_);
    const QString taken = fmtDateTime(photo->at);
    editJob(jobId, [&](Job& job) {
        job.photos.removeIf(isIt);
        addSystemNote(job, tr("Photo of {date} deleted", {{"date", taken}}));
    });
}

bool AppStore::mayRemoveFrom(const Job& job) const {
    return (job.intakeSignature.isEmpty() && job.collectionSignature.isEmpty()) || can(Permission::delete_);
}

bool AppStore::isOwnNote(const Job& job, const NoteEntry& note) const { return note.author == noteBy(job, {}).author; }

std::optional<NoteEntry> AppStore::removeNote(QString jobId, NoteEntry note) {
    const Job* stored = job(jobId);
    if (!stored || !stored->notes.contains(note)) return {};
    const bool isOwn = isOwnNote(*stored, note);
    if (!isOwn && !mayRemoveFrom(*stored)) require(Permission::delete_);
    std::optional<NoteEntry> line;
    editJob(jobId, [&](Job& job) {
        job.notes.removeOne(note);
        if (isOwn) return;
        const TextValues values{{"name", note.author}, {"date", fmtDateTime(note.at)}};
        addSystemNote(job, tr("Note by {name} of {date} deleted", values));
        line = job.notes.last();
    });
    return line;
}

void AppStore::noteReceiptPrinted(QString jobId) {
    const Job* stored = job(jobId);
    if (!stored || stored->byPost || readOnly()) return;
    if (stored->receiptAt() && !stored->isReceiptOpen()) return;
    editJob(jobId, [](Job& job) { job.receiptPrintedAt = DateTime::now(); });
}

QCoro::Task<> AppStore::setSignature(QString jobId, QByteArray png, bool forCollection, std::optional<QStringList> terms) {
    const auto keep = [=, this](const QString& file) {
        return editJob(jobId, [&](Job& job) {
            (forCollection ? job.collectionSignature : job.intakeSignature) = file;
            (forCollection ? job.collectionSignedAt : job.intakeSignedAt) = DateTime::now();
            if (terms) job.intakeTerms = *terms;
            addSystemNote(job, forCollection ? tr("Customer signed for collection") : tr("Customer signed for check-in"));
        });
    };
    return saveMediaFor(keep, png, jobId + "_sig", "png");
}

void AppStore::addReading(QString jobId, BoardReading reading) {
    if (reading.by.isEmpty()) reading.by = actor();
    editRecord(m_data.jobs, jobId, [&](Job& job) {
        // One that was taken back returns to its place: the last one counts as the newest.
        const auto before = std::find_if(job.readings.crbegin(), job.readings.crend(),
                                         [&](const BoardReading& other) { return other.at <= reading.at; });
        job.readings.insert(job.readings.crend() - before, reading);
        const QString where = reading.where();
        const TextValues told{{"job", job.number}, {"kind", label(reading.kind)}, {"value", reading.display()}, {"where", where}};
        log(where.isEmpty() ? labelled(job.number, label(reading.kind) + ' ' + reading.display())
                            : tr("{job}: {kind} {value} on {where}", told));
    });
}

void AppStore::removeReading(QString jobId, const BoardReading& reading) {
    const qsizetype at = placeOf(reading, job(jobId));
    if (at >= 0) editRecord(m_data.jobs, jobId, [&](Job& job) { job.readings.removeAt(at); });
}

void AppStore::markGood(QString jobId, const BoardReading& reading, bool good) {
    const qsizetype at = placeOf(reading, job(jobId));
    if (at < 0 || job(jobId)->readings[at].goodBoard == good) return;
    editRecord(m_data.jobs, jobId, [&](Job& job) { job.readings[at].goodBoard = good; });
}
