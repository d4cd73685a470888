#pragma once
#include "ui/check_in/check_in_form.h"

namespace ui {

/// What the form describes, or chose.
struct CheckInRecords {
    Customer customer;
    Device device;
    Job job;
};
CheckInRecords describedRecords(const CheckInForm& form, const QStringList& acceptedTerms);

/// Makes the job, with its customer and device where they are new, and returns its id. The form then
/// goes on showing them as chosen.
QString saveCheckIn(CheckInForm& form, const QStringList& acceptedTerms);

/// Puts the photos and the signature, if there is one, on the job; false when any of it could not be stored.
Task<bool> saveCheckInMedia(QString jobId, QList<CheckInPhoto> photos, QByteArray signature);

}  // namespace ui
