#pragma once
#include <QCoroTask>
#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>
#include <QWebSocketServer>
#include <functional>
#include <memory>
#include <vector>

#include "link/web_request.h"
#include "link/wire.h"

/// The main computer's one port: browsers, media files and the connections of other PCs. Whoever asks has a few
/// seconds and a few kilobytes to say what for; when strangers become too many, the oldest has to go.
class WebServer : public QTcpServer {
public:
    using Answer = std::function<QCoro::Task<WebAnswer>(WebRequest)>;
    using Admits = std::function<bool(const WebRequest& head)>;

    WebServer();
    ~WebServer() override;

    /// Answers every path that begins so. A request with a larger body, or whose head isn't admitted, is refused before it
    /// is read.
    void serve(const QByteArray& prefix, qint64 mostBytes, Answer answer, Admits admits = {});
    /// Hands over each WebSocket that is opened at this path. It counts as a stranger's until keep().
    void accept(const QString& path, std::function<void(std::shared_ptr<Wire>)> take);
    void keep(const Wire& wire);

protected:
    void incomingConnection(qintptr descriptor) override;

private:
    friend class WebConnection;
    struct Route {
        QByteArray prefix;
        qint64 mostBytes;
        Answer answer;
        Admits admits;
    };
    void forget(QTcpSocket* stranger);
    const Route* routeOf(const QByteArray& path) const;
    /// Room for more of a body that came, or not now. Given back when the connection goes.
    bool reserve(qint64 bytes);

    std::vector<Route> m_routes;
    std::vector<std::pair<QString, std::function<void(std::shared_ptr<Wire>)>>> m_wires;
    QWebSocketServer m_upgrader;
    std::deque<QPointer<QTcpSocket>> m_strangers;  ///< oldest first
    qint64 m_reserved = 0;
};
