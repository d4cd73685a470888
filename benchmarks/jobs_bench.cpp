// The jobs of a shop that has worked for years, as the user waits for them: each round is one whole frame.
#include <QScrollBar>
#include <QTest>

#include "frames.h"
#include "support/made_up_shop.h"
#include "ui/jobs/jobs_page.h"
#include "ui/pages.h"

using namespace ui;
using timing::settle;

namespace {

// Looks widgets up by their accessible name, as the benchmarks know them, and skips hidden ones
// that may bear the same name. A name that is not found ends the program, so callers never get a
// null pointer.
QWidget* find(QWidget& in, const QString& name) {
    for (QWidget* widget : in.findChildren<QWidget*>())
        if (widget->isVisible() && widget->accessibleName() == name) return widget;
    qFatal("nothing is called %s", qPrintable(name));
}

// One shop for all benchmarks here, made on the first call. It is static and stays set as the
// store, so pages may come and go without unsetting it. Changes that one benchmark makes to a job
// are still there for the next.
AppStore& shop() {
    static AppStore store({}, {});
    if (store.jobs().isEmpty()) {
        store.apply(MadeUpShop().build());
        setStore(&store);
        // The made-up shop ends about here; a later moment would make all of it late.
        static const DateTime now = store.jobs().last().createdAt + days(1);
        // The lambda captures nothing and can still read the moment, because that is static.
        setClock([] { return now; });
    }
    return store;
}

struct Shown {
    Shown() {
        // Comes first, so that the store and the clock are set before the page is made.
        shop();
        page = std::make_unique<JobsPage>();
        timing::show(*page);
    }
    void click(const QString& name) {
        QTest::mouseClick(find(*page, name), Qt::LeftButton);
        settle();
    }
    std::unique_ptr<JobsPage> page;
};

// Each text gets 8 rounds: one key a round, then backspaces for the rounds left over. "anna b" is
// typed in rounds 0 to 5 and loses two letters in rounds 6 and 7; "iphone 1" fills all 8. What
// remains is cleared with the clock stopped, so the next text starts in an empty field. After 40
// rounds the texts repeat.
void typeInto(benchmark::State& state, QWidget& field) {
    const QString texts[] = {"anna b", "iphone 1", "350000", "screen", "45 2"};
    int round = 0;
    for (auto _ : state) {
        const QString& text = texts[round / 8 % 5];
        const int at = round++ % 8;
        at < text.size() ? QTest::keyClicks(&field, text.mid(at, 1)) : QTest::keyClick(&field, Qt::Key_Backspace);
        settle();
        if (at == 7) {
            state.PauseTiming();
            QTest::keyClick(&field, Qt::Key_A, Qt::ControlModifier);
            QTest::keyClick(&field, Qt::Key_Delete);
            settle();
            state.ResumeTiming();
        }
    }
}

void open(benchmark::State& state) {
    shop();
    // The temporary is destroyed at the end of the statement, so a round covers taking the page
    // down as well as showing it. The call above keeps the making of the shop out of the first
    // round.
    for (auto _ : state) Shown();
}
void typeInSearch(benchmark::State& state) {
    Shown shown;
    typeInto(state, *find(*shown.page, "Search job number, customer, device, serial, problem…"));
}
void typeInGlobalSearch(benchmark::State& state) {
    Shown shown;
    const Task<> search = showGlobalSearch(shown.page.get());
    settle();
    typeInto(state, *find(*shown.page, "Name, phone, job number or IMEI"));
    // Closes the search while the page below it still exists, and lets the events of closing run
    // before the page is destroyed.
    Navigator::of(shown.page.get()).closeAll();
    settle();
}
void changeFilter(benchmark::State& state) {
    Shown shown;
    // Neighbours differ, and so do the last and the first, so no click repeats the filter of the
    // click before.
    const QString filters[] = {"Needs you now", "Unpaid", "Closed", "All", "Open"};
    int round = 0;
    for (auto _ : state) shown.click(filters[round++ % 5]);
}
void moveSelection(benchmark::State& state) {
    Shown shown;
    shown.click("All");
    QWidget* list = find(*shown.page, "Jobs");
    for (auto _ : state) {
        QTest::keyClick(list, Qt::Key_Down);
        settle();
    }
}
/// What follows a drop on the board, or a change that another screen made.
void changeOneJob(benchmark::State& state, const QString& view) {
    Shown shown;
    shown.click(view);
    const QString id = shop().jobs().last().id;
    int round = 0;
    for (auto _ : state) {
        // Odd rounds set intake and even ones diagnosing, so from the second round on each call is
        // a real change of status.
        shop().setStatus(id, ++round % 2 ? JobStatus::intake : JobStatus::diagnosing);
        settle();
    }
}
void scroll(benchmark::State& state, const QString& view) {
    Shown shown;
    shown.click(view);
    auto* bar = shown.page->findChild<ScrollWidget*>()->verticalScrollBar();
    int round = 0;
    for (auto _ : state) {
        // The maximum is read anew each round, as the height of the content may change. It must
        // not be 0, so the view has to be taller than the window. With a maximum of 1,000 the bar
        // would be back at 0 in round 25.
        bar->setValue(++round * 40 % bar->maximum());
        settle();
    }
}
void dragCard(benchmark::State& state) {
    Shown shown;
    shown.click("Board");
    QWidget* card = nullptr;
    // Takes the first visible card by the start of its job number. Asking for a focus policy
    // passes over widgets with such a name that can't take the focus.
    for (QWidget* widget : shown.page->findChildren<QWidget*>())
        if (!card && widget->isVisible() && widget->accessibleName().startsWith("TL-") && widget->focusPolicy()) card = widget;
    // The button is pressed once and never released, so all rounds belong to one long drag.
    QTest::mousePress(card, Qt::LeftButton, {}, {20, 20});
    int round = 0;
    for (auto _ : state) {
        ++round;
        // Keeps x within 40 to 839 and y within 60 to 259, and differs from the round before, so
        // each move is a real one.
        const QPointF at(40 + round * 7 % 800, 60 + round % 200);
        // A move has no button of its own; the held left button is in the set of pressed buttons,
        // which is what tells a drag from mere hovering.
        QMouseEvent move(QEvent::MouseMove, at, card->mapToGlobal(at), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(card, &move);
        settle();
    }
}

BENCHMARK(open)->Unit(benchmark::kMillisecond);
BENCHMARK(typeInSearch)->Unit(benchmark::kMillisecond);
BENCHMARK(typeInGlobalSearch)->Unit(benchmark::kMillisecond);
BENCHMARK(changeFilter)->Unit(benchmark::kMillisecond);
BENCHMARK(moveSelection)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeOneJob, list, "List")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeOneJob, board, "Board")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(scroll, list, "List")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(scroll, schedule, "Schedule")->Unit(benchmark::kMillisecond);
BENCHMARK(dragCard)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) { return timing::run(argc, argv); }
