// Typing in the searches of a long price list, and scrolling through it.
#include <QLineEdit>
#include <QScrollBar>
#include <QTest>

#include "frames.h"
#include "store/app_store.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"
#include "ui/stock/stocktake.h"

using namespace ui;

namespace {

/// 10,000 items, and orders of which some are on their way.
ShopData longPriceList() {
    ShopData shop;
    const QStringList names{"Battery", "Screen", "Charging port", "Camera glass", "Back cover"};
    // Every twentieth item is a service. 7919 shares no factor with 10,000, so each model number
    // occurs once but in scattered order: item 1 is "Screen model 7919" and item 2 "Charging port
    // model 5838". Stock runs from 0 to 11, so some items have run out.
    for (int i = 0; i < 10'000; ++i)
        shop.items.append({.id = QString("item%1").arg(i),
                           .kind = i % 20 ? ItemKind::part : ItemKind::service,
                           .name = QString("%1 model %2").arg(names[i % names.size()]).arg(i * 7919 % 10'000),
                           .sku = QString("SKU-%1").arg(i),
                           .price = 10.0 + i % 90,
                           .cost = 5,
                           .stock = i % 12,
                           .supplier = QString("Supplier %1").arg(i % 30),
                           .barcode = QString::number(4'000'000'000'000 + i)});
    // 500 orders of 20 lines name each of the 10,000 items exactly once: order 3 holds item60 to
    // item79. Every tenth order is still on its way, which makes 50 orders and 1,000 items.
    for (int i = 0; i < 500; ++i) {
        PurchaseOrder order{.number = QString::number(i), .status = i % 10 ? OrderStatus::received : OrderStatus::sent};
        for (int line = 0; line < 20; ++line) order.lines << OrderLine{.itemId = QString("item%1").arg(i * 20 + line)};
        shop.orders.append(order);
    }
    return shop;
}

class Shell : public Screen {
    View build() override { return priceListPage(); }
};

// Does nothing, for measuring the price list itself; co_return makes it a coroutine like the two
// below, so all three fit the same parameter.
Flow none(QWidget*) { co_return; }
Flow stocktake(QWidget* from) { co_await showStocktake(from); }
Flow picker(QWidget* from) { co_await pickPriceItem(from, DeviceType::phone); }

/// Each change until the screen is painted.
template <class Change>
void frames(benchmark::State& state, Flow (*open)(QWidget*), Change change) {
    AppStore shop({}, {});
    shop.apply(longPriceList());
    setStore(&shop);
    {
        Shell shell;
        timing::show(shell);
        // Opened ahead of the timed loop and given time to appear, so that a dialog's field can
        // have the focus by the first key.
        open(&shell);
        timing::settle();
        timing::frames(state, shell, change);
        // Has to happen while the shell and the store are still there; the turns of the event loop
        // after it let the closing finish.
        Navigator::of(&shell).closeAll();
        timing::settle();
    }
    setStore(nullptr);
}

/// Types a word letter by letter and takes it back, over and over.
void type(benchmark::State& state, Flow (*open)(QWidget*)) {
    frames(state, open, [](Shell& shell, int round) {
        const QString word = "battery";
        // "battery" has 7 letters, so a cycle is 14 rounds: steps 0 to 6 type and steps 7 to 13
        // delete.
        const qsizetype step = round % (2 * word.size());
        QWidget* field = shell.focusWidget();
        // With a dialog open, the focused field is the one to type in. Where no line edit has the
        // focus, as may be on the bare price list, the first one found is used.
        if (!qobject_cast<QLineEdit*>(field)) field = shell.findChild<QLineEdit*>();
        if (step < word.size())
            QTest::keyClicks(field, word.mid(step, 1));
        else
            QTest::keyClick(field, Qt::Key_Backspace);
    });
}
void scroll(benchmark::State& state) {
    frames(state, none, [](Shell& shell, int round) {
        // Starts over from the top after 5,000 rounds.
        shell.findChild<ScrollWidget*>()->verticalScrollBar()->setValue(round * 120 % 600'000);
    });
}

BENCHMARK_CAPTURE(type, priceList, none)->Unit(benchmark::kMillisecond);
// The first picker is only the name shown in the results, the second is the function that opens
// the dialog.
BENCHMARK_CAPTURE(type, picker, picker)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type, stocktake, stocktake)->Unit(benchmark::kMillisecond);
BENCHMARK(scroll)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) { return timing::run(argc, argv); }
