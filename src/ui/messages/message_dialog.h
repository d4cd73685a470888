#pragma once
#include "models/enums.h"
#include "ui/kit/kit.h"

/// Messages to a job's customer. What went out is noted on the job.
namespace ui {

/// The dialog in which a ready-made message is edited and sent.
Task<> showMessageDialog(QWidget* from, QString jobId, MessageKind kind = MessageKind::custom);

/// After something happened to a job: sends the message by itself when the shop
/// wants that for its kind, else offers it.
Task<> tellCustomer(QWidget* from, QString jobId, MessageKind kind);

/// Offers the message in a bar that stays until it is used or closed.
void offerMessage(QWidget* from, QString jobId, MessageKind kind);

}  // namespace ui
