/*
 * Judges and words what was read from a phone, by the same rules for Android and iOS. The
 * functions in namespace phone turn raw numbers into sizes, percentages and rows with a status and
 * a weight. DeviceReport derives its counts, verdict, profile and checks from the rows in its
 * sections on each call, so a changed row shows at once. toScan() joins profile and checks into
 * one ScanResult.
 */
#include "usb/device_report.h"

#include <cmath>

#include "diagnostics/scan_sentences.h"
#include "l10n/l10n.h"
#include "models/format.h"
#include "store/shop_errors.h"

namespace {

/// Lower case, with "_" for all that is no letter or digit.
QString slug(const QString& text) {
    // A run of other signs becomes a single "_", and those at either end go: "Parts (confirm on
    // device)" gives "parts_confirm_on_device".
    static const QRegularExpression others("[^a-z0-9]+"), ends("^_+|_+\\z");
    return text.toLower().replace(others, "_").remove(ends);
}

CheckStatus checkOf(RowStatus status) {
    // Indexed by the number of the status, so the order must be that of RowStatus: unknown is 3
    // and gives notTested.
    constexpr CheckStatus checks[] = {CheckStatus::pass, CheckStatus::warn, CheckStatus::fail, CheckStatus::notTested,
                                      CheckStatus::info};
    return checks[int(status)];
}

QString safeInName(const QString& text) {
    static const QRegularExpression others("[^A-Za-z0-9._-]");
    return QString(text).replace(others, "-");
}

}  // namespace

QString label(RowStatus status) {
    constexpr const char* labels[] = {TL_TEXT("Normal"), TL_TEXT("Attention"), TL_TEXT("Problem"), TL_TEXT("Not checked"), ""};
    return labels[int(status)];
}

QList<ReportRow> DeviceReport::rows() const {
    QList<ReportRow> all;
    for (const ReportSection& section : sections) all << section.rows;
    return all;
}

int DeviceReport::count(RowStatus status) const {
    return int(std::ranges::count(rows(), status, &ReportRow::status));
}

RowStatus DeviceReport::worst() const {
    return problems() ? RowStatus::fail : attention() ? RowStatus::attention : RowStatus::normal;
}

// Only the worst finding is told: with 1 problem and 3 items of attention, the line speaks of the
// problem alone.
QString DeviceReport::verdict() const {
    if (problems()) return trn(problems(), "1 problem found", "{n} problems found");
    if (attention()) return trn(attention(), "1 item needs attention", "{n} items need attention");
    if (!count(RowStatus::unknown)) return tr("No problems found");
    return trn(count(RowStatus::unknown), "No problems found · 1 item to confirm", "No problems found · {n} items to confirm");
}

// The time goes down to the minute, so two reports of one phone within the same minute get the
// same name.
QString DeviceReport::fileStem() const {
    static const QRegularExpression others("[^A-Za-z0-9]+");
    const DateTime::Parts at = time.parts();
    // The phone itself says its serial number: it must not lead anywhere else.
    return QString(model).replace(others, "-") + '_' + safeInName(serial.isEmpty() ? deviceId.left(8) : serial) +
           QString::asprintf("_%d%02d%02d-%02d%02d", at.year, at.month, at.day, at.hour, at.minute);
}

OrderedMap<QString> DeviceReport::profile() const {
    OrderedMap<QString> facts;
    // "POCO X5 Pro" of the brand POCO is called so once.
    const bool namesBrand = !brand.isEmpty() && model.startsWith(brand + ' ', Qt::CaseInsensitive);
    // mid() skips the brand and the space, which leaves "X5 Pro" of "POCO X5 Pro". The IMEI stands
    // in under "serial" when serialKey() makes nothing of the serial number.
    for (const auto& [key, value] : {std::pair<const char*, QString>{"brand", brand},
                                     {"model", namesBrand ? model.mid(brand.size() + 1) : model},
                                     {"serial", serialKey(serial).isEmpty() ? imei : serial},
                                     {"os", nameOf(os)},
                                     {"osVersion", osVersion}})
        if (!value.isEmpty()) facts[key] = value;
    return facts;
}

