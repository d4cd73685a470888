#pragma once
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <algorithm>

/// Stands between a member and its main computer: what the member sends passes at a shop's bad Wi-Fi speed, and the line can
/// break.
class SlowLine {
public:
    SlowLine(int port, qint64 bytesPerSecond) {
        m_server.listen(QHostAddress::LocalHost);
        QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this, port] {
            QTcpSocket *const near = m_server.nextPendingConnection(), *const far = new QTcpSocket(near);
            near->setReadBufferSize(kUnread);
            far->connectToHost(QHostAddress::LocalHost, quint16(port));
            QObject::connect(far, &QTcpSocket::readyRead, near, [=] { near->write(far->readAll()); });
            QObject::connect(far, &QTcpSocket::disconnected, near, &QTcpSocket::disconnectFromHost);
            QObject::connect(near, &QTcpSocket::disconnected, near, &QObject::deleteLater);
            QObject::connect(near, &QObject::destroyed, &m_server, [this, near] { std::erase(m_lines, Line(near, nullptr)); });
            m_lines.emplace_back(near, far);
        });
        m_steps.callOnTimeout([this, step = bytesPerSecond / kStepsPerSecond] { pass(step); });
        m_steps.start(1000 / kStepsPerSecond);
    }
    ~SlowLine() { breakAll(); }

    int port() const { return m_server.serverPort(); }
    qint64 sent() const { return m_sent; }  ///< bytes that the member's messages and files took
    void breakAll() {
        for (const Line& line : std::vector(m_lines)) line.near->abort();
    }

private:
    struct Line {
        Line(QTcpSocket* near, QTcpSocket* far) : near(near), far(far) {}
        bool operator==(const Line& other) const { return near == other.near; }
        QTcpSocket *near, *far;
    };
    static constexpr int kStepsPerSecond = 50, kUnread = 16 * 1024;

    /// All that is under way shares the line.
    void pass(qint64 most) {
        const auto waits = [](const Line& line) {
            return line.far->state() == QTcpSocket::ConnectedState && line.near->bytesAvailable() > 0;
        };
        const qint64 each = most / std::max<qint64>(1, std::ranges::count_if(m_lines, waits));
        for (const Line& line : m_lines)
            if (waits(line)) m_sent += line.far->write(line.near->read(each));
    }

    QTcpServer m_server;
    QTimer m_steps;
    std::vector<Line> m_lines;
    qint64 m_sent = 0;
};
