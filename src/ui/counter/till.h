#pragma once
#include <memory>

#include "models/money.h"
#include "models/sale.h"
#include "models/stock.h"
#include "ui/kit/kit.h"

namespace ui {

/// The sale in progress at the counter. What the customer screen shows follows it.
class Till : public QObject {
    Q_OBJECT
public:
    /// The one of this run: the sale goes on after a look at another page.
    static std::shared_ptr<Till> current();

    struct Line {
        LineItem item;
        QString id = newId();
    };
    /// A sale that was cleared and may come back.
    struct Kept {
        QList<Line> lines;
        QString customerId;
        QStringList people;
        QList<LineItem> agreed;  ///< prices that the owner agreed to for it,
        QString person;          ///< while this one sold it
        DateTime at = DateTime::now();
    };

    Till();
    ~Till() override;

    const QList<Line>& lines() const { return m_lines; }
    bool isEmpty() const { return m_lines.isEmpty(); }
    void add(const PriceItem& product);  ///< one more of it
    void add(const LineItem& item);
    void change(const QString& lineId, const LineItem& item);
    void addUnits(const QString& lineId, int units);  ///< a line with nothing left goes
    /// The list's prices that rose meanwhile, by line, where this person may sell for no less.
    QHash<QString, double> risenPrices() const;
    void take(const QHash<QString, double>& prices);

    /// Empty: none, or one who was deleted since.
    QString customerId() const;
    void setCustomer(const QString& customerId);

    Totals totals() const;
    double due(const QString& method) const;  ///< what can be paid in this way, as it is shown
    CashTaken cash() const;                   ///< if it is paid so

    void choose(const QString& method);
    /// Somebody goes on with the sale. One that was left belongs to an earlier customer: it is put aside first.
    void goOn();
    void endIfLeft();  ///< nobody went on with it for long, or somebody works here now who has nothing to do with it
    Kept clear();
    void restore(const Kept& kept);  ///< as far as nothing new has begun
    /// One that was cleared comes back for a while, also once the next customer has paid.
    void putAside(const std::optional<Kept>& kept) { m_aside = kept; }
    std::optional<Kept> aside() const;
    /// Books the sale, paid by the chosen method, and begins the next one. Whatever it throws, this one stays as it is.
    QString sell();

    TextValue received;  ///< the cash that was handed over

signals:
    void changed();
    void added(const QString& lineId);  ///< more of it
    void sold();
    void paymentWanted();   ///< somebody is done with the products
    void productsWanted();  ///< somebody goes on with them

private:
    void publish() const;
    QList<LineItem> items() const;

    QList<Line> m_lines;
    std::optional<Kept> m_aside;
    QString m_customerId;
    DateTime m_touchedAt;        ///< when somebody went on with it
    QStringList m_people;        ///< who did: the owner may come for a price, and leave the money to who began it
    QString m_method;            ///< chosen last; the customer screen goes by it
    QString m_saleId = newId();  ///< of the sale to be: a second click sells nothing more
};

}  // namespace ui