QList<CheckResult> DeviceReport::toChecks() const {
    QList<CheckResult> checks;
    // The key is built from the English title and label, so rewording either gives the check
    // another key. An editable row counts as done by hand only once its status is no longer
    // unknown.
    for (const ReportSection& section : sections)
        for (const ReportRow& row : section.rows)
            checks << CheckResult{.key = "a.usb." + slug(section.title) + '.' + slug(row.label),
                                  .category = "USB · " + section.title,
                                  .label = row.label,
                                  .status = checkOf(row.status),
                                  .detail = row.value,
                                  .weight = row.status == RowStatus::info ? 0 : row.weight,
                                  .automated = true,
                                  .byHand = row.editable && row.status != RowStatus::unknown};
    return checks;
}

ScanResult DeviceReport::toScan() const { return {"USB " + platform, profile(), toChecks(), time}; }

// ---- what both systems have in common ------------------------------------------------------------

QString phone::storageSize(qint64 bytes) {
    // Storage is counted in powers of ten. 110 GB is more than 64 × 1.02 = 65.28 but not more than
    // 128 × 1.02 = 130.56, so it reads "128 GB". The 2% keeps a phone that tells slightly more
    // than its size from jumping to the next one.
    const double gb = double(bytes) / 1e9;
    qint64 size = 1;  // a phone may tell anything
    while (gb > double(size) * 1.02) size *= 2;
    return size < 1024 ? QStringLiteral("%1 GB").arg(size) : QStringLiteral("%1 TB").arg(size / 1024);
}

/// Memory is counted in powers of two, and the system keeps some of it to itself.
QString phone::memorySize(qint64 bytes) {
    // 7.6 billion bytes are about 7.08 GiB, which reads "8 GB". Above 32 the number is only
    // rounded up.
    const double gib = double(bytes) / (1 << 30);
    for (const int size : {1, 2, 3, 4, 6, 8, 12, 16, 18, 24, 32})
        if (gib <= size) return QStringLiteral("%1 GB").arg(size);
    return QStringLiteral("%1 GB").arg(std::ceil(gib));
}

std::optional<int> phone::health(std::optional<qint64> full, std::optional<qint64> design) {
    if (!full || !design || *full < 1 || *design < 1) return {};
    // 3.8 million against a design of 4000 gives 95000%, which is dropped below. 4160 against 4000
    // gives 104%, which is kept but told as 100.
    const double percent = 100.0 * double(*full) / double(*design);
    // Some phones give the two in different units, or another battery's design.
    if (percent < 30 || percent > 115) return {};
    return std::min(int(std::lround(percent)), 100);
}

RowStatus phone::batteryStatus(std::optional<int> health) {
    if (!health) return RowStatus::unknown;
    return *health >= 80 ? RowStatus::normal : *health >= 70 ? RowStatus::attention : RowStatus::fail;
}

ReportRow phone::healthRow(std::optional<int> percent, const QString& otherwise) {
    const QString name = TL_TEXT("Battery health");
    if (!percent) return {name, otherwise, RowStatus::unknown, 3};
    return {name, said("About {n}%", {{"n", *percent}}), batteryStatus(percent), 3};
}

ReportRow phone::cyclesRow(std::optional<int> cycles, int usual, const QString& otherwise) {
    const QString name = TL_TEXT("Charge cycles");
    if (!cycles) return {name, otherwise, RowStatus::unknown, 2};
    return {name, QString::number(*cycles), *cycles <= usual ? RowStatus::normal : RowStatus::attention, 2};
}

ReportRow phone::freeSpaceRow(qint64 free, qint64 total) {
    // The status goes by the exact part and the text by a rounded one: 9.6% is shown as 10% and
    // still asks for attention. The total must not be zero.
    const double part = double(free) / double(total);
    return {TL_TEXT("Free space"), said("{size} ({n}%)", {{"size", fmtBytes(free)}, {"n", std::round(100 * part)}}),
            part >= 0.1 ? RowStatus::normal : RowStatus::attention, 1};
}

void phone::throwUnplugged() { throw ShopError(tr("The phone was unplugged while it was read. Connect it and try again.")); }

ReportSection phone::partsSection(const QString& unlocking, const QString& howToCheck) {
    ReportSection section{TL_TEXT("Parts (confirm on device)"), {}};
    const QString mainboard = TL_TEXT("Mainboard");
    // Each row starts as unknown, so verdict() counts it among the items to confirm until someone
    // sets its status.
    for (const QString& part : {QString(TL_TEXT("Display")), QString(TL_TEXT("Battery")), QString(TL_TEXT("Rear camera")),
                                QString(TL_TEXT("Front camera")), unlocking, mainboard})
        section.rows << ReportRow{part, howToCheck, RowStatus::unknown, part == mainboard ? 3 : 2, true};
    return section;
}
