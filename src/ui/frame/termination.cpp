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

#include <windows.h>

#include <QCoreApplication>

namespace ui {

namespace {
std::function<void()> endProgram;

/// In a thread of its own. Once this returns, the system ends the program.
BOOL WINAPI passOn(DWORD) {
    if (qApp) QMetaObject::invokeMethod(qApp, endProgram, Qt::QueuedConnection);
    Sleep(INFINITE);
    return TRUE;
}
}  // namespace

/// The session's end is told by Qt. This is for a console from which the program was started.
void onTermination(QObject*, std::function<void()> end) {
    endProgram = std::move(end);
    SetConsoleCtrlHandler(passOn, TRUE);
}

}  // namespace ui

#endif
