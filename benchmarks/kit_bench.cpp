/*
 * Measures the UI kit by itself, on a made-up page of equal panels without a store. Each benchmark
 * makes a page with as many rows as its argument says, then rebuilds or scrolls it once a round
 * until the frame is painted. The row builder is the same for both kinds of list, so the plain and
 * the lazy one can be compared row for row.
 */
#include <QScrollBar>

#include "frames.h"
#include "ui/kit/kit.h"

using namespace ui;

namespace {

/// A page of panels as the job list shows them.
class Page : public Screen {
public:
    explicit Page(int rows) {
        for (int i = 0; i < rows; ++i) titles << QStringLiteral("Job %1").arg(i);
    }
    QStringList titles;
    // Read by build(), so it has to be set before the page is first shown, as frames() does.
    bool lazy = false;

    View build() override {
        // The title serves as the row's key too, so titles have to differ within the page, and a
        // row whose title changes also changes its key.
        const auto row = [this](const QString& title) {
            return Panel{.child = Row{{IconBadge{"smartphone", color::accentSoft},
                                       Column{{oneLine(title, type::label),
                                               oneLine("Cracked screen, does not charge", type::small, color::dim)},
                                              2}
                                           .expand(),
                                       Pill{"Ready", color::good}, IconButton{"more_vert", "More", [] {}}},
                                      14},
                         .onTap = [this] { rebuild(); }}
                .key(title);
        };
        // The two lists have different types; both are turned into a View so that the conditional
        // has one type.
        return Scroll{
            Column{{Text{"Jobs", type::headline}, lazy ? View(lazyRows(titles, row)) : View(each(titles, row))}}.pad(28)};
    }
};

template <class Change>
void frames(benchmark::State& state, bool lazy, Change change) {
    Page page(int(state.range(0)));
    page.lazy = lazy;
    timing::frames(state, page, change);
}

void rebuildUnchanged(benchmark::State& state) {
    frames(state, false, [](Page& page, int) { page.rebuild(); });
}
void rebuildOneRowChanged(benchmark::State& state) {
    frames(state, false, [](Page& page, int round) {
        // Needs at least four rows. The round number makes the title new each time, so there is
        // always one row that differs.
        page.titles[3] = QStringLiteral("Changed %1").arg(round);
        page.rebuild();
    });
}
void scrollPage(benchmark::State& state) {
    frames(state, false,
           [](Page& page, int round) { page.findChild<ScrollWidget*>()->verticalScrollBar()->setValue(round * 40 % 8000); });
}
void rebuildLongList(benchmark::State& state) {
    frames(state, true, [](Page& page, int) { page.rebuild(); });
}
void scrollLongList(benchmark::State& state) {
    // At 40 pixels a round, it takes 17,500 rounds to return to the top. The plain page above
    // wraps after 200.
    frames(state, true,
           [](Page& page, int round) { page.findChild<ScrollWidget*>()->verticalScrollBar()->setValue(round * 40 % 700'000); });
}

BENCHMARK(rebuildUnchanged)->Arg(300)->Unit(benchmark::kMillisecond);
BENCHMARK(rebuildOneRowChanged)->Arg(300)->Unit(benchmark::kMillisecond);
BENCHMARK(scrollPage)->Arg(300)->Unit(benchmark::kMillisecond);
// Thirty-odd times the rows of the plain list, which is what the lazy rows are there for.
BENCHMARK(rebuildLongList)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(scrollLongList)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) { return timing::run(argc, argv); }
