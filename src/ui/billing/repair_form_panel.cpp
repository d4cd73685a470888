/*
 * Edits the details of a job's EU repair information form and lets the user mark it as given or
 * give it as a quote. Each text field is bound to the job by its id, and the number fields bring
 * their own pair of functions: one turns the stored value into text, the other parses what was
 * typed back into the job. There is no save step in this panel. build() reads the job anew each
 * time and chooses hints, price fields and buttons by its state.
 */
#include "insights/repair_form.h"
#include "models/format.h"
#include "reports/job_documents.h"
#include "ui/billing/billing.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/live_text.h"
#include "ui/shared/shop.h"
#include "util/numbers.h"

namespace ui {
namespace {

/// A number from the user; none for a text that holds no digit at all.
std::optional<double> typedNumber(const QString& text) {
    // Keeps "nothing entered" apart from zero: an empty text or a lone "-" gives none, while "0"
    // gives 0. The optional fields of the job depend on that difference.
    if (std::ranges::none_of(text, [](QChar c) { return c.isDigit(); })) return {};
    return parseNum(text);
}

// Rounds before converting, so 2.6 days become 3.
int wholeDays(double days) { return toInt(roundTo(days, 0)); }

class RepairFormPanel : public ShopScreen {
public:
    // In each pair the first function reads and the second writes. An unset number reads as empty
    // text, so the field looks blank and doesn't show a 0 nobody entered.
    explicit RepairFormPanel(const QString& jobId)
        : m_jobId(jobId),
          m_days(this, numberOf(
                           jobId, [](const Job& job) { return job.formDays ? QString::number(*job.formDays) : QString(); },
                           [](Job& job, const QString& text) {
                               // Clearing the field removes the stored number of days; it doesn't
                               // set it to 0.
                               const std::optional<double> days = typedNumber(text);
                               job.formDays = days ? std::optional(wholeDays(*days)) : std::nullopt;
                           })),
          m_validity(this, numberOf(
                               jobId, [](const Job& job) { return QString::number(job.formValidityDays); },
                               [](Job& job, const QString& text) {
                                   // Validity has no unset state, so the text is parsed directly.
                                   // formValidity() has the last word on the number, which may
                                   // therefore differ from what was typed.
                                   job.formValidityDays = formValidity(wholeDays(parseNum(text)));
                               })),
          m_maxPrice(this,
                     numberOf(
                         jobId, [](const Job& job) { return job.formMaxPrice ? fmtNum(*job.formMaxPrice) : QString(); },
                         [](Job& job, const QString& text) {
                             // An emptied field means no maximum price, which is not the same as a
                             // maximum of 0. Other input is kept to two decimals: 149.999 is
                             // stored as 150.
                             const std::optional<double> price = typedNumber(text);
                             job.formMaxPrice = price ? std::optional(round2(*price)) : std::nullopt;
                         })),
          m_replacementCost(
              this,
              numberOf(
                  jobId,
                  [](const Job& job) { return job.formReplacementCost > 0 ? fmtNum(job.formReplacementCost) : QString(); },
                  [](Job& job, const QString& text) { job.formReplacementCost = round2(parseNum(text)); })),
          m_priceMethod(this, textOf(jobId, &Job::formPriceMethod)),
          m_ancillary(this, textOf(jobId, &Job::formAncillary)),
          m_additional(this, textOf(jobId, &Job::formAdditional)) {}

protected:
    View build() override;

private:
    View price();
    View replacement(const Job& job);
    void markGiven();

