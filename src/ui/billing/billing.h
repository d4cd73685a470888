#pragma once
#include "ui/kit/kit.h"

struct Job;
struct RepairFormData;  // insights/repair_form.h

/// What the parts of a job's bill use of each other. Other areas reach it through ui/pages.h.
namespace ui {

/// What pays the job beside money: the customer's credit, and a gift card once the shop has sold any.
View vouchers(QWidget* from, const Job& job, Action useCredit, bool usesCredit = false);

/// Gives the job's money back, or says who may.
View giveBackButton(QWidget* from, const QString& jobId);

/// The European repair information form: its own inputs, and whether it was given.
View repairFormPanel(const QString& jobId);

/// Gives the job's quote to the customer as that form, which binds the shop, after asking for
/// what it still lacks; false when it was not given.
Task<bool> giveRepairForm(Caller from, QString jobId);
/// The form as the job fills it now, and how its open fields are told.
RepairFormData repairFormOf(const Job& job);
QString fillInText(const QStringList& fields);

// Danish businesses get their invoices and credit notes as files for an e-invoicing service too.
// A combined invoice is none of a single job, and so has no such file.
bool offersEInvoice(const Job& job);
bool offersECreditNotes(const Job& job);
Task<> exportInvoice(Caller from, QString jobId);
Task<> exportCreditNote(Caller from, QString jobId, QString creditNoteId);

}  // namespace ui
