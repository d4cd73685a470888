#include "insights/repair_form.h"
#include "models/format.h"
#include "models/money.h"
#include "reports/job_documents.h"
#include "ui/billing/billing.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/papers.h"
#include "ui/shared/shop.h"
#include "util/numbers.h"

namespace ui {

RepairFormData repairFormOf(const Job& job) {
    const Customer* customer = store().customer(job.customerId);
    return repairFormData(job, store().settings(), customer ? customer->name : QString(), store().device(job.deviceId));
}

QString fillInText(const QStringList& fields) {
    return ::tr("Fill in before issuing: {fields}", {{"fields", fields.join(", ")}});
}

namespace {

/// Asks for what only the technician can tell; what else the form lacks is named.
class OpenFieldsDialog : public ScreenWith<bool> {
public:
    OpenFieldsDialog(const QString& jobId, const RepairFormData& form) : m_jobId(jobId) {
        for (const RepairFormRow& row : form.rows()) {
            if (!row.missing) continue;
            const auto field = std::ranges::find(m_fields, row.key, &OpenField::key);
            field == std::end(m_fields) ? void(m_elsewhere << row.label) : void(field->isOpen = true);
        }
        for (OpenField& field : m_fields) connect(&field.text, &TextValue::changed, this, &Screen::rebuild);
    }

protected:
    View build() override;

private:
    struct OpenField {
        const char *key, *label;
        bool isOpen = false;
        TextValue text{};
    };
    int days() const { return toInt(roundTo(parseNum(m_days.text.text()), 0)); }
    bool canGive() const;
    void give();

    const QString m_jobId;
    OpenField m_fields[3]{{"f", TL_TEXT("Days to complete")},
                          {"d.defect", TL_TEXT("Nature of the defect")},
                          {"d.repair", TL_TEXT("Type of repair suggested")}};
    OpenField &m_days = m_fields[0], &m_defect = m_fields[1], &m_repair = m_fields[2];
    QStringList m_elsewhere;  // in the settings, or on the device
};

View OpenFieldsDialog::build() {
    const auto field = [this](OpenField& open) {
        return when(open.isOpen, [&] {
            return Field{.value = &open.text,
                         .label = tr(open.label),
                         .input = &open == &m_days ? Input::Number : Input::Text,
                         .autofocus = &open == &m_days};
        });
    };
    const auto elsewhere = [this] {
        return Column{{Text{fillInText(m_elsewhere), type::body.bold()},
                       dim(tr("Shop details are under Settings, Your shop. The device is on the job."))},
                      4};
    };
    return DialogFrame{tr("30-day quote"),
                       Column{{Text{tr("The EU form needs a few more details before it can be given."), type::body, color::dim},
                               field(m_days), field(m_defect), field(m_repair), when(!m_elsewhere.isEmpty(), elsewhere)},
                              12},
                       {TextButton{tr("Cancel"), [this] { finish(false); }},
                        Button{tr("Give the 30-day quote"), canGive() ? Action([this] { give(); }) : Action()}},
                       420};
}

bool OpenFieldsDialog::canGive() const {
    const auto isFilled = [](const OpenField& field) { return !field.isOpen || !field.text.isBlank(); };
    return m_elsewhere.isEmpty() && (!m_days.isOpen || days() >= 1) && isFilled(m_defect) && isFilled(m_repair);
}

/// What somebody else filled in meanwhile stays.
void OpenFieldsDialog::give() {
    store().editJob(m_jobId, [this](Job& job) {
        if (m_days.isOpen && job.formDays.value_or(0) < 1) job.formDays = days();
        if (m_defect.isOpen && job.problem.trimmed().isEmpty()) job.problem = m_defect.text.trimmed();
        if (m_repair.isOpen && job.repairTitle.trimmed().isEmpty()) job.repairTitle = m_repair.text.trimmed();
    });
    finish(true);
}

}  // namespace

Task<bool> giveRepairForm(Caller from, QString jobId) {
    if (!store().job(jobId)) co_return false;
    store().editJob(jobId, prefillRepairForm);
    if (const RepairFormData form = repairFormOf(*store().job(jobId)); !form.missing().isEmpty()) {
        const std::optional<bool> filled = co_await showDialog<OpenFieldsDialog>(from, jobId, form);
        const Job* job = store().job(jobId);
        if (!filled.value_or(false) || !job) co_return false;
        if (const QStringList missing = repairFormOf(*job).missing(); !missing.isEmpty()) {
            snack(from, fillInText(missing));
            co_return false;
        }
    }

    Job given = *store().job(jobId);
    given.formIssuedAt = DateTime::now();
    if (!co_await printPaper(from, [given] { return JobDoc(JobDoc::repairForm).finish(store(), given); })) co_return false;
    const Job* job = store().job(jobId);
    if (!job || !sameMoney(job->total(store().settings()), given.total(store().settings()))) throw ChangedMeanwhile();
    store().editJob(jobId, [](Job& job) { job.formIssuedAt = DateTime::now(); });
    store().addNote(jobId, ::tr("30-day quote given as the European Repair Information Form, valid until {date}",
                                {{"date", fmtDate(repairFormOf(*store().job(jobId)).validUntil)}}));
    store().markQuoteSent(jobId);
    offerMessage(from, jobId, MessageKind::quote);
    co_return true;
}

}  // namespace ui
