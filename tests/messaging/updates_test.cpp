/*
 * Checks which version texts count as newer than 2.0.0 and which address findUpdate offers for
 * them. A fake client answers in place of the network. It lives on the test's stack, so
 * setHttpClient(nullptr) has to come before the test ends.
 */
#include "messaging/updates.h"

#include <gtest/gtest.h>

#include "messaging/http_client.h"
#include "support/await.h"

// Missing numbers count as 0, a fourth number and whatever follows + are ignored, and an
// unreadable text is never newer.
TEST(Updates, CompareThreeNumbers) {
    for (const char* newer : {"2.0.1", "2.1", "3", "v2.1", "2.0.1-rc2", "2.0.10"}) EXPECT_TRUE(isNewer(newer)) << newer;
    for (const char* other : {"2.0.0", "2.0.0+7", "2.0.0.9", "2", "1.9.9", "", "x"}) EXPECT_FALSE(isNewer(other)) << other;
}

TEST(Updates, AreOfferedWithASafeAddress) {
    struct Feed : HttpClient {
        HttpAnswer answer;
        QCoro::Task<HttpAnswer> send(HttpRequest request) override {
            EXPECT_EQ(request.url, QUrl(makerSite() + "/latest.json"));
            co_return answer;
        }
    } feed;
    setHttpClient(&feed);
    // An empty address means that no update was found. An update without an acceptable https
    // address leads to makerSite() instead.
    const auto found = [&](int status, const char* json) {
        feed.answer = {status, json};
        return await(findUpdate()).value_or(UpdateInfo{}).url;
    };
    EXPECT_EQ(found(200, R"({"version":"2.1","platforms":{"windows":"https://a.example/w"},"download":"https://a.example/d"})"),
              "https://a.example/w");
    EXPECT_EQ(found(200, R"({"version":2.5,"platforms":{"windows":null},"download":"https://a.example/d"})"),
              "https://a.example/d");
    for (const char* unsafe : {"http://a.example/d", "file:///etc/passwd", "javascript:x", "https:", ""})
        EXPECT_EQ(found(200, ("{\"version\":\"3\",\"download\":\"" + std::string(unsafe) + "\"}").c_str()), makerSite())
            << unsafe;
    for (const char* nothing : {"", "[]", "{}", R"({"version":"2.0.0"})"}) EXPECT_EQ(found(200, nothing), "") << nothing;
    EXPECT_EQ(found(404, R"({"version":"3"})"), "");
    setHttpClient(nullptr);
}
