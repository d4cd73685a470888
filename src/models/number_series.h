#pragma once
#include <algorithm>
#include <array>
#include <span>

#include "l10n/l10n.h"
#include "models/settings.h"

/// The series of document numbers.
enum class NumberKind { job, invoice, receipt, creditNote, order };

struct NumberSeries {
    QString AppSettings::*prefix;  ///< none: nobody sets it, and it is always `fixedPrefix`
    qint64 AppSettings::*next;
    int digits;            ///< at least
    const char* nextName;  ///< what the owner sets; none: nobody sets it
    const char* fixedPrefix = "";

    QString prefixIn(const AppSettings& settings) const { return prefix ? (settings.*prefix).trimmed() : fixedPrefix; }
};

/// By kind.
inline constexpr NumberSeries numberSeries[] = {
    {&AppSettings::jobPrefix, &AppSettings::nextJobNumber, 4, TL_TEXT("Next job number")},
    {&AppSettings::invoicePrefix, &AppSettings::nextInvoiceNumber, 4, TL_TEXT("Next invoice number")},
    {&AppSettings::receiptPrefix, &AppSettings::nextReceiptNumber, 5, TL_TEXT("Next receipt number")},
    {&AppSettings::creditNotePrefix, &AppSettings::nextCreditNoteNumber, 4, TL_TEXT("Next credit note number")},
    {nullptr, &AppSettings::nextOrderNumber, 4, nullptr, "PO"},
};

/// The next number of every series.
using Counters = std::array<qint64, std::size(numberSeries)>;
inline Counters countersOf(const AppSettings& settings) {
    Counters next{};
    std::ranges::transform(numberSeries, next.begin(), [&](const NumberSeries& series) { return settings.*series.next; });
    return next;
}
/// Counts the numbers before these as given out, too. Another version may know fewer series, or more.
inline void raiseCounters(AppSettings& settings, std::span<const qint64> next) {
    for (size_t i = 0; i < std::min(next.size(), std::size(numberSeries)); ++i) {
        qint64& counter = settings.*numberSeries[i].next;
        counter = std::max(counter, next[i]);
    }
}
