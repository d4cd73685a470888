#pragma once
#include "models/enums.h"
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

    QString initials() const;
    QString firstName() const;  ///< of the person to speak to: a business's contact, if it has one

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

    QString title() const;  ///< brand and model, else what kind of device it is

    TL_RECORD(Device);
};

/// "iOS 26"; a version that names its system already stands alone.
QString systemText(DeviceOs os, const QString& version);

TL_RECORD_WRITER(Customer);
TL_RECORD_WRITER(Device);