    // Only the id is kept; build() fetches the job itself, so no pointer is held between two
    // builds.
    const QString m_jobId;
    LiveText m_days, m_validity, m_maxPrice, m_replacementCost;
    LiveText m_priceMethod, m_ancillary, m_additional;
};

View RepairFormPanel::build() {
    const Job* job = store().job(m_jobId);
    // The job can be gone by the time of a rebuild; the panel is then empty.
    if (!job) return {};
    const RepairFormData form = repairFormOf(*job);
    const QStringList missing = form.missing();
    const QString from = fmtDate(form.issued), until = fmtDate(form.validUntil);

    // Without a quote the button gets an empty Action, so there is nothing for it to start. It is
    // offered at all only before the job is ready and while it isn't approved.
    const auto giveQuote = [&] {
        const auto give = [this] { return giveRepairForm(this, m_jobId); };
        return OutlinedButton{job->formIssuedAt ? tr("Give 30-day quote again") : tr("Give as 30-day quote"),
                              job->hasQuote() ? Action(give) : Action(), "euro"};
    };
    const auto givenPill = [&] { return Pill{tr("Given {date}", {{"date", from}}), color::good}; };
    const auto warning = [&] {
        return Text{fillInText(missing), type::small.bold(), color::warn};
    };
    // Together with formIssuedAt this separates three states: never given, given and still
    // current, and given but changed since. The last one shows the warning, and the validity text
    // counts from today again.
    const bool isGiven = job->isFormCurrent();
    // Dereferences formIssuedAt, so it may run only under the check made where it is passed to
    // when(). That is why it is a function and not a finished Text.
    const auto changed = [&] {
        return Text{tr("Changed since it was given on {date}. The customer has to get the new one.",
                       {{"date", fmtDate(*job->formIssuedAt)}}),
                    type::small, color::warn};
    };
    // The price fields appear only while the job has no quote. Marking the form as given stays
    // possible in every status, unlike giving the quote.
    return Column{
        {SectionTitle{tr("Repair information form (EU)"), when(isGiven, givenPill)},
         Column{{
                    dim(tr("Issue the EU Repair Information Form: a binding 30-day quote. It is your choice to offer it. "
                           "Once given it is free for the customer and its conditions hold for 30 calendar days.")),
                    when(job->formIssuedAt && !isGiven, changed),
                    Text{isGiven ? tr("Issued {from}, valid until {date}.", {{"from", from}, {"date", until}})
                                 : tr("Issued today, it is valid until {date}.", {{"date", until}}),
                         type::small},
                    when(!missing.isEmpty(), warning),
                    ResponsiveGrid{{Field{.value = &m_days, .label = tr("Days to complete"), .input = Input::Number},
                                    Field{.value = &m_validity,
                                          .label = tr("Valid for (days)"),
                                          .input = Input::Number,
                                          .help = tr("Minimum 30")}},
                                   180},
                    when(!job->hasQuote(), [this] { return price(); }),
                    replacement(*job),
                    Field{.value = &m_ancillary,
                          .label = tr("Extra services and their cost (removal, installation, transport…)"),
                          .lines = 2,
                          .help = tr("Leave empty for none")},
                    Field{.value = &m_additional,
                          .label = tr("Additional information (optional)"),
                          .lines = 2,
                          .help = tr("Anything else the customer should know before accepting")},
                    Wrap{{when(job->status < JobStatus::ready && !job->approved, giveQuote),
                          OutlinedButton{job->formIssuedAt ? tr("Given again today") : tr("Mark as given today"),
                                         [this] { markGiven(); }, "how_to_reg"}}},
                    documentCard(m_jobId, JobDoc::repairForm),
                },
                12}},
        0};
}

// Hiding these fields once there is a quote doesn't clear them here: the method and the maximum
// stay in the job.
View RepairFormPanel::price() {
    const AppSettings& settings = store().settings();
    return Column{
        {Field{.value = &m_priceMethod,
               .label = tr("How the price is calculated"),
               .help = tr("Only needed while there are no parts or labour lines, e.g. \"labour per hour plus parts\"")},
         Field{.value = &m_maxPrice,
               .label = tr("Maximum price incl. {tax} ({currency})",
                           {{"tax", settings.taxLabel()}, {"currency", settings.currency}}),
               .input = Input::Number}},
        12};
}

View RepairFormPanel::replacement(const Job& job) {
    const AppSettings& settings = store().settings();
    // Sets only the flag. A cost entered earlier is left alone, so switching the offer off and on
    // again brings it back. The inner job is the editable one from the store, not the const
    // parameter.
    const auto offer = [this](bool on) { store().editJob(m_jobId, [on](Job& job) { job.formReplacement = on; }); };
    const auto cost = [&] {
        // A stored cost of 0 is shown as an empty field, which matches the "empty = free" in the
        // label.
        return Field{.value = &m_replacementCost,
                     .label = tr("Cost of replacement incl. {tax} ({currency}, empty = free)",
                                 {{"tax", settings.taxLabel()}, {"currency", settings.currency}}),
                     .input = Input::Number};
    };
    return Column{
        {Switch{tr("Temporary replacement device offered"), job.formReplacement, offer}, when(job.formReplacement, cost)},
        12};
}

void RepairFormPanel::markGiven() {
    // Giving the form again overwrites the earlier time, so the job holds only the latest one. The
    // notes add up instead, one for each time it was marked.
    store().editJob(m_jobId, [](Job& job) { job.formIssuedAt = DateTime::now(); });
    store().addNote(m_jobId, tr("European Repair Information Form given to the customer"));
}

}  // namespace

// The panel binds its id and its fields once, in the constructor. The job id in the key keeps the
// panels of different jobs apart, so that one job's fields aren't carried over to another.
View repairFormPanel(const QString& jobId) { return part<RepairFormPanel>(jobId).key("form " + jobId); }

}  // namespace ui
