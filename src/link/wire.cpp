#include "link/wire.h"

#include <QNetworkProxy>
#include <QPointer>
#include <QUrl>

#include "link/crypto.h"
#include "util/turn.h"
#include "util/worker.h"

namespace {

using namespace std::chrono_literals;

// All the strangers that a web server lets in must not cost more than a few megabytes.
constexpr quint64 kStrangersText = 8 * 1024;
constexpr size_t kStrangersWaiting = 4;
constexpr quint64 kMostText = 512 * 1024 * 1024;
constexpr size_t kMostWaiting = 1000;

// A pulled cable is noticed after the third beat; on a slow line the pieces of a large text arrive in time for it.
constexpr auto kBeat = 4s;
constexpr int kMostSilentBeats = 2;
constexpr qsizetype kPiece = 0xFFFF;         // the most that a frame with a short head takes
constexpr qint64 kMostUnsent = 1024 * 1024;  // of a large text; copied in less than a millisecond

constexpr qsizetype kLarge = 256 * 1024;  // above this a message is packed, and worked on elsewhere

/// An IPv6 address stands in brackets.
QString hostPart(const QString& address) { return address.contains(u':') ? "[" + address + "]" : address; }

void limitTexts(QWebSocket& socket, quint64 most) {
    socket.setMaxAllowedIncomingFrameSize(most);
    socket.setMaxAllowedIncomingMessageSize(most);
}

/// A piece of a text as a WebSocket sends it. Who connected masks what he says.
QByteArray frameOf(QByteArray piece, bool isFirst, bool isLast, bool isMasked) {
    const char masked = isMasked ? char(0x80) : 0;
    QByteArray frame(1, char((isLast ? 0x80 : 0) | (isFirst ? 1 : 0)));
    if (piece.size() < 126) {
        frame += char(masked | piece.size());
    } else {
        frame += char(masked | 126);
        frame += char(piece.size() >> 8);
        frame += char(piece.size());
    }
    if (isMasked) {
        const QByteArray mask = randomBytes(4);
        char* const bytes = piece.data();
        for (qsizetype i = 0; i < piece.size(); ++i) bytes[i] ^= mask[i % 4];
        frame += mask;
    }
    return frame + piece;
}

}  // namespace

// ---- a wire ----------------------------------------------------------------------------------

Wire::Wire(QWebSocket* socket, QTcpSocket* line) : m_socket(socket), m_line(line), m_mostWaiting(kStrangersWaiting) {
    m_socket->setParent(nullptr);
    limitTexts(*m_socket, kStrangersText);
    m_socket->setReadBufferSize(2 * kStrangersText);  // what is no text yet counts too
    m_socket->setOutgoingFrameSize(kPiece);
    connect(m_socket, &QWebSocket::textMessageReceived, this, &Wire::receive);
    connect(m_socket, &QWebSocket::stateChanged, this, [this](QAbstractSocket::SocketState state) {
        if (state == QAbstractSocket::UnconnectedState) ended();  // also when nobody answered
    });
    connect(m_socket, &QWebSocket::aboutToClose, this, &Wire::ended);
    // A large text on a slow line is a sign of life with each of its pieces.
    connect(m_socket, &QWebSocket::textFrameReceived, this, [this] {
        m_silentBeats = 0;
        m_news.prolong();
    });
    connect(m_socket, &QWebSocket::pong, this, [this] {
        m_silentBeats = 0;
        m_alive.end();
    });
    connect(m_socket, &QWebSocket::bytesWritten, this, [this] {
        if (m_socket->bytesToWrite() > 0) {
            m_silentBeats = 0;
        } else {
            m_room.end();
            if (!m_sendsLarge) m_drained.end();
        }
    });
    m_heart.callOnTimeout(this, [this] { beat(); });
    m_heart.setInterval(kBeat);
    connect(m_socket, &QWebSocket::connected, &m_heart, qOverload<>(&QTimer::start));
    if (m_socket->state() == QAbstractSocket::ConnectedState) m_heart.start();
}

Wire::~Wire() {
    // What was sent may still be on its way.
    m_socket->disconnect(this);
    QObject::connect(m_socket, &QWebSocket::disconnected, m_socket, &QObject::deleteLater);
    QTimer::singleShot(5s, m_socket, &QObject::deleteLater);
    const auto state = m_socket->state();
    if (state == QAbstractSocket::ConnectedState || state == QAbstractSocket::ClosingState)
        m_socket->close();
    else
        m_socket->deleteLater();
}

QCoro::Task<std::shared_ptr<Wire>> Wire::connectTo(QString address, int port, QString path, Time within, CancelPtr cancel) {
    if (cancel->isCancelled()) co_return {};
    auto* socket = new QWebSocket;
    const auto wire = std::make_shared<Wire>(socket);
    socket->setProxy(QNetworkProxy::NoProxy);  // the other PC is in the same building
    connect(socket, &QWebSocket::connected, wire.get(), [&news = wire->m_news] { news.end(); });
    connect(cancel.get(), &Cancellation::changed, wire.get(), [wire = wire.get()] { wire->close(); });
    socket->open(QUrl(QStringLiteral("ws://%1:%2%3").arg(hostPart(address)).arg(port).arg(path)));
    co_await wire->m_news.wait(within);
    if (wire->m_open && socket->state() == QAbstractSocket::ConnectedState) co_return std::shared_ptr(wire);
    co_return {};
}

