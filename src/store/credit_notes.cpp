#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/money.h"
#include "store/app_store.h"
#include "util/numbers.h"

namespace {

constexpr double QtyTolerance = 1e-9;

[[noreturn]] void refuse(const char* why, std::optional<int> line = {}) {
    throw std::invalid_argument(line ? why + std::to_string(*line) : why);
}

/// The chosen quantities as credit lines.
template <class CreditableQty>
QList<CreditLine> creditLines(const QList<LineItem>& lines, const CreditRequest& request, CreditableQty creditableQty) {
    QList<CreditLine> credited;
    const std::map<int, double> inOrder(request.quantities.keyValueBegin(), request.quantities.keyValueEnd());
    for (const auto& [index, qty] : inOrder) {
        if (!(qty > 0)) continue;
        if (index < 0 || index >= lines.size()) refuse("No line ", index);
        if (qty > creditableQty(index) + QtyTolerance) refuse("More than is left on line ", index);
        const LineItem& line = lines[index];
        const bool restock = request.restock.contains(index) && !line.itemId.isEmpty();
        credited << CreditLine{line.description, qty, line.unitPrice, line.isPart, line.itemId, line.unitCost, index, restock};
    }
    return credited;
}

/// Whether the request takes all that was left of the document's lines.
template <class CreditableQty>
bool creditsTheRest(const QList<LineItem>& lines, const CreditRequest& request, CreditableQty creditableQty) {
    for (int i = 0; i < lines.size(); ++i)
        if (const double left = creditableQty(i); left > QtyTolerance && request.quantities.value(i) < left - QtyTolerance)
            return false;
    return !request.quantities.isEmpty();
}

const CreditNote* issuedFor(const CreditRequest& request, const QList<CreditNote>& notes) {
    const auto issued = std::ranges::find(notes, request.id, &CreditNote::id);
    return issued == notes.end() ? nullptr : &*issued;
}

/// A note for these lines and the request's goodwill amount, not numbered yet.
CreditNote draftCredit(const AppSettings& settings, const CreditRequest& request, QList<CreditLine> lines, const Totals& basis,
                       double left, bool isRest) {
    CreditNote note;
    note.id = request.id;
    note.reason = request.reason.trimmed();
    if (note.reason.isEmpty()) refuse("A credit note needs a reason");
    note.taxRate = basis.rate;
    note.pricesIncludeTax = basis.inclusive;
    note.lines = std::move(lines);

    const auto addLine = [&](const QString& description, double gross) {
        // Unrounded: it must add up to gross.
        const double price = basis.inclusive ? gross : gross / (1 + basis.rate / 100);
        note.lines << CreditLine{.description = description, .qty = 1, .unitPrice = price};
    };
    if (request.amount > 0) {
        const QString line = note.reason == tr("Goodwill") ? note.reason : tr("Goodwill: {reason}", {{"reason", note.reason}});
        addLine(line, roundTo(request.amount, settings.currencyDecimals));
    }
    // What earlier notes took off as goodwill or by rounding comes off again.
    if (const double more = round2(left - note.total(settings)); isRest && !sameMoney(more, 0))
        addLine(more < 0 ? tr("Credited earlier") : tr("Rounding"), more);
    const double total = note.total(settings);
    if (!isOwed(total)) refuse("Nothing to credit");  // a discount line alone would charge the customer
    if (isOwed(total - left)) refuse("More than is left to credit");
    return note;
}

/// Decides how `amount` goes back to a customer who paid `received` so far.
void settle(const AppStore& store, CreditNote& note, const CreditRequest& request, const QString& customerId,
            const QString& originalMethod, double amount, double received) {
    if (!isOwed(amount)) return;
    if (request.settlement == Settlement::none) refuse("Say whether the money is refunded or kept as credit");

    // Rounded amounts must not add up to more than came in.
    const double due = std::clamp(amount, 0.0, std::max(received, 0.0));
    const QString method = request.refundMethod.isEmpty() ? originalMethod : request.refundMethod;
    // What a voucher paid becomes store credit: no money leaves the drawer for it.
    if (request.settlement == Settlement::refund && !store.isVoucherMethod(method)) {
        note.settlement = Settlement::refund;
        note.refundMethod = method;
        note.refundAmount = store.payableIn(method, due);
    } else {
        if (!store.customer(customerId)) refuse("No customer to keep the credit for");
        note.settlement = Settlement::credit;
        note.movedToCredit = store.payable(due);
    }
    note.refundRounding = round2(amount - note.moneyBack());
}

void numberCredit(AppStore& store, CreditNote& note, const QString& originalNumber, std::optional<DateTime> originalDate) {
    note.number = store.issueNumber(NumberKind::creditNote);
    note.by = store.actor();
    note.originalNumber = originalNumber;
    note.originalDate = originalDate;
    note.storno = store.settings().creditNotesInInvoiceSeries();
}

/// Takes a job's invoice back after the note that credited the last of it. Parts that went
/// back into stock leave the job; what else was credited can be billed anew.
void withdrawInvoice(Job& job, const CreditNote& last) {
    job.creditedInvoices << CreditedInvoice{job.invoiceNumber, job.invoiceDate.value_or(last.date), last.id};

    for (int i = int(job.lineItems.size()) - 1; i >= 0; --i)
        if (const double restocked = job.creditedQty(i, true); restocked > 0) {
            job.lineItems[i].qty -= restocked;
            if (job.lineItems[i].qty <= QtyTolerance) job.lineItems.removeAt(i);
        }
    job.invoiceNumber.clear();
    job.invoiceDate.reset();
}

}  // namespace

