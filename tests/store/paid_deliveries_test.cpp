#include "store/paid_deliveries.h"

#include <gtest/gtest.h>

namespace {

/// What came from one supplier in March, and the invoices that followed. A delivery is named by its order and its number.
TEST(PaidDeliveries, AreFoundByTheSumOfTheirInvoice) {
    const struct {
        const char* name;
        int day;
        double worth;
    } came[] = {{"a1", 3, 80}, {"b1", 6, 100}, {"c1", 9, 240}, {"a2", 23, 45}, {"d1", 25, 60}};
    QList<Purchase> deliveries;
    for (const auto& [name, day, worth] : came)
        deliveries << Purchase{.id = name, .date = DateTime::local(2026, 3, day), .lines = {{.qty = 1, .unitPrice = worth}}};
    const QList<Deliveries> byOrder{{&deliveries[0], &deliveries[3]}, {&deliveries[1]}, {&deliveries[2]}, {&deliveries[4]}, {}};

    const struct {
        const char* what;
        int day;
        double sum;
        int lastInvoice;  // in March
        const char* paid;
    } invoices[] = {{"one", 28, 240, 0, "c1"},
                    {"all of an order, with others between", 28, 125, 0, "a1 a2"},
                    {"the same with shipping", 28, 129, 0, "a1 a2"},
                    {"the rest of one order and another", 28, 105, 0, "a2 d1"},
                    {"all that came", 28, 525, 0, "a1 b1 c1 a2 d1"},
                    {"and its shipping", 28, 540, 0, "a1 b1 c1 a2 d1"},
                    {"shipping for all since the last invoice", 28, 355, 8, "c1 a2 d1"},
                    {"what comes nearest", 28, 108, 0, "b1"},
                    {"what was paid already comes without shipping", 28, 108, 24, ""},
                    {"but is found by its sum", 28, 100, 24, "b1"},
                    {"the latest, though something else was bought since", 28, 69, 27, "d1"},
                    {"less than anything", 28, 40, 0, ""},
                    {"too much for shipping", 28, 190, 0, ""},
                    {"long ago", 28 + 31, 240, 0, ""}};
    for (const auto& [what, day, sum, lastInvoice, paid] : invoices) {
        const Purchase invoice{.date = DateTime::local(2026, 3, 1).dayAfter(day - 1), .lines = {{.qty = 1, .unitPrice = sum}}};
        QStringList found;
        for (const Purchase* delivery : paidBy(invoice, byOrder, DateTime::local(2026, 3, 1).dayAfter(lastInvoice - 1)))
            found << delivery->id;
        EXPECT_EQ(found.join(' ').toStdString(), paid) << what;
    }
}

TEST(PaidDeliveries, AreFoundByTheirArticles) {
    const auto with = [](double qty, double price) {
        return Purchase{.lines = {{.qty = qty, .unitPrice = price, .itemId = "screen"}}};
    };
    const Purchase two = with(2, 40), one = with(1, 40);
    const QList<Deliveries> byOrder{{&two, &one}};
    EXPECT_EQ(paidBy(with(3, 41), byOrder, {}), byOrder[0]) << "for another price";
    EXPECT_EQ(paidBy(with(2, 45), byOrder, {}), Deliveries{&two});
    EXPECT_EQ(paidBy(with(4, 31), byOrder, {}), Deliveries()) << "which is no shipping";
}

}  // namespace
