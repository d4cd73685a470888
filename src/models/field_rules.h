#pragma once
#include <QString>
#include <functional>
#include <string_view>
#include <vector>

// What a record's field is subject to, beside its name in the JSON. Each record tells it once, in its codec; merging,
// anonymising, backups and the clearing away of media files ask there.
namespace FieldRule {

enum Rule : unsigned {
    Always = 0,
    // In the JSON.
    OmitDefault = 1 << 0,  ///< left out while it is what `blank` has
    NullEmpty = 1 << 1,    ///< an empty text is written as null
    OwnId = 1 << 2,        ///< the record's id: an empty one becomes a new id
    StoredId = 1 << 3,     ///< the same, but an empty id in the file stays
    Sorted = 1 << 4,       ///< a set of texts, written in text order
    Secret = 1 << 5,       ///< written empty when secrets are off
    BuiltInName = 1 << 6,  ///< such as a way to pay, read as its English name
    // Of the shop.
    Media = 1 << 7,     ///< names a media file, or a list whose elements do
    Personal = 1 << 8,  ///< goes when the customer is anonymised
    Mentions = 1 << 9,  ///< people write here, and may name a customer; or a list whose elements hold such a text
    OwnPc = 1 << 10,    ///< belongs to this PC, and stays when another one's record arrives
    // When two PCs changed the record apart from each other. Else the newer value wins.
    AddsUp = 1 << 11,     ///< an amount that every PC moves by steps
    KeepsBoth = 1 << 12,  ///< a text: what each side added stays
    FirstWins = 1 << 13,  ///< whoever came first to the main computer has it
    AsStatus = 1 << 14,   ///< means something only beside the status, and comes from the side from which that comes
    // Elements of a list are known by their id, or by what has one of these, however else they change.
    ElementKey = 1 << 15,
    LooseKey = 1 << 16,  ///< two PCs that each added an element with the same one mean two
    // Papers of before go on saying what it was (models/former_field.h). Those of a job show different fields.
    OnReceipt = 1 << 17,
    OnQuote = 1 << 18,
    OnForm = 1 << 19,  ///< the European repair information form
    OnInvoice = 1 << 20,
    OnPapers = OnReceipt | OnQuote | OnForm | OnInvoice,
    // Of a job. These change together, whatever two PCs did to it (link/job_merge.h).
    Billed = 1 << 21,  ///< an invoice stands on it: only a credit note changes it
    Answer = 1 << 22,  ///< changes with what the customer says to the quote
    Names = 1 << 23,   ///< says who bills or is billed: what is put right on an invoice, and never an amount
};

}  // namespace FieldRule

/// A field as those see it who handle a record as JSON.
struct FieldInfo {
    std::string_view key;
    unsigned rules;
    const std::vector<FieldInfo>& (*elements)();  ///< of a list of records; nullptr: it is none
};
using FieldInfos = std::vector<FieldInfo>;
