/*
 * Sends messages through sendSms to a local test server and checks what each provider would
 * receive and what the user reads when it fails. A test takes its settings from shopWith, and
 * failedText sends and turns a ServiceError into its text. The fixture's client keeps the address
 * that was asked for, while its server keeps the raw request and gives the prepared answer. Other
 * tests look at the request or the letters alone, without sending.
 */
#include "messaging/sms.h"

#include "messaging/outgoing.h"
#include "messaging/sms_letters.h"

#include "support/await.h"
#include "support/http_test_server.h"

namespace {

// The spaces around key, account and sender are meant: the expected requests hold them trimmed.
// The slash in the account shows that it is encoded in the path, as AC%2F1, but stays plain in the
// Basic authorization.
AppSettings shopWith(const QString& provider) {
    AppSettings settings;
    settings.countryCode = "DK";
    settings.smsProvider = provider;
    settings.smsKey = " key ";
    settings.smsAccount = " AC/1 ";
    settings.smsSender = " Fixit ";
    return settings;
}

// Returns an empty text when the message went out, so "" is the expected value for success.
// Exceptions other than ServiceError pass through and fail the test.
std::string failedText(const AppSettings& settings, const QString& number = "12 34 56 78") {
    try {
        await(sendSms(settings, number, "Hi Zoë & co"));
    } catch (const ServiceError& error) {
        return error.message.toStdString();
    }
    return "";
}

class Sms : public testing::Test {
protected:
    HttpTestServer server;
    RedirectedHttpClient client{server};
};

TEST_F(Sms, SpeaksTheFormOfEachProvider) {
    EXPECT_EQ(failedText(shopWith("twilio")), "");
    EXPECT_EQ(client.asked.toEncoded(), "https://api.twilio.com/2010-04-01/Accounts/AC%2F1/Messages.json");
    EXPECT_TRUE(server.request.startsWith("POST /2010-04-01/Accounts/AC%2F1/Messages.json HTTP/1.1\r\n"));
    EXPECT_TRUE(server.request.contains("Authorization: Basic " + QByteArray("AC/1:key").toBase64() + "\r\n"));
    // In a form body a plus stands for a space, so the plus of the number has to arrive as %2B.
    EXPECT_EQ(server.body(), "To=%2B4512345678&From=Fixit&Body=Hi+Zo%C3%AB+%26+co");

    // Emptied before each further send, so that the checks below cannot be met by what the
    // previous request left.
    server.request.clear();
    EXPECT_EQ(failedText(shopWith("gatewayapi-eu")), "");
    EXPECT_EQ(client.asked, QUrl("https://gatewayapi.eu/rest/mtsms"));
    EXPECT_TRUE(server.request.contains("Authorization: Token key\r\n"));
    EXPECT_EQ(server.body(),
              R"({"sender":"Fixit","message":"Hi Zoë & co","encoding":"UCS2","recipients":[{"msisdn":4512345678}]})");

    server.request.clear();
    AppSettings nameless = shopWith("gatewayapi");
    // A sender of nothing but spaces is the same as none: the key is then left out of the body
    // instead of being sent empty.
    nameless.smsSender = " ";
    EXPECT_EQ(failedText(nameless), "");
    EXPECT_EQ(client.asked, QUrl("https://gatewayapi.com/rest/mtsms"));
    EXPECT_EQ(server.body(), R"({"message":"Hi Zoë & co","encoding":"UCS2","recipients":[{"msisdn":4512345678}]})");
}

TEST(SmsLetters, FitOneMessageUnlessTheTextNeedsItsOwn) {
    // One message holds 70 characters in UCS-2, so these 70 push whatever stands before them over
    // the limit.
    const QString rest(70, 'x');
    // Replacing is all or nothing. Cyrillic has no substitute, so that text keeps its ë as well;
    // 10² would turn into 102, so its Ł stays too. 1½ becomes "1 1/2" with a space, as 11/2 would
    // be another number.
    const std::pair<QString, QString> cases[] = {
        {"Dzień dobry Łukasz", "Dzień dobry Łukasz"},  // short enough with any letters
        {"Dzień dobry Łukasz: „Ø” – 1\u00a0234 kr…" + rest, "Dzien dobry Lukasz: \"Ø\" - 1 234 kr..." + rest},
        {"Добър ден, Zoë" + rest, "Добър ден, Zoë" + rest},
        {"In ½ Stunde – 1½ h" + rest, "In 1/2 Stunde - 1 1/2 h" + rest},
        {"Łukasz: 10²" + rest, "Łukasz: 10²" + rest},  // which is no 102
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(smsLetters(text), expected);
}

// The ø is part of the GSM 7-bit alphabet, the ń is not, and only the second makes the request
// name UCS2.
TEST_F(Sms, NamesTheAlphabetOnlyWhereItIsNeeded) {
    EXPECT_FALSE(smsRequest(shopWith("gatewayapi"), "12345678", "Hej Søren").body.contains("encoding"));
    EXPECT_TRUE(smsRequest(shopWith("gatewayapi"), "12345678", "Dzień dobry").body.contains(R"("encoding":"UCS2")"));
}

TEST_F(Sms, SaysWhyAMessageDidNotGoOut) {
    // 401 and 403 speak of the key whatever the body says. Otherwise the provider's own message is
    // shown, even if it is a number, and the status code where the body has none. The key itself
    // is replaced by *** if the provider repeats it.
    const struct {
        QByteArray status, body;
        std::string message;
    } answers[] = {
        {"401 No", R"({"message":"x"})", "The SMS provider did not accept the key. Check it in Settings."},
        {"403 No", "", "The SMS provider did not accept the key. Check it in Settings."},
        {"400 No", R"({"message":"Invalid sender"})", "The SMS provider refused the message: Invalid sender"},
        {"400 No", R"({"message":"Token key is unknown"})", "The SMS provider refused the message: Token *** is unknown"},
        {"400 No", R"({"message":42})", "The SMS provider refused the message: 42"},
        {"500 No", "<html>", "The SMS provider refused the message: 500"},
        {"422 No", "[]", "The SMS provider refused the message: 422"},
    };
    for (const auto& [status, body, message] : answers) {
        server.answer = HttpTestServer::answerWith(status, body);
        EXPECT_EQ(failedText(shopWith("gatewayapi")), message);
    }
    // The request did arrive here, so the text must not claim that nothing was sent: whoever tries
    // again might send it twice.
    server.losesAnswers = true;
    EXPECT_EQ(failedText(shopWith("gatewayapi")),
              "The SMS may have been sent: the connection broke before the provider answered.");
    // Comes last, since no further answer is possible once the server is closed.
    server.close();
    EXPECT_EQ(failedText(shopWith("gatewayapi")), "Could not reach the SMS provider. Check the internet connection.");
}

TEST_F(Sms, WhoeverEndsTheProgramWaitsForWhatGoesOut) {
    bool noted = false;
    // The settings are taken by value because the coroutine outlives the temporary it is called
    // with. The flag is a reference to the test's own variable, which lives until the coroutine is
    // done.
    const auto sendAndNote = [](AppSettings settings, bool& noted) -> QCoro::Task<> {
        co_await sendSms(settings, "12 34 56 78", "Hi");
        noted = true;
    };
    // A QCoro task starts at once and runs to its first wait, so the message is already on its way
    // when allSent is called.
    const QCoro::Task<> sending = sendAndNote(shopWith("gatewayapi"), noted);
    EXPECT_FALSE(noted);
    await(Outgoing::allSent(std::chrono::seconds(10)));
    EXPECT_TRUE(noted);
}

TEST_F(Sms, AsksNobodyWhenItCannotBeSent) {
    EXPECT_EQ(failedText(AppSettings()), "Set up an SMS provider in Settings first.");
    // A text without digits and one with two numbers are both refused: nobody guesses which number
    // is meant.
    for (const char* number : {"none", "033 1234567 0170 1234567"})
        EXPECT_EQ(failedText(shopWith("twilio"), number), "The customer has no usable phone number.");
    EXPECT_TRUE(client.asked.isEmpty());
}

TEST_F(Sms, GoesOutWithoutAskingOnlyForTheChosenKinds) {
    EXPECT_TRUE(sendsAutomatically(shopWith("gatewayapi"), MessageKind::ready));
    EXPECT_FALSE(sendsAutomatically(shopWith("gatewayapi"), MessageKind::quote));
    // Without a provider even a chosen kind does not go out by itself.
    EXPECT_FALSE(sendsAutomatically(AppSettings(), MessageKind::ready));
}

}  // namespace