void Wire::receive(const QString& text) {
    if (!m_open) return;
    m_texts.push_back(text);
    if (m_texts.size() > m_mostWaiting) m_socket->abort();
    m_news.end();
}

QCoro::Task<std::optional<QByteArray>> Wire::next(std::optional<Time> within) {
    const QPointer<Wire> here(this);
    if (m_texts.empty() && m_open) {
        co_await m_news.wait(within);
        if (!here) co_return {};
        if (m_texts.empty()) close();
    }
    if (m_texts.empty()) co_return {};
    const QString text = std::move(m_texts.front());
    m_texts.pop_front();
    co_return text.size() < kLarge ? text.toUtf8() : co_await onWorker([&] { return text.toUtf8(); });
}

void Wire::send(const QString& text) {
    if (m_open) m_socket->sendTextMessage(text);
}

QCoro::Task<> Wire::sendLarge(QByteArray text) {
    const bool hasConnected = !m_line;  // then the socket made the line itself
    const QPointer<QTcpSocket> line(hasConnected ? m_socket->findChild<QTcpSocket*>() : m_line.get());
    if (!line) {
        send(QString::fromUtf8(text));
        co_return;
    }
    m_sendsLarge = true;
    for (qsizetype at = 0; m_open && line && at < text.size(); at += kPiece) {
        const bool isLast = at + kPiece >= text.size();
        line->write(frameOf(text.mid(at, kPiece), at == 0, isLast, hasConnected));
        if (line->bytesToWrite() >= kMostUnsent) co_await m_room.wait();
    }
    m_sendsLarge = false;
    if (m_socket->bytesToWrite() == 0) m_drained.end();
}

void Wire::trust() {
    limitTexts(*m_socket, kMostText);
    m_socket->setReadBufferSize(0);
    m_mostWaiting = kMostWaiting;
}

void Wire::close() {
    if (!m_open) return;
    m_socket->state() == QAbstractSocket::ConnectedState ? m_socket->close() : m_socket->abort();
    ended();
}

void Wire::ended() {
    m_open = false;
    m_heart.stop();
    m_news.end();
    m_drained.end();
    m_room.end();
    m_alive.end();
}

QCoro::Task<bool> Wire::answers(Time within) {
    const QPointer<Wire> here(this);
    m_silentBeats = std::max(m_silentBeats, 1);
    m_socket->ping();
    co_await m_alive.wait(within);
    co_return (here && m_open && m_silentBeats == 0);
}

QCoro::Task<> Wire::sent(Time within) {
    if (m_open && (m_sendsLarge || m_socket->bytesToWrite() > 0)) co_await m_drained.wait(within);
}

void Wire::beat() {
    if (m_silentBeats++ < kMostSilentBeats) return m_socket->ping();
    m_socket->abort();
    ended();
}

// ---- a sealed wire ---------------------------------------------------------------------------

static QByteArray withBegun(const QByteArray& message, QByteArray begun) {
    return begun.isEmpty() ? message : begun += ',' + message.sliced(1);
}

QCoro::Task<> SealedWire::send(const std::function<void(JsonWriter&)>& fields, QByteArray begun) {
    const std::shared_ptr<Wire> wire = m_wire;
    const QByteArray key = m_key, message = writeMessage([&](JsonWriter&json) {
                                      fields(json);
                                      json.key("dir").value(m_own == End::main ? "m" : "d");
                                      json.key("ctr").value(++m_sent);
                                      if (!session.isEmpty()) json.key("session").value(std::string_view(session));
                                  });
    const Turn turn(m_sends);
    co_await turn.before();
    if (begun.size() + message.size() < kLarge) {
        wire->send(QString::fromLatin1(seal(key, withBegun(message, std::move(begun)))));
        co_return;
    }
    const auto sealed = [&] { return seal(key, qCompress(withBegun(message, std::move(begun)), 1)); };
    co_await wire->sendLarge(co_await onWorker(sealed));
}

QCoro::Task<std::optional<Message>> SealedWire::next(std::optional<Wire::Time> within) {
    const std::shared_ptr<Wire> wire = m_wire;
    const auto text = co_await wire->next(within);
    if (!text) co_return {};
    const auto read = [key = m_key, text = *text]() -> std::optional<Message> {
        try {
            const QByteArray message = open(key, text);
            return readMessage(message.startsWith('{') ? message : qUncompress(message));
        } catch (const LinkAuthError&) {
            return {};
        }
    };
    auto message = text->size() < kLarge ? read() : co_await onWorker(read);
    if (message && accept(*message)) co_return std::move(message);
    m_isStrange = !message;
    wire->close();
    co_return {};
}

/// A member gets every message, so none may be missing for it.
bool SealedWire::accept(const Message& message) {
    const qint64 number = message.number("ctr");
    const QByteArray named = message.text("session").toLatin1();
    if (session.isEmpty() && m_own == End::member) session = named;
    const bool isNext = m_own == End::member ? number == m_received + 1 && !session.isEmpty() : number > m_received;
    if (!isNext || named != session || message.text("dir") != (m_own == End::main ? "d" : "m")) return false;
    m_received = number;
    return true;
}
