#include "link/job_merge.h"

#include <algorithm>
#include <functional>

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/json_read.h"
#include "models/money.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

namespace {

template <class T>
json::value jsonOf(const T& record) {
    JsonWriter out;
    toJson(out, record);
    return parseJson(std::string_view(out.take()));
}

QList<LineItem> without(QList<LineItem> lines, const QList<LineItem>& gone) {
    for (const LineItem& line : gone) lines.removeOne(line);
    return lines;
}

/// What people did to a job's lines since, whether the customer declined them or not.
struct LineChanges {
    LineChanges(const Job& before, const Job& now) {
        const QList<LineItem> old = before.lineItems + before.declinedLines, all = now.lineItems + now.declinedLines;
        added = without(all, old);
        removed = without(old, all);
    }
    QList<LineItem> added, removed;
};

/// The job as if nobody had noted an answer or called it off since. Its log still tells so.
Job withoutAnswer(const Job& before, Job job) {
    LineChanges lines(before, job);
    for (QList<LineItem>* changed : {&lines.added, &lines.removed}) changed->removeIf(std::mem_fn(&LineItem::isDiagnosisFee));
    job.takeFields(FieldRule::Answer, before);
    job.lineItems = without(before.lineItems, lines.removed) + lines.added;
    return job;
}

bool movesLines(const Job& before, const Job& job) { return job.declinedLines != before.declinedLines; }
bool hasAnswer(const Job& before, const Job& job) { return movesLines(before, job) || (job.approved && !before.approved); }
bool becomes(JobStatus status, const Job& before, const Job& job) { return job.status == status && before.status != status; }

/// Whether the job's invoice stands. The other side may have credited it, also under its temporary number.
bool isBilled(const Job& job, const Job& other) {
    const auto isIt = [&](const CreditedInvoice& credited) {
        return credited.number == job.invoiceNumber || credited.date == job.invoiceDate;
    };
    return !job.invoiceNumber.isEmpty() && std::ranges::none_of(other.creditedInvoices, isIt);
}

/// Whether the other side did what can't be with a job that is billed, or handed over by now.
bool contradicts(const Job& before, const Job& billed, const Job& other) {
    return movesLines(before, other) || becomes(JobStatus::cancelled, before, other) ||
           (becomes(JobStatus::collected, before, billed) && other.status != JobStatus::collected);
}

QString lineText(const LineItem& line) {
    const QString count = line.qty == 1 ? QString() : fmtNum(line.qty) + " × ";
    return count + line.description + " " + fmtMoney(line.qty * line.unitPrice);
}

}  // namespace

JobMerge::JobMerge(const json::object* before, Side theirs, Side main)
    : m_theirs(std::move(theirs)),
      m_main(std::move(main)),
      m_billed(isBilled(m_main.job, m_theirs.job)   ? &m_main
               : isBilled(m_theirs.job, m_main.job) ? &m_theirs
                                                    : nullptr),
      m_other((m_billed ? m_billed == &m_main : m_main.version.at >= m_theirs.version.at) ? m_theirs : m_main) {
    if (!before) return;
    m_before = Job::fromJson(*before);
    const auto both = [&](auto did) { return did(*m_before, m_theirs.job) && did(*m_before, m_main.job); };
    const bool areTwoAnswers = both(hasAnswer) && !both(std::not_fn(movesLines));
    if (m_billed ? contradicts(*m_before, m_billed->job, m_other.job) : areTwoAnswers)
        m_other.json = jsonOf(withoutAnswer(*m_before, m_other.job)).as_object();
}

void JobMerge::settle(json::object& merged) const {
    chargeShippingOnce(merged);
    keepInvoice(merged);
    if (m_billed) noteWishes(merged);
    keepPapers(merged);
    notePrice(merged);
    keepTakenBack(merged);
}

/// One side handed it over for nothing, and the other gave it a price: nobody has paid that. Whatever else became of the job,
/// such as an invoice, ends it as on one PC.
void JobMerge::notePrice(json::object& merged) const {
    Job job = Job::fromJson(merged);
    if (!job.isUnbilled() || !isOwed(job.lineSum())) return void(merged.stable_erase("pricedAt"));
    const auto wasFree = [](const Side& side) { return side.job.isUnbilled() && !isOwed(side.job.lineSum()); };
    if (job.pricedAt || !(wasFree(m_theirs) || wasFree(m_main))) return;
    job.pricedAt = std::max(m_theirs.version.at, m_main.version.at);
    merged["pricedAt"] = jsonOf(job).as_object().at("pricedAt");
}

