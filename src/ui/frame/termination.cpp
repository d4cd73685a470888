#include "ui/frame/termination.h"

#ifdef Q_OS_UNIX
#include <unistd.h>
#include <QSocketNotifier>
#include <csignal>

namespace ui {

namespace {
int signalPipe[2] = {-1, -1};

/// A signal handler may do no more than this.
void passOn(int) {
    const char mark = 0;
    [[maybe_unused]] const auto written = ::write(signalPipe[1], &mark, 1);
}
}  // namespace

void onTermination(QObject* owner, std::function<void()> end) {
    if (signalPipe[0] < 0 && ::pipe(signalPipe) != 0) return;
    auto* notifier = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, owner);
    QObject::connect(notifier, &QSocketNotifier::activated, owner, [end = std::move(end)] {
        char mark;
        if (::read(signalPipe[0], &mark, 1) == 1) end();
    });
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) std::signal(signal, passOn);
}

}  // namespace ui

#else

namespace ui {
void onTermination(QObject*, std::function<void()>) {}  // the session's end is told by Qt
}  // namespace ui

#endif
