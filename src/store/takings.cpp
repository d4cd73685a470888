#include <algorithm>

#include "l10n/l10n.h"
#include "models/format.h"
#include "rules/record_lists.h"
#include "store/app_store.h"
#include "store/takings.h"
#include "util/numbers.h"

namespace {

/// A sale made and voided on one day counts nowhere.
bool counts(const Sale& sale) { return !sale.voidedAt || !sameDay(*sale.voidedAt, sale.at); }

}  // namespace

void eachMoneyMove(const AppStore& store, DateTime from, DateTime to, const std::function<void(const MoneyMove&)>& visit) {
    QHash<QString, bool> vouchers;  // telling a method's kind takes long
    const auto isVoucher = [&](const QString& method) {
        auto known = vouchers.find(method);
        if (known == vouchers.end()) known = vouchers.insert(method, store.isVoucherMethod(method));
        return *known;
    };
    const auto isDue = [&](DateTime at) { return at >= from && at < to; };
    const auto report = [&](const MoneyMove& move) {
        if (isDue(move.at) && !isVoucher(move.method)) visit(move);
    };
    const auto refunds = [&](const QList<CreditNote>& notes) {
        for (const CreditNote& note : notes)
            if (note.refundAmount != 0) report({MoneyMove::refund, note.date, note.refundMethod, -note.refundAmount, &note});
    };

    for (const Job& job : store.jobs()) {
        for (const Payment& payment : job.payments) report({MoneyMove::payment, payment.at, payment.method, payment.amount});
        refunds(job.creditNotes);
    }
    for (const Sale& sale : store.sales()) refunds(sale.creditNotes);
    for (const Sale& sale : store.sales())
        if (isDue(sale.at) && counts(sale)) report({MoneyMove::sale, sale.at, sale.method, store.payable(sale.amountPaid())});
    for (const GiftCard& card : store.giftCards()) report({MoneyMove::giftCard, card.issuedAt, card.method, card.amount});
    for (const Sale& sale : store.sales())
        if (sale.voidedAt && counts(sale))
            report({MoneyMove::voidedSale, *sale.voidedAt, sale.method, -store.payable(sale.amountPaid())});
}

double DayTakings::total() const {
    double sum = 0;
    for (const auto& [method, amount] : byMethod) sum += amount;
    return sum;
}

DayTakings AppStore::takings(DateTime day) const {
    DayTakings result;
    result.day = day.toLocal().startOfDay();
    const DateTime end = result.day.dayAfter(1);
    const auto today = [&](DateTime at) { return at >= result.day && at < end; };

    eachMoneyMove(*this, result.day, end, [&](const MoneyMove& move) {
        result.byMethod[settings().methodName(move.method)] += move.amount;
        if (move.kind == MoneyMove::payment) ++result.paymentsCount;
        if (move.kind == MoneyMove::refund) result.refunds << move.refundedBy;
    });
    const auto cash = std::ranges::find_if(result.byMethod, [&](const auto& taken) { return isCashMethod(taken.first); });
    if (cash != result.byMethod.end()) result.cash = cash->second;
    for (const Purchase& purchase : m_data.purchases)
        if (today(purchase.date) && !purchase.method.isEmpty() && isCashMethod(purchase.method))
            result.paidOut += purchase.local().gross;
    for (const Sale& sale : m_data.sales) {
        if (today(sale.at) && counts(sale)) result.sales << &sale;
        if (sale.voidedAt && today(*sale.voidedAt)) ++result.voidedCount;
    }
    return result;
}

std::map<DateTime, double> AppStore::moneyInByDay(DateTime from, DateTime to) const {
    std::map<DateTime, double> days;
    eachMoneyMove(*this, from, to, [&](const MoneyMove& move) { days[move.at.toLocal().startOfDay()] += move.amount; });
    return days;
}

double AppStore::revenueSince(DateTime since) const {
    double sum = 0;
    eachMoneyMove(*this, since, DateTime::fromMicros(std::numeric_limits<qint64>::max()), [&](const MoneyMove& move) {
        if (move.kind != MoneyMove::giftCard) sum += move.amount;
    });
    // A job handed over without invoice or payment was paid on the spot.
    for (const Job& job : m_data.jobs)
        if (job.status == JobStatus::collected && !job.keepForBooks() && job.completedAt.value_or(job.updatedAt) >= since)
            sum += job.totals(settings()).gross;
    return sum;
}

const CashUp* AppStore::cashUpFor(DateTime day) const {
    for (int i = m_data.cashUps.size() - 1; i >= 0; --i)
        if (sameDay(m_data.cashUps.at(i).day, day)) return &m_data.cashUps.at(i);
    return nullptr;
}

CashUp AppStore::closeDay(DateTime day, std::optional<double> countedCash, const QString& note, const QString& id) {
    if (const CashUp* closed = m_data.cashUps.find(id)) return *closed;
    requireMain();
    requireWritable();
    const DayTakings taken = takings(day);
    CashUp cashUp;
    cashUp.id = id;
    cashUp.day = taken.day;
    cashUp.byMethod = taken.byMethod;
    cashUp.cashFloat = settings().cashFloat;
    cashUp.paidOut = taken.paidOut;
    cashUp.expectedCash = taken.cash + cashUp.cashFloat - taken.paidOut;
    cashUp.countedCash = countedCash;
    cashUp.salesCount = int(taken.sales.size());
    cashUp.paymentsCount = taken.paymentsCount;
    cashUp.by = actor();
    cashUp.note = note;
    m_data.cashUps.append(cashUp);
    log(tr("Day closed: {day}", {{"day", fmtDate(cashUp.day)}}));
    changed();
    return cashUp;
}

QList<const Sale*> AppStore::salesByDate() const { return newestFirst(allOf(m_data.sales), &Sale::at); }
