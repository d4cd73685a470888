#pragma once
#include "ui/kit/kit.h"

/// What can be done with a booked visit.
namespace ui {

/// The customer is here: opens the visit's job, or starts one.
Task<> arriveForAppointment(Caller from, QString appointmentId);
/// Offers the reminder text, to be sent or copied.
Task<> remindAppointment(Caller from, QString appointmentId);
Task<> askToCancelAppointment(Caller from, QString appointmentId);

}  // namespace ui
