#pragma once
#include "ui/kit/kit.h"

struct GiftCard;  // models/invoice.h
struct LineItem;  // models/job_parts.h
struct Sale;      // models/sale.h

/// What the counter's panels and dialogs have in common.
namespace ui {

/// A panel with a heading and something at its right end.
View titledPanel(const QString& title, View trailing, Views content, int gap = 12);

/// Whether the person may sell at this price; if not, they are told.
bool maySell(Caller from, const LineItem& line);

/// How something is paid for, by the plain names of these methods; the screen keeps the choice in `method`.
View methodPicker(Screen* screen, QString& method, const QStringList& methods);
/// The only way, or none: one that was never chosen would stand in the books and the drawer.
inline QString onlyMethod(const QStringList& methods) { return methods.size() == 1 ? methods.first() : QString(); }

/// What is sold by itself, at a price that is typed.
struct SingleSale {
    QString title, label, price = {}, help, button;                    ///< label and help are the price's
    std::function<QString(const QString& method, double price)> sell;  ///< gives the id of what came of it
    std::function<Question(double price)> ask = {};                    ///< before what nothing takes back
    std::function<double(double price)> total = {};                    ///< if tax comes on top
};
/// Asks for the price and how it is paid; gives that id.
Task<std::optional<QString>> sellSingly(Caller from, SingleSale sale);

/// What was credited of a sale, and by which notes; empty: nothing.
QString refundText(const Sale& sale);

/// Why nothing can be paid with a gift card; empty: it can.
QString giftCardRefusal(const GiftCard* card);
QString paidWith(const GiftCard& card);  ///< the last jobs, which its owner may not know of; one a line
QString balanceText(const GiftCard& card);

/// The texts for cash that was counted; `over` and `missing` hold {amount}.
struct CountTexts {
    const char *right, *over, *missing;
};
View cashDifference(double counted, double expected, const CountTexts& texts);

}  // namespace ui
