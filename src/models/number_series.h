#pragma once
#include <array>

#include "l10n/l10n.h"
#include "models/settings.h"

/// The series of document numbers.
enum class NumberKind { job, invoice, receipt, creditNote, order };

struct NumberSeries {
    QString AppSettings::*prefix;  ///< none: it has always the same one
    qint64 AppSettings::*next;
    int digits;            ///< at least
    const char* nextName;  ///< what the owner sets; none: nobody sets it
};

/// By kind.
inline constexpr NumberSeries numberSeries[] = {
    {&AppSettings::jobPrefix, &AppSettings::nextJobNumber, 4, TL_TEXT("Next job number")},
    {&AppSettings::invoicePrefix, &AppSettings::nextInvoiceNumber, 4, TL_TEXT("Next invoice number")},
    {&AppSettings::receiptPrefix, &AppSettings::nextReceiptNumber, 5, TL_TEXT("Next receipt number")},
    {&AppSettings::creditNotePrefix, &AppSettings::nextCreditNoteNumber, 4, TL_TEXT("Next credit note number")},
    {nullptr, &AppSettings::nextOrderNumber, 4, nullptr},
};

/// The next number of every series.
inline constexpr auto numberCounters = [] {
    std::array<qint64 AppSettings::*, std::size(numberSeries)> counters{};
    for (size_t i = 0; i < counters.size(); ++i) counters[i] = numberSeries[i].next;
    return counters;
}();
