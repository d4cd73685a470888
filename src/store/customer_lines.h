#pragma once
#include "l10n/l10n.h"

/// What the log says of customers. Whoever is forgotten is sought in these lines, and in no others.
namespace customer_lines {

inline constexpr const char *deleted = TL_TEXT("Customer {name} deleted"),
                            *booked = TL_TEXT("Appointment booked for {name} at {time}"),
                            *cancelled = TL_TEXT("Appointment for {name} at {time} cancelled"),
                            *checkedIn = TL_TEXT("{name} checked in at the counter tablet"),
                            *soldDevice = TL_TEXT("Bought in {device} from {name}: {amount}"),
                            *redeemedPoints = TL_TEXT("{points} points turned into {amount} credit for {name}"),
                            *paidWithCredit = TL_TEXT("Counter sale {number}: {amount} from the credit of {name}"),
                            *overdrewCredit = TL_TEXT("{name} spent {amount} more credit than there was"),
                            *overdrewPoints = TL_TEXT("{name} spent {points} more points than there were"),
                            *cameBack = TL_TEXT("Customer {name} was deleted and is back: {pc} had still worked with them");
inline constexpr const char* all[] = {deleted,        booked,         cancelled,      checkedIn,      soldDevice,
                                      redeemedPoints, paidWithCredit, overdrewCredit, overdrewPoints, cameBack};

}  // namespace customer_lines
