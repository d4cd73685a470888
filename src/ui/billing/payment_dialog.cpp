/*
 * Takes a payment in a dialog and records it against one job or a combined invoice. The entry
 * points at the end build a Bill, a pair of callbacks that read the balance and store the payment,
 * so the dialog doesn't know which of the two it serves. It keeps the balance it last read and
 * hands that along with the payment. If the bill has changed in between, the balance is read again
 * and the user can make another attempt.
 */
#include "models/format.h"
#include "models/money.h"
#include "ui/pages.h"
#include "ui/shared/cash_field.h"
#include "ui/shared/common.h"
#include "ui/shared/invoice_questions.h"
#include "ui/shared/record_form.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

/// What a payment is taken for: one job, or all that a combined invoice bills.
struct Bill {
    std::function<std::optional<double>()> balance;  ///< none when it is gone
    std::function<void(const Payment&, double owed)> record;
};

// Captures the id and looks the job up on each call, because a Job pointer could go stale while
// the dialog is open.
Bill billOfJob(const QString& jobId) {
    return {[jobId]() -> std::optional<double> {
                const Job* job = store().job(jobId);
                return job ? std::optional(store().balance(*job)) : std::nullopt;
            },
            [jobId](const Payment& payment, double owed) { store().addPayment(jobId, payment, owed); }};
}

Bill billOfInvoice(const QString& invoiceId) {
    return {[invoiceId]() -> std::optional<double> {
                const CombinedInvoice* invoice = store().invoices().find(invoiceId);
                // An invoice with no live jobs left counts as gone, even though its record is
                // still found.
                if (!invoice || store().liveJobsOfInvoice(*invoice).isEmpty()) return {};
                return store().invoiceBalance(*invoice);
            },
            [invoiceId](const Payment& payment, double owed) { store().payCombined(invoiceId, payment, owed); }};
}

/// Asks how much was paid, how and when, and records it. What cannot be recorded stays in the dialog.
class PaymentDialog : public Screen {
public:
    // Members are initialised in the order of their declaration, so m_asked, m_owed and m_method
    // must stay above m_proposed: proposal() reads all three.
    PaymentDialog(const Bill& bill, std::optional<double> amount)
        : m_bill(bill), m_asked(amount), m_owed(bill.balance().value_or(0)), m_proposed(proposal()), m_amount(m_proposed) {}

protected:
    View build() override;

private:
    QString proposal() const;
    void propose();
    QDate day() const { return m_day.value_or(dayOf(DateTime::now())); }
    Flow changeDate();
    void save();
    void record(double amount);

    const Bill m_bill;
    const QString m_paymentId = newId();  // a second click records nothing more
    const std::optional<double> m_asked;  // such as a deposit
    double m_owed;                        // as the user knows it
    QString m_method;
    // The amount last filled in by the dialog; propose() compares the field with it to notice
    // typing.
    QString m_proposed;
    TextValue m_amount, m_note;
    bool m_asksMethod = false;  // somebody tried to save without one
    std::optional<QDate> m_day;  // as the user chose it; else the day on which it is saved
};

