#pragma once
#include "models/enums.h"
#include "models/former_field.h"
#include "models/record_json.h"
#include "util/date_time.h"
#include "util/ids.h"

struct Customer {
    QString id = newId();
    CustomerKind kind = CustomerKind::private_;
    QString name;
    QString contactPerson;
    QString registrationNo;
    QString email;
    QString phone;
    QString address;
    QString notes;
    QString language;  ///< of this customer's documents; empty follows the shop
    QString ean;
    bool anonymised = false;
    double credit = 0;  ///< store credit
    double points = 0;  ///< loyalty points
    DateTime createdAt = DateTime::now();
    QList<FormerField> former;

    QString initials() const;
    QString firstName() const;  ///< to greet with: of the person, or the whole name of a business without a contact

    TL_ON_PAPERS(Customer);
    TL_RECORD(Customer);
};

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
    /// By which it is known: its serial number, and the IMEI that a phone on the cable leaves in the notes.
    QStringList numbers() const;

    TL_ON_PAPERS(Device);
    TL_RECORD(Device);
};

/// By this devices are known again; empty for what is no real serial number, as in "To be filled by O.E.M.".
QString serialKey(const QString& typed);

/// "iOS 26"; a version that names its system already stands alone.
QString systemText(DeviceOs os, const QString& version);

TL_RECORD_WRITER(Customer);
TL_RECORD_WRITER(Device);
