#include "diagnostics/scan_texts.h"
#include "models/format.h"
#include "ui/job/diagnose_tab.h"

namespace ui {
QList<std::pair<QString, QString>> deviceInformation(const Job& job, const Device* device) {
    QList<std::pair<QString, QString>> rows;
    const auto add = [&](const QString& name, const QString& value) {
        if (!value.isEmpty()) rows.emplace_back(name, value);
    };
    const auto scanned = [&](const char* key) { return job.scanProfile.value(key).trimmed(); };
    const auto known = [&](const QString& recorded, const char* key) { return recorded.isEmpty() ? scanned(key) : recorded; };
    if (device) {
        add(::tr("Device"), device->title());
        add(::tr("Type"), label(device->type));
        add(::tr("Operating system"), systemText(device->os, known(device->osVersion, "osVersion")));
        add(::tr("Serial number / IMEI"), known(device->serial, "serial"));
        add(::tr("Asset tag / ID"), device->assetTag);
    }
    add(::tr("Processor"), scanned("cpu"));
    add(::tr("Memory"), scanText(scanned("ram")));
    add(::tr("Received"), fmtDateTime(job.createdAt));
    if (job.scannedAt) add(::tr("Last scan"), fmtDateTime(*job.scannedAt));
    if (!job.warrantyOfJobId.isEmpty()) add(::tr("Warranty"), ::tr("Possible warranty return"));
    for (const CheckResult& check : job.checks)
        if (check.status == CheckStatus::info)
            add(labelOf(check), check.detail.isEmpty() ? QStringLiteral("–") : detailOf(check));
    return rows;
}

}  // namespace ui
