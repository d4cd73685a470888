#include "util/tool_process.h"

#include <QCoreApplication>
#include <QCoroProcess>
#include <QFileInfo>

#ifdef Q_OS_UNIX
#include <unistd.h>
#include <csignal>
#else
#include <windows.h>
#endif

namespace {

void keep(QByteArray& text, const QByteArray& piece) {
    constexpr qsizetype most = 8 * 1024 * 1024;
    text += piece.left(most - text.size());
}

}  // namespace

#ifdef Q_OS_WIN
QString systemProgram(const QString& path) {
    return qEnvironmentVariable("SystemRoot", qEnvironmentVariable("windir", "C:\\Windows")) + "\\" + path;
}
#endif

ToolProcess::ToolProcess() {
    connect(this, &QProcess::readyReadStandardOutput, [this] { keep(m_out, readAllStandardOutput()); });
    connect(this, &QProcess::readyReadStandardError, [this] { keep(m_err, readAllStandardError()); });
#ifdef Q_OS_WIN
    m_group = CreateJobObjectW(nullptr, nullptr);
    connect(this, &QProcess::started, [this] {
        const HANDLE started = OpenProcess(PROCESS_SET_QUOTA | PROCESS_TERMINATE, FALSE, DWORD(processId()));
        AssignProcessToJobObject(m_group, started);
        CloseHandle(started);
    });
#endif
    // Who waits for it is never resumed once the program ends.
    if (qApp) connect(qApp, &QCoreApplication::aboutToQuit, this, &ToolProcess::stop);
}

ToolProcess::~ToolProcess() {
    disconnect();
    stop();
#ifdef Q_OS_WIN
    CloseHandle(m_group);
#endif
}

QCoro::Task<bool> ToolProcess::start(QString path, QStringList arguments) {
    setWorkingDirectory(QFileInfo(path).path());
#ifdef Q_OS_UNIX
    setChildProcessModifier([] { setpgid(0, 0); });
#endif
    if (!co_await qCoro(static_cast<QProcess&>(*this)).start(path, arguments)) co_return false;
    closeWriteChannel();
    co_return true;
}

void ToolProcess::stop() {
    if (processId() <= 0) return;
#ifdef Q_OS_WIN
    TerminateJobObject(m_group, 1);
#else
    ::kill(-pid_t(processId()), SIGKILL);
#endif
    kill();
}

QCoro::Task<bool> ToolProcess::end(std::chrono::milliseconds timeout) {
    if (state() == QProcess::NotRunning || co_await qCoro(static_cast<QProcess&>(*this)).waitForFinished(timeout)) co_return true;
    stop();
    waitForFinished(2000);
    co_return false;
}

ToolResult ToolProcess::result() const {
    const bool ended = state() == QProcess::NotRunning && exitStatus() == QProcess::NormalExit;
    return {ended ? exitCode() : -1, QString::fromUtf8(m_out), QString::fromUtf8(m_err)};
}
