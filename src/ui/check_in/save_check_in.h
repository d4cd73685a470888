#pragma once
#include "ui/check_in/check_in_form.h"

namespace ui {

/// Makes the customer, the device and the job, and returns the job's id. What was made is noted
/// in the form: after a failure the next call goes on with it instead of making it again.
QString saveCheckIn(CheckInForm& form, bool isSigned);

/// Puts the photos and the signature, if there is one, on the job; false when any of it could not be stored.
Task<bool> saveCheckInMedia(QString jobId, QList<CheckInPhoto> photos, QByteArray signature);

}  // namespace ui
