#pragma once
#include <benchmark/benchmark.h>

#include <QApplication>

#include "ui/kit/kit.h"

/// What the measurements of screens have in common: the time until a change is painted.
namespace timing {

inline void settle() {
    for (int turn = 0; turn < 4; ++turn) QCoreApplication::processEvents();
}

inline void show(QWidget& page) {
    page.resize(1280, 800);
    page.show();
    settle();
}

/// Shows the page and makes a change again and again, each until it is painted.
template <class Page, class Change>
void frames(benchmark::State& state, Page& page, Change change) {
    show(page);
    int round = 0;
    for (auto _ : state) {
        change(page, round++);
        settle();
    }
}

/// Runs the program's benchmarks without a screen.
inline int run(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    ui::applyTheme(app);
    ui::setAnimated(false);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}

}  // namespace timing