double AppStore::creditableQty(const Job& job, int line) const {
    if (job.invoiceNumber.isEmpty() || line < 0 || line >= job.lineItems.size()) return 0;
    return job.lineItems[line].qty - job.creditedQty(line);
}

double AppStore::creditableAmount(const Job& job) const {
    if (job.invoiceNumber.isEmpty()) return 0;
    return leftToPay(job.total(settings()) - job.creditedOnCurrentInvoice(settings()), settings().currencyDecimals);
}

CreditNote AppStore::creditJob(const QString& jobId, const CreditRequest& request) {
    requireMain();
    const Job* stored = this->job(jobId);
    if (const CreditNote* issued = stored ? issuedFor(request, stored->creditNotes) : nullptr) return *issued;
    require(Permission::refunds);
    if (!stored || stored->invoiceNumber.isEmpty()) refuse("The job has no invoice");
    if (stored->status == JobStatus::cancelled) refuse("The job is cancelled");

    const auto leftOf = [&](int line) { return creditableQty(*stored, line); };
    CreditNote note =
        draftCredit(settings(), request, creditLines(stored->lineItems, request, leftOf), stored->totals(settings()),
                    creditableAmount(*stored), creditsTheRest(stored->lineItems, request, leftOf));
    // The credit first lowers what is still owed; only what it exceeds that by goes back.
    const double back = note.total(settings()) - std::max(0.0, stored->balance(settings()));
    const QString paidBy = stored->payments.isEmpty() ? QString() : stored->payments.last().method;
    settle(*this, note, request, stored->customerId, paidBy, back, stored->received());

    const MovedAmounts before = movedBy(*stored);
    Job& job = *m_data.jobs.edit(jobId);
    numberCredit(*this, note, job.invoiceNumber, job.invoiceDate);
    job.creditNotes << note;
    move(movedBy(job) - before);
    if (!isOwed(creditableAmount(job))) withdrawInvoice(job, note);
    log(tr("Credit note {number} issued for {job}", {{"number", note.number}, {"job", job.number}}));
    addSystemNote(job, tr("Credit note {number}: {amount} ({reason})",
                          {{"number", note.number}, {"amount", fmtMoney(note.total(settings()))}, {"reason", note.reason}}));
    touch(jobId);
    return note;
}

CreditNote AppStore::creditSale(const QString& saleId, const CreditRequest& request) {
    requireMain();
    const Sale* stored = m_data.sales.find(saleId);
    if (const CreditNote* issued = stored ? issuedFor(request, stored->creditNotes) : nullptr) return *issued;
    require(Permission::refunds);
    if (!stored || stored->voidedAt) refuse("The sale was already refunded");

    const auto leftOf = [&](int line) { return stored->creditableQty(line); };
    QList<CreditLine> lines = creditLines(stored->lines, request, leftOf);
    // A used device is no item of the price list, but comes back all the same.
    const auto used = std::ranges::find(usedDevices(), saleId, &UsedDevice::saleId);
    const bool isUsed = used != usedDevices().end();
    if (isUsed)
        for (CreditLine& line : lines) line.restock = request.restock.contains(*line.source);
    CreditNote note = draftCredit(settings(), request, std::move(lines), stored->totals(), stored->creditable(settings()),
                                  creditsTheRest(stored->lines, request, leftOf));
    settle(*this, note, request, stored->customerId, stored->method, note.total(settings()), payable(stored->received()));

    const double qtyBefore = stored->lines.isEmpty() ? 0 : stored->qtyOut(0);
    const MovedAmounts before = movedBy(*stored);
    Sale& sale = *m_data.sales.edit(saleId);
    numberCredit(*this, note, sale.number, sale.at);
    sale.creditNotes << note;
    log(tr("Credit note {number} issued for {job}", {{"number", note.number}, {"job", sale.number}}));
    move(movedBy(sale) - before);
    if (isUsed && qtyBefore > QtyTolerance && sale.qtyOut(0) <= QtyTolerance) {
        // The sale keeps its record: tax on its margin was due, and goes back with the credit note.
        UsedDevice back = *used;
        back.id = newId();
        back.saleId.clear();
        back.soldPrice = 0;
        back.soldAt.reset();
        back.soldTaxRate.reset();
        m_data.usedDevices.append(back);
    }
    changed();
    return note;
}

std::optional<Payment> AppStore::payWithCredit(const QString& jobId, double amount) {
    const Job* job = this->job(jobId);
    const Customer* payer = job ? customer(job->customerId) : nullptr;
    if (!payer) return {};
    Payment payment;
    payment.method = settings().creditMethod;
    payment.amount = std::min(payer->credit, payable(std::min(amount, job->balance(settings()))));
    if (!isOwed(payment.amount)) return {};
    addPayment(jobId, payment);
    return this->job(jobId)->payments.last();
}

double AppStore::owedToCustomers() const {
    double owed = 0;
    for (const Customer& customer : m_data.customers)
        owed += customer.credit + (settings().givesPoints() ? std::floor(customer.points) * settings().pointValue : 0);
    const DateTime now = DateTime::now();
    for (const GiftCard& card : m_data.giftCards)
        if (!card.expiredAt(now)) owed += card.balance;
    return owed;
}
