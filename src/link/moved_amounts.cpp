/*
 * Works out how stock, credit, points and gift card balances must change when versions of a
 * document are merged. of() adds up what one version moved, and move() takes the difference
 * between two. merged() and restored() collect such differences in m_amounts, and correct() then
 * adds the sums to the records.
 */
#include "link/moved_amounts.h"

#include "link/shop_records.h"
#include "store/app_store.h"
#include "util/json.h"
#include "util/numbers.h"

namespace {

template <class T>
T recordFrom(const QByteArray& text) {
    return T::fromJson(parseJson(std::string_view(text)).as_object());
}

bool isGone(double amount) { return std::abs(amount) < 1e-6; }

}  // namespace

/// What a document has taken or given so far.
MovedAmounts::Amounts MovedAmounts::of(const QString& collection, const QByteArray& text) const {
    Amounts amounts;
    if (text.isNull()) return amounts;
    // Taking counts as negative. Each line is rounded on its own, so two lines of 0.5 take 2.
    const auto take = [&](const QString& itemId, double qty) {
        if (!itemId.isEmpty()) amounts[{Kind::stock, itemId}] -= double(roundHalfAway(qty));
    };
    if (collection == "jobs") {
        const Job job = recordFrom<Job>(text);
        // Returned stock cancels only the parts of a job; its payments and credit notes still
        // count.
        for (int i = 0; i < job.lineItems.size() && !job.stockReturned; ++i) take(job.lineItems[i].itemId, job.qtyOut(i));
        for (const Payment& payment : job.payments) {
            amounts[{Kind::points, job.customerId}] += payment.points.value_or(0);
            if (m_store.isCreditMethod(payment.method)) amounts[{Kind::credit, job.customerId}] -= payment.amount;
            if (m_store.isGiftCardMethod(payment.method)) amounts[{Kind::giftCard, payment.note}] -= payment.amount;
        }
        for (const CreditNote& note : job.creditNotes) amounts[{Kind::credit, job.customerId}] += note.movedToCredit;
    } else if (collection == "sales") {
        const Sale sale = recordFrom<Sale>(text);
        for (int i = 0; i < sale.lines.size(); ++i) take(sale.lines[i].itemId, sale.qtyOut(i));
        for (const CreditNote& note : sale.creditNotes) amounts[{Kind::credit, sale.customerId}] += note.movedToCredit;
    } else if (collection == "purchases") {
        for (const LineItem& line : recordFrom<Purchase>(text).lines) take(line.itemId, -line.qty);
    } else if (collection == "usedDevices") {
        const UsedDevice used = recordFrom<UsedDevice>(text);
        if (m_store.isCreditMethod(used.method)) amounts[{Kind::credit, used.sellerId}] += used.price;
    }
    return amounts;
}

// A null version has moved nothing: a new document counts in full, and a deleted one gives back
// what it took. If 2 of an item become 3, this is 2 fewer at first, -3, and then -3 - (-2) = -1.
MovedAmounts::Amounts MovedAmounts::move(const QString& collection, const QByteArray& from, const QByteArray& to) const {
    Amounts moved;
    if (from == to) return moved;
    // The parts of a finished repair have left with the device, also when the job is deleted.
    if (to.isNull() && collection == "jobs" && recordFrom<Job>(from).status >= JobStatus::ready) return moved;
    moved = of(collection, to);
    const Amounts before = of(collection, from);
    for (auto amount = before.begin(); amount != before.end(); ++amount) moved[amount.key()] -= amount.value();
    return moved;
}

// Puts the step from main to merged in place of the one from before to theirs. If before took 2,
// theirs 3, and main and merged 4, the first step moves 0 and the second -1, so the correction is
// 0 - (-1) = +1.
void MovedAmounts::merged(const QString& collection, const QByteArray& before, const QByteArray& theirs, const QByteArray& main,
                          const QByteArray& merged) {
    if (main == before && theirs == merged) return;  // nobody else was there
    add(move(collection, main, merged), 1);
    add(move(collection, before, theirs), -1);
}

// Deleting a job that took 2 would give +2; the minus sign takes them out again.
void MovedAmounts::restored(const QString& collection, const QByteArray& document) { add(move(collection, document, {}), -1); }

void MovedAmounts::add(const Amounts& amounts, int sign) {
    for (auto amount = amounts.begin(); amount != amounts.end(); ++amount) m_amounts[amount.key()] += sign * amount.value();
    // Sums of fractions seldom cancel exactly: 0.1 + 0.2 - 0.3 leaves a tiny rest, which must not
    // count as a correction.
    m_amounts.removeIf([](const auto& amount) { return isGone(amount.value()); });
}

void MovedAmounts::correct(ShopData& data) const {
    for (auto i = m_amounts.begin(); i != m_amounts.end(); ++i) {
        const auto& [kind, id] = i.key();
        if (kind == Kind::stock) {
            if (const PriceItem* item = data.items.find(id); item && item->stocked())
                data.items.edit(id)->stock = toInt(item->stock + i.value());
        } else if (kind == Kind::giftCard) {
            // The key is the code from the payment's note, so the store has to find the card's id
            // first.
            if (const GiftCard* card = m_store.giftCardByCode(id))
                if (GiftCard* corrected = data.giftCards.edit(card->id))
                    corrected->balance = round2(corrected->balance + i.value());
        } else if (Customer* customer = data.customers.edit(id)) {
            double& amount = kind == Kind::credit ? customer->credit : customer->points;
            amount = roundTo(amount + i.value(), kind == Kind::credit ? 2 : 4);
        }
    }
}
