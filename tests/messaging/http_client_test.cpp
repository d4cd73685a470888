#include <gmock/gmock.h>

#include "support/await.h"
#include "support/http_test_server.h"

namespace {

using std::chrono::milliseconds;

class Http : public testing::Test {
protected:
    HttpRequest request(const QString& path = "/") const {
        return {.url = QUrl("https://localhost:" + QString::number(server.serverPort()) + path)};
    }
    int errorFor(const HttpRequest& request) {
        try {
            await(client.send(request));
        } catch (const HttpError& error) {
            return error.kind;
        }
        return -1;
    }

    HttpTestServer server;
    NetworkHttpClient client{{TestCertificate::forLocalhost().certificate}};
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
    // Where a host has two addresses, Qt notices the end of the connection only by the time it takes.
    server.answer = "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf";
    HttpRequest half = request();
    half.bodyWithin = half.answerWithin = milliseconds(500);
    EXPECT_THAT(errorFor(half), testing::AnyOf(HttpError::network, HttpError::timeout));

    server.answer.clear();
    HttpRequest impatient = request();
    impatient.answerWithin = milliseconds(50);
    EXPECT_EQ(errorFor(impatient), HttpError::timeout);

    server.close();
    EXPECT_EQ(errorFor(request()), HttpError::network);
}

TEST_F(Http, SendsNothingToAServerWithoutATrustedCertificate) {
    client = NetworkHttpClient();
    EXPECT_EQ(errorFor(request()), HttpError::notSecure);
    EXPECT_EQ(server.request, "");
}

TEST_F(Http, CarriesNoKeyToWhereAPostIsRedirected) {
    HttpTestServer other;
    server.answer =
        "HTTP/1.1 307 Moved\r\nContent-Length: 0\r\nLocation: https://localhost:" + QByteArray::number(other.serverPort()) +
        "/\r\n\r\n";
    HttpRequest post = request();
    post.method = "POST";
    EXPECT_EQ(await(client.send(post)).status, 307);
    EXPECT_EQ(other.request, "");
}

}  // namespace
