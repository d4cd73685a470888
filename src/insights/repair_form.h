#pragma once
#include <QList>
#include <QString>
#include <optional>

#include "util/date_time.h"

struct AppSettings;
struct Device;
struct Job;

/// One numbered statement of the European Repair Information Form.
struct RepairFormRow {
    QString key;     ///< stays the same: "b.phone"
    QString number;  ///< printed before the label
    QString label;
    QString value;         ///< one statement a line
    bool missing = false;  ///< the form may not be given without it
};

/// The form of one job, in the active language: a binding quote that holds for at least 30 days.
/// The printed form, the job page and the giving of the form all read this.
struct RepairFormData {
    DateTime issued;      ///< a day; today while the form was not given as it stands
    DateTime validUntil;  ///< the last day
    QString customerName;
    QList<RepairFormRow> repairerRows, serviceRows;

    QList<RepairFormRow> rows() const { return repairerRows + serviceRows; }
    QStringList missing() const;  ///< the labels of what is still to fill in
};

/// Only shops in the EU and the EEA give it.
bool offersRepairForm(const AppSettings& settings);

/// A validity in days as the form keeps it: never shorter than the law asks.
int formValidity(int days);

RepairFormData repairFormData(const Job& job, const AppSettings& settings, const QString& customerName, const Device* device);
/// The sentence that closes the form.
QString repairFormNotice(const AppSettings& settings, const RepairFormData& form);

/// The days until the device is promised, at least one; none without a promise.
std::optional<int> formDaysFromPromise(const Job& job);
/// Fills in what the job tells already.
void prefillRepairForm(Job& job);
