#pragma once
#include <QMap>
#include <QString>

/// What a document has moved so far: parts out of stock, store credit, points, what is left on gift cards. Whoever changes
/// the document moves the difference, so AppStore::movedBy() is the one place that says what moves what.
class MovedAmounts {
public:
    enum class Kind { stock, credit, points, giftCard };

    MovedAmounts() = default;
    MovedAmounts(Kind kind, const QString& id, double amount) { add(kind, id, amount); }
    /// `id` names the item, the customer or the card's code.
    void add(Kind kind, const QString& id, double amount) {
        if (id.isEmpty()) return;
        double& sum = m_amounts[{kind, id}];
        sum += amount;
        if (std::abs(sum) < 1e-6) m_amounts.remove({kind, id});
    }
    bool isEmpty() const { return m_amounts.isEmpty(); }
    template <class Visit>
    void each(Visit visit) const {
        for (auto i = m_amounts.begin(); i != m_amounts.end(); ++i) visit(i.key().first, i.key().second, i.value());
    }

    MovedAmounts& operator+=(const MovedAmounts& other) {
        other.each([&](Kind kind, const QString& id, double amount) { add(kind, id, amount); });
        return *this;
    }
    MovedAmounts operator-() const {
        MovedAmounts back;
        each([&](Kind kind, const QString& id, double amount) { back.add(kind, id, -amount); });
        return back;
    }
    friend MovedAmounts operator-(MovedAmounts a, const MovedAmounts& b) { return a += -b; }

private:
    QMap<std::pair<Kind, QString>, double> m_amounts;
};
