#pragma once
#include <exception>

#include "models/enums.h"
#include "ui/kit/kit.h"

struct Job;  // models/job.h

/// What every screen uses beside the view kit, because it knows the shop's records.
namespace ui {

/// A sentence for the user about any error. Messages of the shop's own errors are passed on.
QString friendlyError(const std::exception& error);
QString friendlyError(const std::exception_ptr& error);
/// The same where a document could not be made, printed or shared.
QString documentError(const std::exception_ptr& error);

/// An offer about a record stays until it is used, closed or replaced, or until it no longer holds, whoever changed that; nor
/// does it outlive what people remember. Gives the message that is shown, or nullptr.
QWidget* offerWhile(const std::function<bool()>& holds, Caller from, Message offer);

/// The ways in which the shop takes money. Store credit and gift cards are paid with on their own way.
QStringList moneyMethods();
/// How the customer paid last, so that the money can go back the same way; empty: not with money.
QString lastMoneyMethod(const Job& job);

/// The letters in a person's badge: "Anna Maria Berg" is AB, "anna" is AN.
QString initialsOf(const QString& name);

/// The colour that marks a job's status, and that of a text on a tint of it.
QColor stageColor(JobStatus status);
QColor stageTextColor(JobStatus status);

}  // namespace ui
