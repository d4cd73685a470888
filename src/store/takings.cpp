#include "store/takings.h"

#include <algorithm>
#include <ranges>

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/record_lists.h"
#include "store/app_store.h"

double MoneyMoves::paidFor(const Sale& sale) const { return sale.amountPaid(m_store.settings()); }

const MoneyMoves::Method& MoneyMoves::methodOf(const QString& written) {
    const auto known = std::ranges::find(std::as_const(m_methods), written, &Method::written);
    if (known != m_methods.cend()) return *known;
    QString name = m_store.settings().methodName(written);
    const auto isSame = [&](const Method& other) { return other.name.compare(name, Qt::CaseInsensitive) == 0; };
    // "cash" and "Cash" fill one drawer.
    if (const auto same = std::ranges::find_if(std::as_const(m_methods), isSame); same != m_methods.cend()) name = same->name;
    return m_methods.emplaceBack(written, name, m_store.isVoucherMethod(written));
}

void eachMoneyMove(const AppStore& store, DateTime from, DateTime to, const std::function<void(const MoneyMove&)>& visit) {
    MoneyMoves moves(store, from, to);
    for (const Job* job : store.jobsIn(from, to)) {
        moves.payments(*job, visit);
        moves.refunds(*job, visit);
    }
    const QList<const Sale*> sales = store.salesIn(from, to);
    for (const Sale* sale : sales) moves.refunds(*sale, visit);
    for (const Sale* sale : sales) moves.sale(*sale, visit);
    for (const GiftCard& card : store.giftCards()) moves.giftCard(card, visit);
    for (const Sale* sale : sales) moves.voiding(*sale, visit);
}

double DayTakings::total() const { return sumOf(std::views::values(byMethod)); }

DayTakings AppStore::takings(DateTime day) const {
    DayTakings result;
    result.day = day.startOfDay();
    const DateTime end = result.day.dayAfter(1);
    const auto today = [&](DateTime at) { return at >= result.day && at < end; };

    eachMoneyMove(*this, result.day, end, [&](const MoneyMove& move) {
        result.byMethod[move.method] += move.amount;
        if (move.kind == MoneyMove::payment) ++result.paymentsCount;
        if (move.kind == MoneyMove::refund) ++result.refundsCount;
    });
    const auto cash = std::ranges::find_if(result.byMethod, [&](const auto& taken) { return isCashMethod(taken.first); });
    if (cash != result.byMethod.end()) result.cash = cash->second;
    for (const Purchase& purchase : m_data.purchases)
        if (today(purchase.date) && !purchase.method.isEmpty() && isCashMethod(purchase.method))
            result.paidOut += payable(purchase.local().gross);
    for (const Sale* sale : salesIn(result.day, end)) {
        if (today(sale->at) && !MoneyMoves::isUndone(*sale)) result.sales << sale;
        if (sale->voidedAt && today(*sale->voidedAt)) ++result.voidedCount;
    }
    return result;
}

std::map<DateTime, double> AppStore::moneyInByDay(DateTime from, DateTime to) const {
    std::map<DateTime, double> days;
    eachMoneyMove(*this, from, to, [&](const MoneyMove& move) { days[move.at.startOfDay()] += move.amount; });
    return days;
}

double AppStore::revenueSince(DateTime since) const {
    const DateTime end = DateTime::fromMicros(std::numeric_limits<qint64>::max());
    double sum = 0;
    eachMoneyMove(*this, since, end, [&](const MoneyMove& move) {
        if (move.kind != MoneyMove::giftCard) sum += move.amount;
    });
    // A job handed over without invoice or payment was paid on the spot.
    for (const Job* job : jobsIn(since, end))
        if (job->status == JobStatus::collected && !job->keepForBooks() && job->completedAt.value_or(job->updatedAt) >= since)
            sum += job->total(settings());
    return sum;
}

const CashUp* AppStore::cashUpFor(DateTime day) const {
    for (int i = m_data.cashUps.size() - 1; i >= 0; --i)
        if (sameDay(m_data.cashUps.at(i).day, day)) return &m_data.cashUps.at(i);
    return nullptr;
}

CashUp AppStore::closeDay(DateTime day, std::optional<double> countedCash, const QString& note, QString id) {
    if (const CashUp* closed = m_data.cashUps.find(id)) return *closed;
    require(Permission::refunds);
    requireMain();
    requireWritable();
    const DayTakings taken = takings(day);
    CashUp cashUp;
    cashUp.id = id;
    cashUp.day = taken.day;
    cashUp.byMethod = taken.byMethod;
    cashUp.cashFloat = settings().cashFloat;
    cashUp.paidOut = taken.paidOut;
    cashUp.expectedCash = taken.expectedCash(cashUp.cashFloat);
    cashUp.countedCash = countedCash;
    cashUp.salesCount = int(taken.sales.size());
    cashUp.paymentsCount = taken.paymentsCount;
    cashUp.by = actor();
    cashUp.note = note;
    m_data.cashUps.append(cashUp);
    log(tr("Day closed: {day}", {{"day", fmtDate(cashUp.day)}}));
    changed();
    backUpDay();
    return cashUp;
}

