#pragma once
#include <optional>

#include "models/ordered_map.h"
#include "models/record_json.h"
#include "util/date_time.h"
#include "util/ids.h"

struct AppSettings;  // models/settings.h

/// What closing the day at the counter leaves behind.
struct CashUp {
    QString id = newId();
    DateTime day = DateTime::now();  ///< midnight at its start
    DateTime at = DateTime::now();
    OrderedMap<double> byMethod;
    std::optional<DateTime> lateSince;  ///< when an earlier day was closed: what moved later on that day counts in this one
    OrderedMap<double> late;            ///< that part of `byMethod`
    double expectedCash = 0;
    std::optional<double> countedCash;  ///< none when nobody counted
    double cashFloat = 0;
    int salesCount = 0;
    int paymentsCount = 0;
    double paidOut = 0;
    QString by;
    QString note;

    double total() const;

    TL_RECORD(CashUp);
};

TL_RECORD_WRITER(CashUp);

/// Names the money that moved after the closing of an earlier day, by way to pay; empty: none.
QString lateLabel(std::optional<DateTime> since, const OrderedMap<double>& late, const AppSettings& settings);

/// What the purchases of a day did to the drawer. In sum suppliers may have given money back.
QString purchasesLabel(double paidOut);
