#include "link/web_server.h"

#include <QTimer>
#include <algorithm>

namespace {

using namespace std::chrono_literals;

constexpr size_t kMostStrangers = 300;  // a process on Linux has about a thousand files to open
constexpr qint64 kMostHead = 16 * 1024;
constexpr qint64 kMostUnread = 1024 * 1024;  // of answers to a stranger's pings, which Qt gives by itself
constexpr qint64 kMostReserved = 256 * 1024 * 1024;
constexpr auto kHeadWithin = 10s, kProgressWithin = 20s, kFarewell = 5s;
constexpr qint64 kProgress = 1024;  // what a transfer must move in that time, or end

bool isBelow(const QTcpSocket& socket, const QWebSocket& webSocket) {
    return socket.peerPort() == webSocket.peerPort() && socket.peerAddress() == webSocket.peerAddress();
}

}  // namespace

/// One request and its answer. It lives as long as its socket, which it owns unless that becomes a WebSocket.
class WebConnection : public QObject {
public:
    WebConnection(WebServer* server, QTcpSocket* socket) : QObject(server), m_server(server), m_socket(socket) {
        socket->setParent(this);
        socket->setReadBufferSize(64 * 1024);
        connect(socket, &QTcpSocket::readyRead, this, &WebConnection::read);
        connect(socket, &QTcpSocket::disconnected, this, &QObject::deleteLater);
        connect(socket, &QTcpSocket::bytesWritten, this, [this](qint64 bytes) { progress(bytes); });
        m_patience.setSingleShot(true);
        m_patience.callOnTimeout(this, [this] { m_socket->abort(); });
        m_patience.start(kHeadWithin);
    }
    ~WebConnection() override { m_server->m_reserved -= m_reserved; }

private:
    void read() {
        if (m_stage == Stage::head) readHead();
        if (m_stage == Stage::body) readBody();
        if (m_stage == Stage::done) m_socket->readAll();  // else the answer would be lost with it
    }

    void readHead() {
        const QByteArray seen = m_socket->peek(kMostHead);
        const qsizetype end = seen.indexOf("\r\n\r\n");
        if (end < 0) {
            if (seen.size() >= kMostHead) refuse(400);
            return;
        }
        if (!parse(seen.first(end))) return refuse(400);
        if (m_request.headers.value("upgrade").toLower() == "websocket") return upgrade();
        m_socket->skip(end + 4);

        m_route = m_server->routeOf(m_request.path);
        bool isNumber = true;
        const QByteArray length = m_request.headers.value("content-length", "0");
        m_missing = length.toLongLong(&isNumber);
        if (!m_route) return refuse(404);
        if (!isNumber || m_missing < 0 || m_request.headers.contains("transfer-encoding")) return refuse(411);
        if (m_missing > m_route->mostBytes) return refuse(413);
        if (m_route->admits && !m_route->admits(m_request)) return refuse(403);
        if (m_request.headers.value("expect").toLower() == "100-continue") m_socket->write("HTTP/1.1 100 Continue\r\n\r\n");
        m_stage = Stage::body;
        m_patience.start(kProgressWithin);
    }

    /// The request line and the headers.
    bool parse(const QByteArray& head) {
        const QList<QByteArray> lines = head.split('\n');
        const QList<QByteArray> request = lines.first().trimmed().split(' ');
        if (request.size() != 3 || !request[2].startsWith("HTTP/1.")) return false;
        m_request.method = request[0].toUpper();
        m_request.path = request[1].split('?').first();
        for (const QByteArray& line : lines.mid(1)) {
            const qsizetype colon = line.indexOf(':');
            if (colon < 1) return false;
            const QByteArray name = line.first(colon).toLower();
            if (m_request.headers.contains(name) && name == "content-length") return false;
            m_request.headers.insert(name, line.mid(colon + 1).trimmed());
        }
        return true;
    }

    void upgrade() {
        const auto& wires = m_server->m_wires;
        if (std::ranges::none_of(wires, [&](const auto& wire) { return wire.first.toUtf8() == m_request.path; }))
            return refuse(404);
        m_patience.stop();
        m_socket->disconnect(this);
        connect(m_socket, &QTcpSocket::disconnected, m_socket, &QObject::deleteLater);
        m_socket->setParent(&m_server->m_upgrader);  // until they have shaken hands, some events later
        m_socket->setReadBufferSize(0);
        m_server->m_upgrader.handleConnection(m_socket);
        connect(m_socket, &QTcpSocket::readyRead, m_socket, [socket = m_socket] {
            if (socket->bytesToWrite() > kMostUnread) socket->abort();
        });
        deleteLater();
    }

