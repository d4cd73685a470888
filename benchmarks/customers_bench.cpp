// Typing in the search of all customers and of all devices, and scrolling through them.
#include <QKeyEvent>
#include <QLineEdit>
#include <QScrollBar>

#include "frames.h"
#include "support/made_up_shop.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

using namespace ui;

namespace {

class Shell : public Screen {
public:
    explicit Shell(View (*page)()) : m_page(page) {}
    View build() override { return m_page(); }

private:
    // A plain function pointer, so pages are handed over by name and build() calls the function
    // anew each time.
    View (*const m_page)();
};

/// Each change until the page is painted.
template <class Change>
void frames(benchmark::State& state, View (*page)(), Change change) {
    // The order matters: the shop is filled and set before the shell is made, and the shell is
    // destroyed at the end of the inner scope, before the store is unset. Only the loop within
    // timing::frames is timed, not this preparation.
    AppStore shop({}, {});
    shop.apply(MadeUpShop({.jobs = 20'000, .customers = 15'000, .devices = 20'000, .sales = 0}).build());
    setStore(&shop);
    {
        Shell shell(page);
        timing::frames(state, shell, change);
    }
    setStore(nullptr);
}

/// Types a word letter by letter and takes it back, over and over.
void type(benchmark::State& state, View (*page)(), const QString& word) {
    frames(state, page, [&](Shell& shell, int round) {
        // "holm" has 4 letters, so a cycle takes 8 rounds: steps 0 to 3 type h, o, l, m, and steps
        // 4 to 7 take them back. The field is empty again when the cycle restarts.
        const qsizetype step = round % (2 * word.size());
        auto* field = shell.findChild<QLineEdit*>();
        const bool types = step < word.size();
        // A line edit inserts the text of the event, not its key code, so Key_A will do for every
        // letter.
        QKeyEvent key(QEvent::KeyPress, types ? Qt::Key_A : Qt::Key_Backspace, {}, types ? word.mid(step, 1) : QString());
        QApplication::sendEvent(field, &key);
    });
}
void scroll(benchmark::State& state, View (*page)()) {
    frames(state, page, [](Shell& shell, int round) {
        // Moves 120 pixels a round and is back at the top after 7,500 rounds.
        shell.findChild<ScrollWidget*>()->verticalScrollBar()->setValue(round * 120 % 900'000);
    });
}

BENCHMARK_CAPTURE(type, customers, customersPage, "holm")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type, customersByPhone, customersPage, "45123")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type, devices, devicesPage, "lenovo")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(scroll, customers, customersPage)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(scroll, devices, devicesPage)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) { return timing::run(argc, argv); }
