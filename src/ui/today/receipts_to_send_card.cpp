/*
 * Lists the invoices and receipts that still have to be sent and lets each be shared or printed
 * and then ticked off. The shared list holds only numbers, so documentRow looks up the job or sale
 * for each one when the row is built. Sharing or printing does not tick a number off; that takes
 * the separate button, which goes through markSent.
 */
#include "reports/job_documents.h"
#include "ui/pages.h"
#include "ui/shared/documents_to_send.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/papers.h"
#include "ui/today/cards.h"
#include "util/joined.h"

namespace ui {
namespace {

Task<> shareInvoice(Caller from, QString jobId) {
    // May come back without a job, and then nothing is shared. The job is held here, so the
    // reference in the lambda stays good while sharing is awaited.
    const std::optional<Job> job = co_await jobWithRealInvoice(from, jobId);
    if (job) co_await sharePaper(from, [&] { return JobDoc(JobDoc::invoice).finish(store(), *job); });
}

void markSent(QWidget* from, const QString& number) {
    tickOff(number);
    snack(from, ::tr("{number} marked as sent", {{"number", number}}));
}

View documentRow(QWidget* page, const QString& number) {
    const auto bears = [&](const QString& other) { return other == number; };
    const auto& jobs = store().jobs();
    const auto& sales = store().sales();
    const auto job = std::ranges::find_if(jobs, bears, &Job::invoiceNumber);
    const auto sale = std::ranges::find_if(sales, bears, &Sale::number);
    // Jobs go first: a number found in both is treated as an invoice. If neither has it, the row
    // reads as a receipt without customer, share or print, but can still be ticked off.
    const bool isInvoice = job != jobs.end(), isSale = !isInvoice && sale != sales.end();

    const Customer* customer = store().customer(isInvoice ? job->customerId : isSale ? sale->customerId : QString());
    QString reached;
    if (customer)
        reached = joined({customer->name, (customer->email.trimmed().isEmpty() ? customer->phone : customer->email).trimmed()});

    const QString title =
        isInvoice ? ::tr("Invoice {number}", {{"number", number}}) : ::tr("Receipt {number}", {{"number", number}});
    View button;
    if (isInvoice) button = cardButton(::tr("Share"), [page, id = job->id] { return shareInvoice(page, id); });
    if (isSale) button = cardButton(::tr("Print receipt"), [page, id = sale->id] { return printSaleReceipt(page, id); });
    return cardRow(Row{{Icon{isInvoice ? "description" : "receipt_long", 22, color::accentSoft},
                        Column{{oneLine(title, type::label),
                                when(!reached.isEmpty(), [&] { return oneLine(reached, type::small, color::dim); })},
                               2}
                            .expand(),
                        button,
                        IconButton{.icon = "check_circle_outline",
                                   .label = ::tr("Mark as sent"),
                                   .onClick = [page, number] { markSent(page, number); },
                                   .color = color::good}},
                       12})
        .key(number);
}

}  // namespace

View receiptsToSendCard(const Today& today) {
    QStringList numbers = documentsToSend().get();
    // Works on a copy, so the shared list stays as it is. The numbers serve as keys of the rows
    // and are counted in the title: A, B, A gives two rows and a count of 2.
    numbers.removeDuplicates();
    if (numbers.isEmpty()) return {};
    Views rows;
    for (const QString& number : numbers) {
        if (!rows.empty()) rows.push_back(Divider{0}.pad(8, 0, 8, 0));
        rows.push_back(documentRow(today.page, number));
    }
    return card({::trn(double(numbers.size()), "1 receipt to send", "{n} receipts to send")}, std::move(rows));
}

}  // namespace ui
