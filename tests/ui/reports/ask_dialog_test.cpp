#include "reports_fixture.h"
#include "support/http_test_server.h"

namespace {

class AskDialogTest : public ReportsTest {
protected:
    AskDialogTest() {
        store->updateSettings([](AppSettings& settings) { settings.aiKey = "sk-secret"; });
        open();
        click("Ask about your shop");
    }
    void type(const QString& question) { drive::type(*shell, "Your question", question); }
    void answer(const QByteArray& text) {
        server.answer = HttpTestServer::answerWith("200 OK", R"({"content":[{"type":"text","text":")" + text + R"("}]})");
    }

    HttpTestServer server;
    RedirectedHttpClient client{server};
};

TEST_F(AskDialogTest, aConversationIsSentWhole) {
    drive::grab(*shell, "ask_empty");
    answer("You made 500 more than in February.");
    server.patience.begin();
    type("How was March?");
    drive::press(*shell, Qt::Key_Return);
    drive::press(*shell, Qt::Key_Return);
    EXPECT_FALSE(drive::find(*shell, "Ask")->isEnabled());
    server.patience.end();
    EXPECT_TRUE(waitFor("You made 500 more than in February."));
    EXPECT_EQ(server.requests, 1);

    server.request.clear();
    answer("Mia.");
    type("  ");
    drive::press(*shell, Qt::Key_Return);
    type("Thanks to whom?");
    click("Ask");
    EXPECT_TRUE(waitFor("Mia."));
    EXPECT_EQ(server.requests, 2);
    const QByteArray sent = server.body();
    EXPECT_LT(sent.indexOf("How was March?"), sent.indexOf("You made 500 more"));
    EXPECT_LT(sent.indexOf("You made 500 more"), sent.indexOf("Thanks to whom?"));
    drive::grab(*shell, "ask_answered");
    shell->resize(800, 600);
    drive::grab(*shell, "ask_answered_800");
}

TEST_F(AskDialogTest, aRefusalIsToldAndTheNextQuestionTakesItAway) {
    server.answer = HttpTestServer::answerWith("401 No", "{}");
    click("What should I reorder?");
    EXPECT_TRUE(waitFor("The AI key was not accepted. Check it in Settings."));
    EXPECT_TRUE(shows("What should I reorder?")) << "it is suggested again";
    server.answer.clear();  // never answered
    click("Who owes us money, and how much?");
    EXPECT_FALSE(shows("The AI key was not accepted. Check it in Settings."));
    click("Close");
    click("Ask about your shop");
    EXPECT_TRUE(shows("Which repairs earn the most?"));
}

}  // namespace
