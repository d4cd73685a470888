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

TL_RECORD_WRITER(Customer);
