#pragma once
#include <QMap>
#include <QString>

class AppStore;
struct ShopData;

/// Keeps the stock, customers' credit and points, and gift cards true when versions of a document are merged.
///
/// Each PC moves them when it changes a document, and the moves of all PCs add up. Where two of them made the same
/// change, such as cancelling the same job, one move is too many; this finds out and takes it back.
class MovedAmounts {
public:
    explicit MovedAmounts(const AppStore& store) : m_store(store) {}

    /// `theirs` was made on `before` and merged with `main` into `merged`.
    void merged(const QString& collection, const QByteArray& before, const QByteArray& theirs, const QByteArray& main,
                const QByteArray& merged);
    /// A deleted document came back, as it was before that.
    void restored(const QString& collection, const QByteArray& document);
    bool isEmpty() const { return m_amounts.isEmpty(); }
    void correct(ShopData& data) const;

private:
    enum class Kind { stock, credit, points, giftCard };
    using Amounts = QMap<std::pair<Kind, QString>, double>;  ///< by the item, customer or card

    Amounts of(const QString& collection, const QByteArray& document) const;
    Amounts move(const QString& collection, const QByteArray& from, const QByteArray& to) const;
    void add(const Amounts& amounts, int sign);

    const AppStore& m_store;
    Amounts m_amounts;
};
