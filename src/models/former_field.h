#pragma once
#include "models/record_json.h"
#include "util/date_time.h"

/// What a field said until it was changed. Papers that were signed, sent or issued before go on saying so:
///
///     const Customer asInvoiced = customer.asOf(invoice.date);
///
/// A record keeps it only of fields that a paper shows (FieldRule::OnPapers), and only once they change.
struct FormerField {
    DateTime until;
    QString field;  ///< its name in the JSON
    QString was;    ///< a text as it stood, all else as JSON

    TL_RECORD(FormerField);
};

TL_RECORD_WRITER(FormerField);

/// What a record with `QList<FormerField> former` can tell.
#define TL_ON_PAPERS(T)                                                                          \
    T asOf(DateTime at) const; /* as papers of that moment say it */                             \
    /* When it last changed what these say, or this one field; none: they say the same today. */ \
    std::optional<DateTime> changedSince(DateTime at, std::string_view field = {}) const;        \
    void keepFormer(const T& before) /* after an edit */
