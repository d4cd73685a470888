#pragma once
#include "ui/kit/kit.h"

/// What can be done with a booked visit.
namespace ui {

/// The customer is here: opens the visit's job, or starts one.
Task<> arriveForAppointment(QWidget* from, QString appointmentId);
/// Offers the reminder text, to be sent or copied.
Task<> remindAppointment(QWidget* from, QString appointmentId);
Task<> askToCancelAppointment(QWidget* from, QString appointmentId);

}  // namespace ui
