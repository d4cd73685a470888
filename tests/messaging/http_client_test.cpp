/*
 * Runs NetworkHttpClient against a local TLS test server and draws the line between an answer and
 * an error: a complete reply comes back whatever its status, while one that breaks off, comes
 * late, grows too large or lacks a trusted certificate throws HttpError. Other tests look at what
 * reached the server, to prove that a POST is not repeated and that a key does not follow a
 * redirect.
 */
#include <gmock/gmock.h>

#include "support/await.h"
#include "support/http_test_server.h"
#include "util/worker.h"

namespace {

using std::chrono::milliseconds;

class Http : public testing::Test {
protected:
    HttpRequest request(const QString& path = "/") const {
        return {.url = QUrl("https://localhost:" + QString::number(server.serverPort()) + path)};
    }
    // Turns the exception into its kind for comparison; -1 stands for no error.
    int errorFor(const HttpRequest& request) {
        try {
            await(client.send(request));
        } catch (const HttpError& error) {
            return error.kind;
        }
        return -1;
    }

    HttpTestServer server;
    NetworkHttpClient client{TestCertificate::forLocalhost().certificate.toPem()};
};

TEST_F(Http, EveryCompleteAnswerIsAnAnswer) {
    for (const int status : {200, 302, 400, 401, 404, 500, 503}) {
        server.answer = HttpTestServer::answerWith(QByteArray::number(status) + " Said", "why");
        HttpRequest post = request();
        post.method = "POST";
        const HttpAnswer answer = await(client.send(post));
        EXPECT_EQ(answer.status, status);
        EXPECT_EQ(answer.body, "why");
    }
}

TEST_F(Http, AnAnswerThatBreaksOffOrNeverComesIsAnError) {
    // 100 bytes are promised and 4 come.
    server.answer = "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf";
    EXPECT_EQ(errorFor(request()), HttpError::network);

    server.answer.clear();
    HttpRequest impatient = request();
    impatient.answerWithin = milliseconds(50);
    EXPECT_EQ(errorFor(impatient), HttpError::timeout);

    server.close();
    EXPECT_EQ(errorFor(request()), HttpError::network);
}

// Qt paints with the threads of its own pool, and everything else that takes its time has the workers.
TEST_F(Http, WhoeverWaitsForAnAnswerTakesNobodysThread) {
    server.answer.clear();
    HttpRequest impatient = request();
    impatient.answerWithin = milliseconds(50);
    auto waiting = client.send(impatient);
    // Counted while the request is still under way. The task is awaited afterwards, so that it
    // ends before the fixture does.
    EXPECT_EQ(QThreadPool::globalInstance()->activeThreadCount() + workers()->activeThreadCount(), 0);
    EXPECT_THROW(await(std::move(waiting)), HttpError);
}

TEST_F(Http, AnAnswerHasALimitAlsoWhenItComesPacked) {
    // qCompress() puts a length of 4 bytes before the zlib stream, which is no part of what HTTP
    // calls deflate.
    const QByteArray packed = qCompress(QByteArray(1'000'000, ' ')).mid(4);
    server.answer = "HTTP/1.1 200 OK\r\nContent-Encoding: deflate\r\nContent-Length: " + QByteArray::number(packed.size()) +
                    "\r\n\r\n" + packed;
    HttpRequest get = request();
    EXPECT_EQ(await(client.send(get)).body.size(), 1'000'000);
    // The limit applies to the unpacked size: the packed bytes are far fewer, yet one byte below
    // the million is refused.
    get.largestAnswer = 999'999;
    EXPECT_EQ(errorFor(get), HttpError::network);
}

TEST_F(Http, SendsNothingToAServerWithoutATrustedCertificate) {
    // Replaced by a client that was not given the test certificate.
    client = NetworkHttpClient();
    EXPECT_EQ(errorFor(request()), HttpError::notSecure);
    EXPECT_EQ(server.request, "");
}

TEST_F(Http, NeverSendsAPostAgainByItself) {
    server.losesAnswers = true;
    HttpRequest post = request();
    post.method = "POST";
    post.body = QByteArray(1'100'000, 'x');  // for so much, some clients ask first and then send again
    EXPECT_EQ(errorFor(post), HttpError::network);
    EXPECT_EQ(server.requests, 1);
    EXPECT_EQ(server.request.count("POST /"), 1);
}

TEST_F(Http, CarriesNoKeyToWhereItIsRedirected) {
    HttpTestServer other;
    other.answer = HttpTestServer::answerWith("200 OK", "there");
    server.answer =
        "HTTP/1.1 307 Moved\r\nContent-Length: 0\r\nLocation: https://localhost:" + QByteArray::number(other.serverPort()) +
        "/new\r\n\r\n";
    HttpRequest ask = request();
    ask.headers = {{"X-Api-Key", "secret"}};
    HttpRequest post = ask;
    post.method = "POST";
    // A redirected POST is not sent on; the caller gets the 307 itself. The GET below is followed,
    // but without its key header.
    EXPECT_EQ(await(client.send(post)).status, 307);
    EXPECT_EQ(other.request, "");

    EXPECT_EQ(await(client.send(ask)).body, "there");
    EXPECT_TRUE(server.request.contains("X-Api-Key: secret"));
    EXPECT_FALSE(other.request.contains("secret")) << other.request.constData();
}

}  // namespace
