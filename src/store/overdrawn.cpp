#include "store/overdrawn.h"

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/money.h"
#include "models/payment_note.h"
#include "store/app_store.h"
#include "store/customer_lines.h"

using Kind = Overdrawn::Kind;

QList<Overdrawn> overdrawnIn(const AppStore& store) {
    QList<Overdrawn> all;
    const auto add = [&](Kind kind, const QString& id, double left) {
        if (isOwed(-left)) all << Overdrawn{kind, id, -left};
    };
    for (const Customer& customer : store.customers()) {
        add(Kind::credit, customer.id, customer.credit);
        add(Kind::points, customer.id, customer.points);
    }
    for (const GiftCard& card : store.giftCards()) add(Kind::giftCard, card.id, card.balance);
    // Nobody can undo a credit note: for a while the customer may still be asked, and the part looked for on the shelf.
    const DateTime now = DateTime::now(), from = now - std::chrono::days(7);
    const auto isCreditedAgain = [from](const auto& document) {
        return document.creditNotes.size() > 1 && document.creditNotes.last().date > from;
    };
    const AppSettings& settings = store.settings();
    for (const Sale* sale : store.salesIn(from, now.dayAfter(1)))
        if (isCreditedAgain(*sale))
            add(Kind::sale, sale->id, sale->totals().rounded(settings.currencyDecimals).gross - sale->credited(settings));
    const auto wasShared = [](const Job& job) {  // other jobs may have paid for it
        return !job.combinedInvoiceId.isEmpty() ||
               !std::ranges::all_of(job.creditedInvoices, &QString::isEmpty, &CreditedInvoice::combinedInvoiceId);
    };
    for (const Job* job : store.jobsIn(from, now.dayAfter(1)))
        if (isCreditedAgain(*job) && !wasShared(*job)) add(Kind::job, job->id, job->netPaid());
    return all;
}

QString Overdrawn::text(const AppStore& store) const {
    if (kind == Kind::giftCard) {
        const GiftCard* card = store.giftCards().find(id);
        return tr("Gift card {code} paid {amount} more than it had",
                  {{"code", card ? endOfCode(card->code) : id}, {"amount", fmtMoney(amount)}});
    }
    if (kind == Kind::sale || kind == Kind::job) {
        const Sale* sale = store.sales().find(id);
        const Job* job = store.job(id);
        const QString number = sale ? sale->number : job ? job->creditNotes.last().originalNumber : id;
        return tr("{number} was credited twice: {amount} too much", {{"number", number}, {"amount", fmtMoney(amount)}});
    }
    const Customer* customer = store.customer(id);
    const QString name = customer ? customer->name : tr("Unknown customer");
    if (kind == Kind::points) return tr(customer_lines::overdrewPoints, {{"name", name}, {"points", fmtNum(amount)}});
    return tr(customer_lines::overdrewCredit, {{"name", name}, {"amount", fmtMoney(amount)}});
}