    void readBody() {
        const QByteArray bytes = m_socket->read(m_missing);
        m_request.body += bytes;
        progress(bytes.size());
        m_missing -= bytes.size();
        if (!m_server->reserve(bytes.size())) return refuse(503);
        m_reserved += bytes.size();
        if (m_missing > 0) return;
        m_stage = Stage::done;
        m_patience.stop();
        m_server->forget(m_socket);
        answer();
    }

    QCoro::Task<> answer() {
        const QPointer<WebConnection> here(this);
        try {
            const WebAnswer answer = co_await m_route->answer(m_request);
            if (here) write(answer);
        } catch (const std::exception& error) {
            qWarning("shop link: %s", error.what());
            if (here) m_socket->abort();
        }
    }

    void refuse(int status) {
        m_stage = Stage::done;
        write({.status = status});
    }

    void write(const WebAnswer& answer) {
        QByteArray head = "HTTP/1.1 " + QByteArray::number(answer.status) + " \r\n";
        if (!answer.type.isEmpty()) head += "Content-Type: " + answer.type + "\r\n";
        for (const auto& [name, value] : answer.headers) head += name + ": " + value + "\r\n";
        head += "Content-Length: " + QByteArray::number(answer.body.size()) + "\r\nConnection: close\r\n\r\n";
        m_socket->write(head);
        if (m_request.method != "HEAD") m_socket->write(answer.body);
        // Whoever is still sending could not read the answer if we hung up now.
        m_patience.start(m_missing > 0 ? kFarewell : kProgressWithin);
        if (m_missing <= 0) m_socket->disconnectFromHost();
    }

    void progress(qint64 bytes) {
        m_moved += bytes;
        if (m_moved < kProgress || !m_patience.isActive() || m_stage == Stage::head) return;
        m_moved = 0;
        m_patience.start(kProgressWithin);
    }

    WebServer* const m_server;
    QTcpSocket* const m_socket;
    enum class Stage { head, body, done } m_stage = Stage::head;
    WebRequest m_request;
    const WebServer::Route* m_route = nullptr;
    qint64 m_missing = 0;  ///< of the body
    qint64 m_reserved = 0, m_moved = 0;
    QTimer m_patience;
};

WebServer::WebServer() : m_upgrader(QStringLiteral("Tinkerloft"), QWebSocketServer::NonSecureMode) {
    setListenBacklogSize(1000);  // whoever finds no place there tries again only a second later
    connect(&m_upgrader, &QWebSocketServer::newConnection, this, [this] {
        while (QWebSocket* socket = m_upgrader.nextPendingConnection()) {
            QTcpSocket* line = nullptr;
            for (QTcpSocket* below : m_upgrader.findChildren<QTcpSocket*>(Qt::FindDirectChildrenOnly))
                if (isBelow(*below, *socket)) line = below;
            if (line) line->setParent(nullptr);  // a wire may outlive the server
            const auto wire = std::make_shared<Wire>(socket, line);
            for (const auto& [path, take] : m_wires)
                if (path == socket->requestUrl().path()) take(wire);
        }
    });
}

WebServer::~WebServer() {
    close();
    const QObjectList all = children();
    for (QObject* child : all)
        if (auto* connection = dynamic_cast<WebConnection*>(child)) delete connection;
}

void WebServer::serve(const QByteArray& prefix, qint64 mostBytes, Answer answer, Admits admits) {
    m_routes.push_back({prefix, mostBytes, std::move(answer), std::move(admits)});
}

void WebServer::accept(const QString& path, std::function<void(std::shared_ptr<Wire>)> take) {
    m_wires.emplace_back(path, std::move(take));
}

void WebServer::keep(const Wire& wire) {
    for (const auto& stranger : m_strangers)
        if (stranger && isBelow(*stranger, *wire.socket())) {
            QObject::disconnect(stranger, &QTcpSocket::readyRead, stranger, nullptr);  // whole shops may wait for him
            return forget(stranger);
        }
}

void WebServer::incomingConnection(qintptr descriptor) {
    auto* socket = new QTcpSocket;
    if (!socket->setSocketDescriptor(descriptor)) return socket->deleteLater();
    new WebConnection(this, socket);
    std::erase_if(m_strangers, [](const auto& stranger) { return !stranger; });
    m_strangers.emplace_back(socket);
    if (m_strangers.size() <= kMostStrangers) return;
    const auto oldest = m_strangers.front();
    m_strangers.pop_front();
    oldest->abort();
}

void WebServer::forget(QTcpSocket* socket) { std::erase(m_strangers, socket); }

const WebServer::Route* WebServer::routeOf(const QByteArray& path) const {
    const auto route = std::ranges::find_if(m_routes, [&](const Route& r) { return path.startsWith(r.prefix); });
    return route == m_routes.end() ? nullptr : &*route;
}

bool WebServer::reserve(qint64 bytes) {
    if (m_reserved + bytes > kMostReserved) return false;
    m_reserved += bytes;
    return true;
}
