#include <algorithm>

#include "l10n/l10n.h"
#include "store/app_store.h"

namespace {

/// The stored reading that a screen shows. Some old readings have no id.
BoardReading* findReading(Job& job, const BoardReading& shown) {
    const auto found = std::ranges::find_if(job.readings, [&](const BoardReading& reading) {
        return shown.id.isEmpty() ? reading == shown : reading.id == shown.id;
    });
    return found == job.readings.end() ? nullptr : &*found;
}

}  // namespace

void AppStore::addNote(const QString& jobId, const QString& text, bool internal) {
    editJob(jobId, [&](Job& job) {
        job.notes << noteBy(job, text);
        job.notes.last().internal = internal;
    });
}

QCoro::Task<> AppStore::addPhoto(QString jobId, QByteArray bytes, QString extension, QString caption) {
    const auto here = alive();
    const QString file = co_await saveMedia(bytes, jobId, extension);
    if (!here) co_return;
    requireKeeper(file, m_data.jobs, jobId);
    editJob(jobId, [&](Job& job) { job.photos << JobPhoto{.file = file, .caption = caption}; });
}

void AppStore::removePhoto(const QString& jobId, QString file) {
    const auto isIt = [&](const JobPhoto& photo) { return photo.file == file; };
    const Job* stored = job(jobId);
    if (stored && std::ranges::any_of(stored->photos, isIt)) editJob(jobId, [&](Job& job) { job.photos.removeIf(isIt); });
}

QCoro::Task<> AppStore::setSignature(QString jobId, QByteArray png, bool forCollection) {
    const auto here = alive();
    const QString file = co_await saveMedia(png, jobId + "_sig", "png");
    if (!here) co_return;
    requireKeeper(file, m_data.jobs, jobId);
    editJob(jobId, [&](Job& job) {
        (forCollection ? job.collectionSignature : job.intakeSignature) = file;
        (forCollection ? job.collectionSignedAt : job.intakeSignedAt) = DateTime::now();
        addSystemNote(job, forCollection ? tr("Customer signed for collection") : tr("Customer signed for check-in"));
    });
}

void AppStore::addReading(const QString& jobId, BoardReading reading) {
    Job* job = m_data.jobs.edit(jobId);
    if (!job) return;
    if (reading.by.isEmpty()) reading.by = actor();
    // One that was taken back returns to its place: the last one counts as the newest.
    const auto before = std::find_if(job->readings.crbegin(), job->readings.crend(),
                                     [&](const BoardReading& other) { return other.at <= reading.at; });
    job->readings.insert(job->readings.crend() - before, reading);
    log(tr("{job}: {kind} {value} on {where}",
           {{"job", job->number}, {"kind", label(reading.kind)}, {"value", reading.display()}, {"where", reading.where()}}));
    changed();
}

void AppStore::removeReading(const QString& jobId, const BoardReading& reading) {
    Job* job = m_data.jobs.edit(jobId);
    const BoardReading* stored = job ? findReading(*job, reading) : nullptr;
    if (!stored) return;
    job->readings.removeAt(stored - job->readings.constData());
    changed();
}

void AppStore::markGood(const QString& jobId, const BoardReading& reading, bool good) {
    Job* job = m_data.jobs.edit(jobId);
    BoardReading* stored = job ? findReading(*job, reading) : nullptr;
    if (!stored || stored->goodBoard == good) return;
    stored->goodBoard = good;
    changed();
}
