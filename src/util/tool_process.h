#pragma once
#include <QCoroTask>
#include <QProcess>
#include <chrono>

/// What an outside program printed.
struct ToolResult {
    int code = 0;  ///< its exit code; -1 when it was stopped or broke down
    QString out, err;
    QString all() const { return (out + '\n' + err).trimmed(); }
};

#ifdef Q_OS_WIN
/// A program of the system, by its place in the system's folder. By its name alone one from the current folder might run.
QString systemProgram(const QString& path);
#endif

/// One run of an outside program: without a shell, with nothing to read, and in a group of its own, so that it is stopped
/// with all that it started. What it prints beyond some megabytes is read and dropped.
class ToolProcess : public QProcess {
public:
    ToolProcess();
    ~ToolProcess() override;
    /// In the folder in which it lies. False when the system refuses.
    QCoro::Task<bool> start(QString path, QStringList arguments);
    void stop();
    /// False when it was stopped because it took longer.
    QCoro::Task<bool> end(std::chrono::milliseconds timeout);
    /// What it has printed until now.
    ToolResult result() const;

private:
    QByteArray m_out, m_err;
#ifdef Q_OS_WIN
    void* m_group = nullptr;  ///< a job object: all its processes end at once
#endif
};
