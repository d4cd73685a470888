#include <algorithm>
#include <cmath>

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/money.h"
#include "store/app_store.h"
#include "store/customer_lines.h"
#include "store/discount.h"

namespace {

/// More of it at that price is agreed to as well, but no more money back.
bool isAsAgreed(const LineItem& line, const LineItem& agreed) {
    const bool isMore = line.unitPrice >= 0 && line.qty >= 1 && agreed.qty >= 1;
    return line.itemId == agreed.itemId && line.description == agreed.description && line.unitPrice == agreed.unitPrice &&
           (line.qty == agreed.qty || isMore);
}

}  // namespace

void AppStore::agreeTo(const LineItem& line) {
    const std::optional<Permission> right = rightToSell(line);
    if (!right) return;
    require(*right);
    m_agreed << line;
}

QList<LineItem> AppStore::keepAgreed(const QList<LineItem>& lines) {
    const auto isNeeded = [&](const LineItem& agreed) {
        return std::ranges::any_of(lines, [&](const LineItem& line) { return isAsAgreed(line, agreed); });
    };
    QList<LineItem> ended = m_agreed;
    ended.removeIf(isNeeded);
    m_agreed.removeIf(std::not_fn(isNeeded));
    return ended;
}

std::optional<Permission> AppStore::rightToSell(const LineItem& line) const {
    if (std::ranges::any_of(m_agreed, [&](const LineItem& agreed) { return isAsAgreed(line, agreed); })) return {};
    if (line.qty * line.unitPrice < 0) return Permission::refunds;
    const PriceItem* item = this->item(line.itemId);
    return item && isDiscounted(line, *item, item->price) ? std::optional(Permission::discounts) : std::nullopt;
}

Sale AppStore::createSale(const QList<LineItem>& lines, const QString& method, QString customerId, bool marginScheme,
                          std::optional<double> tendered, QString id) {
    if (const Sale* made = m_data.sales.find(id)) return *made;
    require(Permission::counter);
    for (const LineItem& line : lines)
        if (const auto right = rightToSell(line)) require(*right);
    Sale sale;
    sale.id = id;
    sale.lines = lines;
    sale.method = method;
    sale.customerId = customerId;
    sale.marginScheme = marginScheme;
    sale.taxRate = marginScheme ? 0 : settings().taxRate;
    sale.pricesIncludeTax = marginScheme || settings().pricesIncludeTax;
    sale.tendered = tendered;
    sale.seller = actor();
    const double gross = payable(sale.totals().gross), paid = payableIn(method, gross);
    sale.rounding = payable(paid - gross);
    requireFunds(customerId, method, {}, paid);

    sale.number = issueNumber(NumberKind::receipt);
    for (const LineItem& line : lines) m_agreed.removeIf([&](const LineItem& agreed) { return isAsAgreed(line, agreed); });
    addRecord(m_data.sales, sale);
    move({MovedAmounts::Kind::points, customerId, pointsFor(gross)});
    const Customer* payer = isCreditMethod(method) ? customer(customerId) : nullptr;
    log(tr(payer ? customer_lines::paidWithCredit : TL_TEXT("Counter sale {number}: {amount}"),
           {{"number", sale.number}, {"amount", fmtMoney(paid)}, {"name", payer ? payer->name : QString()}}));
    changed();
    return sale;
}

double AppStore::pointsFor(double amount) const {
    return settings().givesPoints() && amount > 0 ? amount / settings().loyaltyEvery : 0;
}

double AppStore::redeemPoints(QString customerId) {
    requireWritable();
    const Customer* customer = this->customer(customerId);
    const double points = customer ? std::floor(customer->points) : 0;
    if (points < 1 || !settings().givesPoints()) return 0;

    const double credit = payable(settings().pointValue * points);
    move({MovedAmounts::Kind::points, customerId, -points});
    move({MovedAmounts::Kind::credit, customerId, credit});
    log(tr(customer_lines::redeemedPoints, {{"points", qint64(points)}, {"amount", fmtMoney(credit)}, {"name", customer->name}}));
    changed();
    return credit;
}

double AppStore::marginVat(const UsedDevice& device) const {
    const double margin = device.soldPrice - device.price, rate = device.soldTaxRate.value_or(settings().taxRate);
    return device.inStock() || margin <= 0 ? 0 : payable(margin * rate / (100 + rate));
}
