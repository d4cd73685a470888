#pragma once
#include <functional>

#include "models/cash_up.h"
#include "models/invoice.h"
#include "models/job.h"
#include "models/sale.h"

class AppStore;

/// One movement of money, as it went over the counter.
struct MoneyMove {
    enum Kind { payment, refund, sale, giftCard, voidedSale } kind;
    DateTime at;
    const QString& method;  ///< the one name under which it counts
    double amount;

    bool isIncome() const { return kind != refund && kind != voidedSale; }
};

/// Tells visit(MoneyMove) of the money that a record moved from `from` to before `to`. Store credit and
/// gift cards are left out: that money came in earlier. A sale made and voided on one day counts nowhere.
class MoneyMoves {
public:
    MoneyMoves(const AppStore& store, DateTime from, DateTime to) : m_store(store), m_from(from), m_to(to) {}

    template <class Visit>
    void payments(const Job& job, const Visit& visit) {
        for (const Payment& payment : job.payments)
            tell(visit, payment.amount < 0 ? MoneyMove::refund : MoneyMove::payment, payment.at, payment.method, payment.amount);
    }
    template <class Document, class Visit>
    void refunds(const Document& document, const Visit& visit) {
        for (const CreditNote& note : document.creditNotes)
            if (note.refundAmount != 0) tell(visit, MoneyMove::refund, note.date, note.refundMethod, -note.refundAmount);
    }
    template <class Visit>
    void sale(const Sale& sale, const Visit& visit) {
        if (isDue(sale.at) && !isUndone(sale)) tell(visit, MoneyMove::sale, sale.at, sale.method, paidFor(sale));
    }
    template <class Visit>
    void voiding(const Sale& sale, const Visit& visit) {
        if (sale.voidedAt && !isUndone(sale)) tell(visit, MoneyMove::voidedSale, *sale.voidedAt, sale.method, -paidFor(sale));
    }
    template <class Visit>
    void giftCard(const GiftCard& card, const Visit& visit) {
        tell(visit, MoneyMove::giftCard, card.issuedAt, card.method, card.amount);
    }

    static bool isUndone(const Sale& sale) { return sale.voidedAt && sameDay(*sale.voidedAt, sale.at); }

private:
    struct Method {
        QString written, name;
        bool isVoucher;
    };

    bool isDue(DateTime at) const { return at >= m_from && at < m_to; }
    double paidFor(const Sale& sale) const;
    const Method& methodOf(const QString& written);
    template <class Visit>
    void tell(const Visit& visit, MoneyMove::Kind kind, DateTime at, const QString& written, double amount) {
        if (!isDue(at)) return;
        if (const Method& method = methodOf(written); !method.isVoucher) visit(MoneyMove{kind, at, method.name, amount});
    }

    const AppStore& m_store;
    const DateTime m_from, m_to;
    QList<Method> m_methods;  ///< those met so far: finding out about one takes long
};

/// All money of the shop.
void eachMoneyMove(const AppStore& store, DateTime from, DateTime to, const std::function<void(const MoneyMove&)>& visit);

/// The money that came in on one day. Its pointers are good until the store next changes.
struct DayTakings {
    DateTime day;                 ///< midnight at its start
    OrderedMap<double> byMethod;  ///< after refunds and voided sales
    double cash = 0;              ///< of it, in the drawer
    double paidOut = 0;           ///< cash spent on purchases
    QList<const Sale*> sales;
    int paymentsCount = 0;  ///< for repairs
    int voidedCount = 0;
    int refundsCount = 0;

    double total() const;
    double expectedCash(double cashFloat) const { return cashFloat + cash - paidOut; }  ///< in the drawer
};
