#pragma once
#include <QCoroTask>
#include <QFuture>
#include <QTcpSocket>
#include <QWebSocket>
#include <deque>
#include <functional>
#include <memory>
#include <optional>

#include "link/message.h"
#include "link/pause.h"

/// A WebSocket to another PC of the shop, read like a protocol: send(), then co_await next(). Both ends ask each
/// other for signs of life, so that a PC that lost its power is soon known to be gone.
class Wire : public QObject {
public:
    using Time = std::chrono::milliseconds;

    /// Takes the socket, which speaks over `line`. Until trust() it accepts only short texts, and few.
    explicit Wire(QWebSocket* socket, QTcpSocket* line = nullptr);
    ~Wire() override;
    /// None when nobody answers in time. The wire is closed as soon as it is cancelled, then or later.
    static QCoro::Task<std::shared_ptr<Wire>> connectTo(QString address, int port, QString path, Time within, CancelPtr cancel);

    /// The next text; none when the connection has ended, or is given up since nothing came for so long.
    QCoro::Task<std::optional<QByteArray>> next(std::optional<Time> within = {});
    void send(const QString& text);
    /// Goes piece by piece, as a large text would hold up the window. Nothing else may be sent before this ends.
    QCoro::Task<> sendLarge(QByteArray text);
    void trust();  ///< the peer has shown who it is
    void close();  ///< after what was sent
    bool isOpen() const { return m_open; }
    /// Whether the peer gives a sign of life now.
    QCoro::Task<bool> answers(Time within);
    /// Ends once all that was sent has left, or the connection is gone.
    QCoro::Task<> sent(Time within);
    QWebSocket* socket() const { return m_socket; }

private:
    void receive(const QString& text);
    void ended();
    void beat();

    QWebSocket* const m_socket;
    const QPointer<QTcpSocket> m_line;
    bool m_sendsLarge = false;
    std::deque<QString> m_texts;
    size_t m_mostWaiting;
    bool m_open = true;
    Pause m_news, m_drained, m_room, m_alive;
    QTimer m_heart;
    int m_silentBeats = 0;
};

/// A wire on which every message is sealed with the key that two PCs share, and counted, so that
/// nobody can change, repeat, reorder or leave out any.
class SealedWire {
public:
    enum class End { main, member };

    SealedWire(std::shared_ptr<Wire> wire, QByteArray key, End own)
        : m_wire(std::move(wire)), m_key(std::move(key)), m_own(own) {}

    /// Writes the message's fields; leaves in the order of the calls. A worker may have begun the message with a large one:
    /// `{"key":value`.
    QCoro::Task<> send(const std::function<void(JsonWriter&)>& fields, QByteArray begun = {});
    /// The next message; none when the connection has ended, which a wrong message does too.
    QCoro::Task<std::optional<Message>> next(std::optional<Wire::Time> within = {});

    /// Names this connection. The main computer makes it, the member takes it from the first message.
    QByteArray session;
    qint64 received() const { return m_received; }  ///< the last message's number
    bool isStrange() const { return m_isStrange; }  ///< it ended since the other end does not have our key

private:
    bool accept(const Message& message);

    const std::shared_ptr<Wire> m_wire;
    const QByteArray m_key;
    const End m_own;
    qint64 m_sent = 0, m_received = 0;
    bool m_isStrange = false;
    QFuture<void> m_sends;
};
