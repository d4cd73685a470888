#include "store/overdrawn.h"

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/money.h"
#include "store/app_store.h"
#include "store/customer_lines.h"

using Kind = Overdrawn::Kind;

QList<Overdrawn> overdrawnIn(const ShopData& data) {
    QList<Overdrawn> all;
    const auto add = [&](Kind kind, const QString& id, double left) {
        if (isOwed(-left)) all << Overdrawn{kind, id, -left};
    };
    for (const Customer& customer : data.customers) {
        add(Kind::credit, customer.id, customer.credit);
        add(Kind::points, customer.id, customer.points);
    }
    for (const GiftCard& card : data.giftCards) add(Kind::giftCard, card.id, card.balance);
    // Nobody can undo a credit note: for a while the customer may still be asked, and the part looked for on the shelf.
    const DateTime from = DateTime::now() - std::chrono::days(7);
    for (const Sale& sale : data.sales)
        if (sale.creditNotes.size() > 1 && sale.creditNotes.last().date > from)
            add(Kind::sale, sale.id, sale.totals().rounded(data.settings.currencyDecimals).gross - sale.credited(data.settings));
    for (const Job& job : data.jobs) {
        const bool wasShared = !job.combinedInvoiceId.isEmpty() ||  // other jobs may have paid for it
                               !std::ranges::all_of(job.creditedInvoices, &QString::isEmpty, &CreditedInvoice::combinedInvoiceId);
        if (job.creditNotes.size() > 1 && job.creditNotes.last().date > from && !wasShared) add(Kind::job, job.id, job.netPaid());
    }
    return all;
}

QString Overdrawn::text(const AppStore& store) const {
    if (kind == Kind::giftCard) {
        const GiftCard* card = store.giftCards().find(id);
        return tr("Gift card {code} paid {amount} more than it had",
                  {{"code", card ? card->code : id}, {"amount", fmtMoney(amount)}});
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
