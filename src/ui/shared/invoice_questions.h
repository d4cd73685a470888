#pragma once
#include "ui/kit/kit.h"

/// What an invoice lacks, asked for before it is made. False when the user thought better of it.
namespace ui {

/// A company's invoice names its address.
Task<bool> askForAddress(Caller from, QString customerId);
/// An invoice that is paid later says how; asked until the shop's settings tell it.
Task<bool> askHowToBePaid(Caller from);

}  // namespace ui
