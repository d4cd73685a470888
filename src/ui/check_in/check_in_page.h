#pragma once
#include "ui/kit/kit.h"

/// The page on which a device is taken in for repair.
namespace ui {

/// A finished check-in.
struct CheckInResult {
    QString jobId;
    bool print = true;  ///< the user wants the receipt and the label
};

/// Opens the page until it is left; none when no job was made. A customer or device
/// that is known already is chosen from the start, empty ids are not; a booked visit gives its reason and gets the job.
/// Without any of them, what is typed is kept as a draft for the next time.
Task<std::optional<CheckInResult>> showCheckIn(Caller from, QString customerId, QString deviceId, QString appointmentId = {});

/// Prints the new job's receipt and then its label.
Task<> printCheckIn(Caller from, QString jobId);

}  // namespace ui