View PaymentDialog::build() {
    const AppSettings& settings = store().settings();
    const auto chip = [&](const QString& method) {
        return Chip{settings.methodLabel(method), method == m_method, [this, method] {
                        m_method = method;
                        propose();
                    }};
    };
    const auto missing = [] { return Text{tr("Choose how the customer paid."), type::small, color::error}; };
    const auto methods = [&] {
        return Column{{dim(tr("Method")), Wrap{each(moneyMethods(), chip)}, when(m_asksMethod && m_method.isEmpty(), missing)}};
    };
    return DialogFrame{tr("Record payment"),
                       Column{{
                                  Field{.value = &m_amount,
                                        .label = tr("Amount ({currency})", {{"currency", settings.currency}}),
                                        .input = Input::Number,
                                        .autofocus = true},
                                  when(!moneyMethods().isEmpty(), methods),
                                  Row{{Text{tr("Date: {date}", {{"date", fmtDate(momentOf(day()))}})}.expand(),
                                       TextButton{tr("Change date"), [this] { changeDate(); }}}},
                                  Field{.value = &m_note, .label = tr("Note (optional)")},
                              },
                              12},
                       {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Save"), [this] { save(); }}.key("save")},
                       440};
}

// An asked amount goes before the balance: with 50 asked and 120 owed it starts from 50. The field
// stays empty when nothing is owed.
QString PaymentDialog::proposal() const {
    const double amount = m_asked.value_or(m_owed);
    return isOwed(amount) ? fmtNumber(store().payableIn(m_method, amount), store().settings().currencyDecimals) : QString();
}

/// Anew, unless the user typed another amount: in cash it ends with the smallest coin.
void PaymentDialog::propose() {
    // std::exchange stores the new proposal and returns the old one. A field still showing 20.02
    // follows to 20.00 if cash calls for that; a typed 15 stays, and only m_proposed moves on.
    if (m_amount.text() == std::exchange(m_proposed, proposal())) m_amount.setText(m_proposed);
    rebuild();
}

Flow PaymentDialog::changeDate() {
    const std::optional<QDate> picked =
        co_await pickDate(this, {.title = tr("Change date"), .initial = day(), .last = dayOf(DateTime::now().dayAfter(1))});
    // Cancelling leaves m_day as it was, so an unset day keeps following the clock.
    if (!picked) co_return;
    m_day = picked;
    rebuild();
}

void PaymentDialog::save() {
    const double amount = typedAmount(m_amount);
    m_amount.setError(amount > 0 ? QString() : tr("Enter the amount received"));
    m_asksMethod = true;
    rebuild();
    // Both hints are set before this return, so the user sees a bad amount and a missing method
    // together. The method is required only if there are any to choose from.
    if (amount <= 0 || (m_method.isEmpty() && !moneyMethods().isEmpty())) return;
    try {
        record(amount);
        // Reached only when record() didn't throw, so a refused payment keeps its dialog and
        // input.
        close();
    } catch (const ChangedMeanwhile& refusal) {
        // The next attempt goes by what is owed now.
        m_owed = m_bill.balance().value_or(0);
        // An untouched amount moves along with the balance: if 40 of 100 was paid elsewhere, it
        // now proposes 60.
        propose();
        m_amount.setError(refusal.message);
    } catch (const ShopError& refusal) {
        m_amount.setError(refusal.message);
    }
}

void PaymentDialog::record(double amount) {
    if (!m_bill.balance()) throw ChangedMeanwhile();
    const DateTime now = DateTime::now();
    // A payment for today keeps the exact moment. Another day gets the present time: 3 May picked
    // on 5 May at 14:20 becomes 3 May, 14:20.
    m_bill.record({.id = m_paymentId,
                   .at = day() == dayOf(now) ? now : momentOf(day(), timeOf(now)),
                   .amount = amount,
                   .method = m_method,
                   .note = m_note.trimmed()},
                  m_owed);
}

}  // namespace

Task<> recordPayment(Caller from, QString jobId, std::optional<double> amount) {
    const Job* job = store().job(jobId);
    if (!job) co_return;
    if (job->awaitsBill() && !co_await askForAddress(from, job->customerId)) co_return;
    // The store may have changed while the address was asked for, so the earlier pointer must not
    // be used again.
    job = store().job(jobId);
    if (!job) co_return;
    // The amount isn't passed on for a job on a combined invoice; that dialog proposes the
    // invoice's whole balance.
    if (const CombinedInvoice* invoice = store().combinedInvoiceOf(*job))
        co_await recordInvoicePayment(from, invoice->id);
    else
        co_await showDialog<PaymentDialog>(from, billOfJob(jobId), amount);
}

Task<> recordInvoicePayment(Caller from, QString invoiceId) {
    co_await showDialog<PaymentDialog>(from, billOfInvoice(invoiceId), std::optional<double>());
}

}  // namespace ui
