// Checklists, the scans that fill them, and what a scan tells about the device.

#include <algorithm>

#include "l10n/l10n.h"
#include "models/checklists.h"
#include "rules/health_score.h"
#include "store/app_store.h"
#include "util/check_digit.h"
#include "util/joined.h"

namespace {

QString hardwareOf(const OrderedMap<QString>& profile) {
    const QString ram = profile.value("ram").trimmed();
    return joined({profile.value("cpu"), ram.isEmpty() ? QString() : ram + " RAM"}, ", ");
}

bool isOfSameDevice(const OrderedMap<QString>& profile, const OrderedMap<QString>& other) {
    return profile.value("serial") == other.value("serial") && profile.value("model") == other.value("model");
}

bool isJudged(const CheckResult& check) { return check.status != CheckStatus::notTested && check.status != CheckStatus::info; }

}  // namespace

void AppStore::reloadChecklist(QString jobId) {
    const Job* stored = job(jobId);
    if (!stored || !isOpen(stored->status)) return;  // what was tested then stays as it was
    editJob(jobId, [&](Job& job) {
        const Device* device = this->device(job.deviceId);
        const DeviceType type = device ? device->type : DeviceType::other;
        const auto isOfOtherType = [&](const CheckResult& check) {
            const bool isListed = std::ranges::find(checklistFor(type), check.key, &CheckResult::key) != checklistFor(type).end();
            return !check.automated && !check.isCustom() && !isListed;
        };
        job.checks.removeIf(isOfOtherType);
        job.checks = onChecklist(job.checks, checklistFor(type));
    });
}

void AppStore::applyScan(QString jobId, const ScanResult& scan) {
    editJob(jobId, [&](Job& job) {
        QList<CheckResult> checks = scan.checks;
        QStringList replaced;
        for (const CheckResult& answer : job.checks) {
            if (!answer.byHand || checks.contains(answer)) continue;
            const auto told = std::ranges::find(checks, answer.key, &CheckResult::key);
            if (!isOfSameDevice(scan.profile, job.scanProfile) || (told != checks.end() && isJudged(*told)))
                replaced << trLabel(answer.label) + ": " + joined({label(answer.status), trLabel(answer.detail)}, ", ");
            else if (told == checks.end())
                checks << answer;
            else
                *told = answer;
        }
        if (!replaced.isEmpty())
            addSystemNote(job, tr("Answered by hand before this scan: {answers}", {{"answers", replaced.join("; ")}}));
        job.checks.removeIf(std::mem_fn(&CheckResult::automated));
        job.checks = checks + job.checks;
        job.scannedAt = scan.at;
        job.scanProfile = scan.profile;
        if (job.status == JobStatus::intake) job.status = JobStatus::diagnosing;

        const auto score = HealthScore::evaluate(job.checks).score;
        addSystemNote(job, trn(scan.checks.size(), "Live {platform} scan: {n} automated check, health {score}",
                               "Live {platform} scan: {n} automated checks, health {score}",
                               {{"platform", scan.platform}, {"score", score ? QString::number(*score) : tr("n/a")}}));
    });
}

void AppStore::applyProfileToDevice(QString deviceId, const OrderedMap<QString>& profile) {
    constexpr std::pair<const char*, QString Device::*> facts[] = {
        {"brand", &Device::brand}, {"model", &Device::model}, {"serial", &Device::serial}, {"osVersion", &Device::osVersion}};
    editRecord(m_data.devices, deviceId, [&](Device& device) {
        const QString before = device.serial;
        for (const auto& [key, field] : facts)
            if (const QString value = profile.value(key).trimmed(); !value.isEmpty()) device.*field = value;
        const auto isBefore = [&](const QString& number) { return serialKey(number) == serialKey(before); };
        // The phone is known by it on its receipts. The serial number that a cable tells takes its place.
        if (isImei(plainCode(before)) && std::ranges::none_of(device.numbers(), isBefore))
            device.notes = joined({device.notes.trimmed(), "IMEI " + before.trimmed()}, "\n");
        device.os = enumOf(profile.value("os"), device.os);

        if (const QString hardware = hardwareOf(profile); !device.notes.contains(hardware))
            device.notes = (device.notes.trimmed() + "\n" + hardware).trimmed();
    });
}

std::optional<int> AppStore::latestScore(const QString& deviceId) const {
    for (const Job* job : jobsOfDevice(deviceId))
        if (const auto score = HealthScore::evaluate(job->checks).score) return score;
    return {};
}
