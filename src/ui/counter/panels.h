#pragma once
#include <memory>

#include "models/stock.h"
#include "rules/record_search.h"
#include "ui/counter/till.h"
#include "ui/shared/shop.h"

/// The panels of the counter page. Each rebuilds by itself, so that a keystroke in one costs the others nothing.
namespace ui {

/// The price list, searched by typing or with a scanner.
class ProductsPanel : public ShopScreen {
public:
    explicit ProductsPanel(std::shared_ptr<Till> till);

protected:
    View build() override;

private:
    /// The products that the search finds, parts first.
    QList<const PriceItem*> found();
    View list(const QList<const PriceItem*>& products);
    View row(const PriceItem& product);
    void move(int step);
    void add(const QString& productId);
    void submit();
    Flow addCustomItem();

    const std::shared_ptr<Till> m_till;
    TextValue m_query;
    QString m_marked;  // the row that the arrow keys are at
    RecordSearch<PriceItem> m_search;
    QList<int> m_order;  // of the price list, as it is shown
};

/// What the customer buys, and the ways to pay for it.
class BasketPanel : public ShopScreen {
public:
    explicit BasketPanel(std::shared_ptr<Till> till);

protected:
    View build() override;

private:
    View line(const Till::Line& line);
    View total();
    View customer();
    View received();
    View methods();
    Flow edit(QString lineId);
    Flow pickCustomer();
    void clear();
    Task<> pay(QString method);

    const std::shared_ptr<Till> m_till;
};

/// The counter sales of today and of the last weeks.
class SalesPanel : public ShopScreen {
protected:
    View build() override;

private:
    bool m_showsEarlier = false;
};

/// The days that were closed last.
class DayReportsPanel : public ShopScreen {
protected:
    View build() override;
};

}  // namespace ui
