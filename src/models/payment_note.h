#pragma once
#include "models/job_parts.h"
#include "models/settings.h"

/// Whoever reads a gift card's whole code can pay with it: screens, papers and logs show its end.
inline QString endOfCode(const QString& code) { return QStringLiteral("…") + code.right(4); }

/// A payment's note as it is shown. That of one by gift card is the card's code.
inline QString shownNote(const Payment& payment, const AppSettings& settings) {
    const bool isByCard = settings.methodKey(payment.method) == settings.methodKey(QStringLiteral("Gift card"));
    return isByCard && !payment.note.isEmpty() ? endOfCode(payment.note) : payment.note;
}
