/*
 * Runs a WebServer on the local host and talks to it through real sockets, so that the tests see
 * what goes over the connection. The fixture registers two request paths and one wire path, then
 * listens. A Visitor collects the raw answer, and accepted wires land in a list from which a test
 * takes its own. Nothing moves until the event loop turns, which is why results are awaited with
 * becomes() or await(). The last test builds its own server, because it has to destroy it halfway.
 */
#include "link/web_server.h"

#include <gtest/gtest.h>

#include "support/linked_pc.h"

namespace {

/// A visitor who writes what he likes.
struct Visitor : QTcpSocket {
    // The text is written before the connection stands; the socket keeps it and sends it once
    // connected.
    explicit Visitor(int port, const QByteArray& text = {}) {
        connect(this, &QTcpSocket::readyRead, this, [this] { answer += readAll(); });
        connectToHost(QHostAddress::LocalHost, quint16(port));
        write(text);
    }
    bool isGone() const { return state() == UnconnectedState; }
    // "HTTP/1.1 " takes nine characters, so the three digits of the status start at index 9.
    QByteArray status() const { return answer.mid(9, 3); }
    QByteArray answer;
};

struct WebServerTest : testing::Test {
    WebServerTest() {
        // The body comes back in capitals, so an answer shows that the handler saw it.
        server.serve("/form", 10, [this](WebRequest request) -> QCoro::Task<WebAnswer> {
            asked = request;
            co_return {.type = "text/plain", .body = request.body.toUpper()};
        });
        // The check sees the head alone and can refuse before a body arrives. No test here passes
        // it, so the empty handler is not reached.
        server.serve("/files", 100, {}, [](const WebRequest& head) { return head.headers.contains("x-own"); });
        server.accept("/link", [this](std::shared_ptr<Wire> wire) { wires << wire; });
        server.listen(QHostAddress::LocalHost);
    }
    WebServer server;
    WebRequest asked;
    QList<std::shared_ptr<Wire>> wires;
};

TEST_F(WebServerTest, AnswersOrRefuses) {
    // The limit of 10 on /form is inclusive: 10 bytes pass, 11 do not. A huge length is refused
    // although no body follows. The last case has no line end at all, so the server must give up
    // on a head that only grows.
    const std::pair<QByteArray, QByteArray> cases[] = {
        {"POST /form?a=1 HTTP/1.1\r\nContent-Length: 10\r\n\r\n0123456789", "200"},
        {"POST /form HTTP/1.1\r\nContent-Length: 11\r\n\r\n0123456789a", "413"},
        {"POST /form HTTP/1.1\r\nContent-Length: 999999999999\r\n\r\n", "413"},
        {"POST /form HTTP/1.1\r\nContent-Length: -1\r\n\r\n", "411"},
        {"POST /form HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nabcde\r\n0\r\n\r\n", "411"},
        {"POST /form HTTP/1.1\r\nContent-Length: 1\r\nContent-Length: 5\r\n\r\nabcde", "400"},
        {"PUT /files HTTP/1.1\r\nContent-Length: 50\r\n\r\n", "403"},  // before any of it came
        {"GET /other HTTP/1.1\r\n\r\n", "404"},
        {"GET /link HTTP/1.1\r\n\r\n", "404"},
        {"GET /form HTTP/1.1\r\nUpgrade: websocket\r\n\r\n", "404"},
        {"nonsense\r\n\r\n", "400"},
        {QByteArray(20'000, 'a'), "400"},
    };
    for (const auto& [text, status] : cases) {
        Visitor visitor(server.serverPort(), text);
        EXPECT_TRUE(becomes([&] { return !visitor.answer.isEmpty(); }));
        EXPECT_EQ(visitor.status(), status) << text.left(80).toStdString();
    }
    // HEAD gets the length of the body, 3 for "ABC", but not the body itself. Waiting for the end
    // first makes sure that nothing follows the empty line.
    Visitor onlyAsks(server.serverPort(), "HEAD /form HTTP/1.1\r\nContent-Length: 3\r\n\r\nabc");
    EXPECT_TRUE(becomes([&] { return onlyAsks.isGone(); }, 2));
    EXPECT_TRUE(onlyAsks.answer.endsWith("Content-Length: 3\r\nConnection: close\r\n\r\n"));
}

TEST_F(WebServerTest, AFormMayComeInPieces) {
    Visitor visitor(server.serverPort());
    // Without this wait the single bytes would gather in the socket and leave together.
    EXPECT_TRUE(becomes([&] { return visitor.state() == QTcpSocket::ConnectedState; }));
    for (const char piece : QByteArray("POST /form HTTP/1.1\r\nX-Own: Yes\r\ncontent-length:3\r\n\r\nabc")) {
        visitor.write(&piece, 1);
        visitor.flush();
        QCoreApplication::processEvents();
    }
    EXPECT_TRUE(becomes([&] { return visitor.isGone(); }, 2));
    EXPECT_TRUE(visitor.answer.endsWith("Content-Length: 3\r\nConnection: close\r\n\r\nABC")) << visitor.answer.toStdString();
    EXPECT_EQ(asked.headers.value("x-own"), "Yes");
}

// Those who say nothing must make room, and never for longer than it takes to ask.
TEST_F(WebServerTest, CrowdsOfStrangersKeepNobodyOut) {
    // A deque, because sockets can be neither copied nor moved, which a growing vector would
    // require.
    std::deque<Visitor> crowd;
    for (int i = 0; i < 400; ++i) {
        crowd.emplace_back(server.serverPort(), "GET /fo");
        EXPECT_TRUE(becomes([&] { return crowd.back().state() == QTcpSocket::ConnectedState; }));
    }
    EXPECT_TRUE(becomes([&] { return crowd.front().isGone(); }));
    Visitor guest(server.serverPort(), "GET /form HTTP/1.1\r\n\r\n");
    EXPECT_TRUE(becomes([&] { return guest.status() == "200"; }));
    // Of the 400 unfinished requests, at least 100 must have been closed by now.
    EXPECT_LE(std::ranges::count_if(crowd, [](const Visitor& v) { return !v.isGone(); }), 300);
}

TEST_F(WebServerTest, AWireCarriesLargeTextsOnlyForThoseItTrusts) {
    const auto cancel = std::make_shared<Cancellation>();
    const QByteArray large(100'000, 'x');
    for (const bool trusted : {false, true}) {
        const auto wire = await(Wire::connectTo("127.0.0.1", server.serverPort(), "/link", std::chrono::seconds(5), cancel));
        ASSERT_TRUE(wire);
        ASSERT_TRUE(becomes([&] { return !wires.isEmpty(); }));
        // Taking the wire out empties the list, so the next round waits for its own.
        const auto accepted = wires.takeFirst();
        if (trusted) accepted->trust();
        wire->send(large);
        // Without trust() the 100,000 bytes are not delivered, and the wire closes.
        EXPECT_EQ(await(accepted->next(std::chrono::seconds(5))) == large, trusted);
        EXPECT_EQ(accepted->isOpen(), trusted);
    }
}

TEST_F(WebServerTest, WhileALargeTextLeavesTheWindowGoesOn) {
    const auto cancel = std::make_shared<Cancellation>();
    const auto wire = await(Wire::connectTo("127.0.0.1", server.serverPort(), "/link", std::chrono::seconds(5), cancel));
    ASSERT_TRUE(wire && becomes([&] { return !wires.isEmpty(); }));
    const auto accepted = wires.takeFirst();
    server.keep(*accepted);
    QByteArray large;
    // Running numbers instead of one repeated letter, so that a lost or swapped piece shows in the
    // comparison.
    for (int i = 0; large.size() < 10'000'000; ++i) large += QByteArray::number(i);
    for (const auto& [from, to] : {std::pair(wire, accepted), std::pair(accepted, wire)}) {
        to->trust();
        int turns = 0;
        // A timer of 0 fires whenever the event loop is free. If sendLarge() held the thread until
        // it was done, turns would stay near zero. The pings sent in between must not damage the
        // text either.
        QTimer window;
        window.callOnTimeout([&, from = from] {
            ++turns;
            from->socket()->ping();
        });
        window.start(0);
        await(from->sendLarge(large));
        EXPECT_GT(turns, 5);
        from->send("done");
        EXPECT_TRUE(await(to->next(std::chrono::seconds(5))) == large);
        EXPECT_EQ(await(to->next(std::chrono::seconds(5))), "done");
    }
}

// However far it had got: left open, the connection would look like a main computer that only takes long.
TEST_F(WebServerTest, WhoReadsNoAnswersToItsPingsIsDropped) {
    QTcpSocket visitor;
    // Nobody reads from this socket, and with a buffer of 1 byte the server's answers soon back
    // up.
    visitor.setReadBufferSize(1);
    visitor.connectToHost(QHostAddress::LocalHost, server.serverPort());
    visitor.write(
        "GET /link HTTP/1.1\r\nHost: a\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
        "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\nSec-WebSocket-Version: 13\r\n\r\n");
    const QByteArray ping = QByteArray("\x89\xFD\0\0\0\0", 6) + QByteArray(125, 'a');
    qint64 sent = 0;
    // A batch is 1000 times 131 bytes and waits until the last one has left, so sent shows roughly
    // what the server took before it hung up. The limit below is about 380 batches. Asking for
    // sent > 0 rules out a connection that ended before the wire stood.
    EXPECT_TRUE(becomes([&] {
        if (visitor.bytesToWrite() == 0 && !wires.isEmpty()) sent += visitor.write(ping.repeated(1000));
        return sent > 0 && visitor.state() == QTcpSocket::UnconnectedState;
    }));
    EXPECT_LT(sent, 50'000'000);
}

TEST(WebServer, HangsUpAtItsEndOnWhoeverIsOpeningAWire) {
    // Each round lets the event loop turn once more before the server goes, so that its end falls
    // into different stages of the handshake.
    for (int events = 0; events < 12; ++events) {
        auto server = std::make_unique<WebServer>();
        server->accept("/link", [](const std::shared_ptr<Wire>&) {});
        server->listen(QHostAddress::LocalHost);
        QWebSocket visitor;
        visitor.open(QUrl(QStringLiteral("ws://127.0.0.1:%1/link").arg(server->serverPort())));
        for (int i = 0; i < events; ++i) QCoreApplication::processEvents();
        server.reset();
        EXPECT_TRUE(becomes([&] { return visitor.state() == QAbstractSocket::UnconnectedState; }, 2)) << events;
    }
}

}  // namespace
