#pragma once
#include "models/enums.h"
#include "models/former_field.h"
#include "models/record_json.h"
#include "util/date_time.h"
#include "util/ids.h"

struct Device {
    QString id = newId();
    QString customerId;
    DeviceType type = DeviceType::laptop;
    QString brand;
    QString model;
    QString serial;
    QString assetTag;
    DeviceOs os = DeviceOs::none;
    QString osVersion;
    QString notes;
    DateTime createdAt = DateTime::now();
    QList<FormerField> former;

    QString title() const;  ///< brand and model, else what kind of device it is
    /// By which it is found: its serial number, and the IMEI that the program noted when the serial number took its place.
    QStringList numbers() const;
    /// What no other device has: its IMEI, or with its model a serial number that can't be the model's.
    QStringList ownKeys() const;
    bool isSameAs(const Device& other) const;  ///< both are records of one device

    TL_ON_PAPERS(Device);
    TL_RECORD(Device);
};

/// By this serial numbers are compared; empty for what is no real serial number, as in "To be filled by O.E.M.".
QString serialKey(const QString& typed);

/// "iOS 26"; a version that names its system already stands alone.
QString systemText(DeviceOs os, const QString& version);

TL_RECORD_WRITER(Device);
