#pragma once
#include "ui/kit/kit.h"

/// What can be done with a booked visit.
namespace ui {

/// The customer is here: opens the visit's job, which is the given one unless it has another. None: starts one.
Task<> arriveForAppointment(Caller from, QString appointmentId, QString jobId = {});
/// Offers the reminder text, to be sent or copied.
Task<> remindAppointment(Caller from, QString appointmentId);
Task<> askToCancelAppointment(Caller from, QString appointmentId);

}  // namespace ui
