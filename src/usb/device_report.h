#pragma once
#include "models/device.h"
#include "models/job_parts.h"

/// How a line of a phone's report reads.
enum class RowStatus { normal, attention, fail, unknown, info };
QString label(RowStatus status);  ///< English source text; empty for info

struct ReportRow {
    QString label;  ///< English source text
    QString value;  ///< in English, as scanText() reads it
    RowStatus status = RowStatus::info;
    int weight = 2;         ///< in the health score
    bool editable = false;  ///< the technician confirms it
};

struct ReportSection {
    QString title;  ///< English source text
    QList<ReportRow> rows;
};

/// What was read from one phone or tablet over USB.
struct DeviceReport {
    QString platform;  ///< "Android" or "iOS"
    QString deviceId;  ///< by which the tools name it
    QString model, brand;
    DeviceType type = DeviceType::phone;
    DeviceOs os = DeviceOs::none;
    QString osVersion, serial, imei, capacity;
    std::optional<int> batteryHealth, cycles;  ///< percent, and how often it was charged
    QList<ReportSection> sections;
    DateTime time = DateTime::now();

    QList<ReportRow> rows() const;
    int count(RowStatus status) const;
    int problems() const { return count(RowStatus::fail); }
    int attention() const { return count(RowStatus::attention); }
    RowStatus worst() const;   ///< problem, attention or normal
    QString verdict() const;   ///< one translated line
    QString fileStem() const;  ///< "iPhone-13_F2LXXXX_20261225-0905"
    OrderedMap<QString> profile() const;
    QList<CheckResult> toChecks() const;
    ScanResult toScan() const;
};

/// A phone that is plugged in.
struct UsbDevice {
    QString os;  ///< "Android" or "iOS"
    QString id;  ///< empty: it cannot be read
    QString name;
    QString state;  ///< ready, pair, unauthorized or offline
    QString hint;   ///< what the user should do, translated
    bool operator==(const UsbDevice&) const = default;
};

/// What the readers of both systems have in common.
namespace phone {

/// The sizes that storage and memory are sold as: 110 GB left for data are a phone of "128 GB".
QString storageSize(qint64 bytes);
QString memorySize(qint64 bytes);
/// How much of its design capacity a battery still holds, in percent; none when the numbers cannot be true.
std::optional<int> health(std::optional<qint64> full, std::optional<qint64> design);
RowStatus batteryStatus(std::optional<int> health);
/// The row that says so. A fresh battery may hold more than it was designed for.
ReportRow healthRow(std::optional<int> percent, const QString& otherwise);
ReportRow cyclesRow(std::optional<int> cycles, int usual, const QString& otherwise);
ReportRow freeSpaceRow(qint64 free, qint64 total);
/// What such a phone left unanswered says nothing of it: there is no report.
[[noreturn]] void throwUnplugged();
ReportSection partsSection(const QString& unlocking, const QString& howToCheck);

}  // namespace phone