/// One side took a payment back by an entry of today, as its day was closed, and the other, which didn't know that, deleted it.
void JobMerge::keepTakenBack(json::object& merged) const {
    const Job job = Job::fromJson(merged);
    for (const Side* side : {&m_theirs, &m_main})
        for (const Payment& payment : side->job.payments)
            if (job.returnOf(payment) && !job.payment(payment.id)) merged["payments"].as_array().push_back(jsonOf(payment));
}

/// What one side signed, sent or gave out goes on saying what stood there.
void JobMerge::keepPapers(json::object& merged) const {
    Job job = Job::fromJson(merged);
    job.keepFormer(job);  // without what no paper says any more: the next one may say it again
    QList<FormerField> known = job.former;
    for (const Side* side : {&m_theirs, &m_main}) job.keepFormer(side->job);
    json::array former;
    for (FormerField& field : job.former) {  // every PC comes to the same moments
        const auto isIt = [&](const FormerField& other) { return other.field == field.field && other.was == field.was; };
        const auto same = std::ranges::find_if(known, isIt);
        const bool isKnown = same != known.end();
        field.until = isKnown ? known.takeAt(same - known.begin()).until : std::max(m_theirs.version.at, m_main.version.at);
        former.push_back(jsonOf(field));
    }
    former.empty() ? void(merged.stable_erase("former")) : void(merged["former"] = std::move(former));
}

/// Two people may have noted that the device goes back by post.
void JobMerge::chargeShippingOnce(json::object& merged) const {
    const auto charges = [](const Job& job) { return std::ranges::count_if(job.lineItems, &LineItem::isReturnShipping); };
    if (charges(m_theirs.job) != 1 || charges(m_main.job) != 1) return;
    json::array& lines = merged["lineItems"].as_array();
    const auto isCharge = [](const json::value& line) { return LineItem::fromJson(line.as_object()).isReturnShipping(); };
    const auto first = std::ranges::find_if(lines, isCharge);
    if (first == lines.end()) return;
    const auto second = std::find_if(first + 1, lines.end(), isCharge);
    if (second != lines.end()) lines.erase(second);
}

void JobMerge::keepInvoice(json::object& merged) const {
    if (!m_billed) {
        for (const char* field : {"invoiceNumber", "invoiceDate"})
            if (json::value* value = merged.if_contains(field)) *value = nullptr;
        return;
    }
    for (const FieldInfo& field : Job::fieldInfos()) {
        if (!(field.rules & FieldRule::Billed)) continue;
        if (const json::value* value = m_billed->json.if_contains(field.key))
            merged[field.key] = *value;
        else
            merged.stable_erase(field.key);
    }
}

void JobMerge::noteWishes(json::object& merged) const {
    const QStringList wishes = this->wishes();
    if (wishes.isEmpty()) return;
    const NoteEntry note{.at = std::max(m_theirs.version.at, m_main.version.at),
                         .author = m_other.version.by,
                         .text = tr("Too late for invoice {number}: {changes}",
                                    {{"number", m_billed->job.invoiceNumber}, {"changes", wishes.join(", ")}}),
                         .system = true};
    const auto isIt = [&](const NoteEntry& other) { return other.author == note.author && other.text == note.text; };
    const QList<NoteEntry> notes = Job::fromJson(merged).notes;
    if (std::ranges::none_of(notes, isIt)) merged["notes"].as_array().push_back(jsonOf(note));
}

/// What the other side did to the job that its invoice doesn't have.
QStringList JobMerge::wishes() const {
    const Job &billed = m_billed->job, &other = m_other.job, &before = m_before ? *m_before : billed;
    const LineChanges lines(before, other);
    QStringList wishes;
    for (const LineItem& line : without(lines.added, billed.lineItems)) wishes << "+ " + lineText(line);
    for (const LineItem& line : lines.removed)
        if (m_before && billed.lineItems.contains(line)) wishes << "− " + lineText(line);
    if (other.taxRate && other.taxRate != before.taxRate && other.taxRate != billed.taxRate) wishes << fmtTax(*other.taxRate);
    if (movesLines(before, other))
        wishes << (other.declinedLines.size() > before.declinedLines.size() ? tr("Customer said no") : tr("Quote again"));
    if (becomes(JobStatus::cancelled, before, other)) wishes << label(JobStatus::cancelled);
    return wishes;
}
