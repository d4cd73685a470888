#pragma once
#include "models/invoice.h"
#include "models/job_parts.h"
#include "models/settings.h"
#include "util/ids.h"

// A payment by gift card has the card's code for its note.

/// Whoever reads a gift card's whole code can pay with it: screens, papers and logs show its end.
inline QString endOfCode(const QString& code) { return QStringLiteral("…") + code.right(4); }

inline bool isByGiftCard(const QString& method, const AppSettings& settings) {
    return settings.methodKey(method) == settings.methodKey(QStringLiteral("Gift card"));
}
inline bool isPaidWith(const GiftCard& card, const Payment& payment, const AppSettings& settings) {
    return !payment.note.isEmpty() && plainCode(payment.note) == plainCode(card.code) && isByGiftCard(payment.method, settings);
}

/// A payment's note as it is shown.
inline QString shownNote(const Payment& payment, const AppSettings& settings) {
    return !payment.note.isEmpty() && isByGiftCard(payment.method, settings) ? endOfCode(payment.note) : payment.note;
}
