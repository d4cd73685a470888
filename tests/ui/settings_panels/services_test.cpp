/*
 * Drives the settings page as a user would and lets its test buttons talk to servers inside the
 * test process. Mail goes through a real SmtpClient to an SmtpTestServer, while SMS and assistant
 * requests are led to an HttpTestServer by RedirectedHttpClient. A test sets the server's next
 * reply, clicks, waits for the sentence the page shows, and then looks at what the server received
 * or what the settings hold. Settings are changed both by typing into the page and directly
 * through change(), so the page must also follow changes made behind it.
 */
#include "messaging/curl.h"
#include "messaging/email.h"
#include "panels_fixture.h"
#include "support/http_test_server.h"
#include "support/smtp_test_server.h"

namespace {

// Puts its own mail client in place for the length of one test. The client is handed the
// certificate for localhost, which is the host name the tests connect to.
class EmailPanelTest : public PanelsTest {
protected:
    // Members are constructed before this body runs, so the pointer handed out is to a finished
    // client.
    EmailPanelTest() { setMailClient(&client); }
    // The body runs before the member is destroyed, so the global pointer is cleared while the
    // client still exists.
    ~EmailPanelTest() override { setMailClient(nullptr); }

    // Fills in the account with the password last, because the button has to be seen disabled
    // while only the password is lacking. The server must already listen, as its port is typed in.
    void enterAccount(const SmtpTestServer& server) {
        open(documents);
        // The blanks have to be dropped before connecting, or the name would not resolve.
        type("Mail server (SMTP)", " localhost ");
        type("Port", QString::number(server.serverPort()));
        type("User name", "shop@example.com");
        EXPECT_FALSE(isEnabled(test)) << "there is no password yet";
        type("Password or app password", "secret ");
    }

    const QString test = "Send a test email";
    SmtpClient client{TestCertificate::forLocalhost().certificate.toPem()};
};

// One server and one open page go through success, another recipient, a refused login and no
// server at all. Each step relies on the fields the steps before it left filled in.
TEST_F(EmailPanelTest, ATestMailGoesOutAndTellsWhatToDoIfNot) {
    SmtpTestServer server(SmtpTestServer::startTls);
    enterAccount(server);
    click(test);
    ASSERT_TRUE(waitFor("Test email sent to shop@example.com."));
    EXPECT_TRUE(server.message.contains("Subject: Test email from Tinkerloft"));
    // Unlike the host name, the password keeps its trailing blank, since a blank can be part of a
    // password.
    EXPECT_EQ(settings().smtpPassword, "secret ");

    // Without a shop address the mail went to the user name. With one it goes there, and the
    // blanks around it are gone.
    change([](AppSettings& settings) { settings.email = " desk@example.com "; });
    click(test);
    EXPECT_TRUE(waitFor("Test email sent to desk@example.com."));

    server.loginReply = "535 5.7.8 Bad credentials";
    click(test);
    const QString refused = "The mail server did not accept the user name or password. Many providers need an app password here.";
    EXPECT_TRUE(waitFor(refused));
    drive::grab(*page, "settings_documents");
    // Another sender does not answer a refused login, so the message has to stay. Another password
    // does, so the message goes as soon as it is typed.
    type("Send as (optional)", "repairs@example.com");
    EXPECT_TRUE(shows(refused));
    type("Password or app password", "another");
    EXPECT_FALSE(shows(refused)) << "it was said of another password";

    // With the listener gone the connection itself fails, which must be told apart from the
    // refused login.
    server.close();
    click(test);
    EXPECT_TRUE(waitFor("Could not reach the mail server. Check the server name, the port and the internet connection."));
}

// A stored password belongs to one host and one user. Changing either of them forgets it, so that
// it can't be sent elsewhere, while a change of port keeps it.
TEST_F(EmailPanelTest, AStoredPasswordIsNeitherShownNorTakenToAnotherServer) {
    const auto store = [&](const char* password) {
        change([&](AppSettings& settings) {
            settings.smtpHost = "mail.example";
            settings.smtpUser = "shop@example.com";
            settings.smtpPassword = password;
        });
    };
    const QString field = "Password or app password";
    store("hush");
    open(documents);
    // Eight dots stand for the four letters of "hush", so the field does not give away the length.
    EXPECT_EQ(textOf(field), "••••••••");
    type("Port", "465");
    EXPECT_EQ(settings().smtpPassword, "hush");
    // The password is stored again after each round because the change just made has wiped it.
    // That also puts the host and user back.
    for (const char* account : {"Mail server (SMTP)", "User name"}) {
        type(account, "mine.example");
        EXPECT_EQ(settings().smtpPassword, "") << account;
        store("hush");
    }

    // The keys go in one by one with the cursor behind the dots. The first must replace the whole
    // placeholder, or the dots would become part of the new password.
    drive::findField(*page, field)->setFocus();
    drive::press(*page, Qt::Key_End);
    QTest::keyClicks(drive::findField(*page, field), "new");
    EXPECT_EQ(textOf(field), "new");
    type("User name", "shop2@example.com");
    EXPECT_EQ(settings().smtpPassword, "new") << "who typed it just now has a typing error in the account to mend";
}

TEST_F(EmailPanelTest, NoEncryptionNoLogin) {
    SmtpTestServer server(SmtpTestServer::none);
    enterAccount(server);
    click(test);
    EXPECT_TRUE(waitFor("The mail server does not offer a secure connection on this port. Try port 465 or 587."));
}

// The default 587 stands in for whatever is not a whole port number. "2,5" becomes neither 2 nor
// 25, and 70000 is above 65535 and must not wrap around to 4464. As 465 is stored first, the later
// rows show that the default really replaces an earlier value.
TEST_F(EmailPanelTest, WhatIsNoPortIsTheUsualOne) {
    open(documents);
    for (const auto& [text, port] : {std::pair{"465", 465}, {"", 587}, {"2,5", 587}, {"-25", 587}, {"70000", 587}}) {
        type("Port", text);
        EXPECT_EQ(settings().smtpPort, port) << text;
    }
}

// The result of a test mail may arrive after its page is gone. The mail is left waiting, the page
// is switched, and only then is the connection ended.
TEST_F(EmailPanelTest, MayBeLeftWhileTheServerIsSilent) {
    QTcpServer silent;
    // No port is given, so the system picks a free one. It has to listen before serverPort() is
    // asked for below.
    silent.listen(QHostAddress::LocalHost);
    change([&](AppSettings& settings) {
        settings.smtpHost = "localhost";
        settings.smtpPort = silent.serverPort();
        settings.smtpUser = "shop@example.com";
        settings.smtpPassword = "secret";
    });
    open(documents);
    click(test);
    EXPECT_FALSE(isEnabled(test));
    open(money);
    // Closing the listener and dropping its connection ends the wait. Then the worker threads are
    // waited for, and settle() lets what they posted reach the interface before the page is opened
    // again.
    silent.close();
    delete silent.nextPendingConnection();
    curl::threads()->waitForDone();
    drive::settle();
    open(documents);
    EXPECT_TRUE(isEnabled(test));
}

// ---- SMS -----------------------------------------------------------------------------------

TEST_F(PanelsTest, ATestSmsGoesToTheShop) {
    HttpTestServer server;
    // Requests end at the local server, while client.asked keeps the address that was really
    // meant, so the provider's host can be checked.
    const RedirectedHttpClient client(server);
    const QString test = "Send a test SMS to the shop phone";
    // The country supplies the prefix: "12 34 56 78" has to leave as 4512345678.
    change([](AppSettings& settings) { settings.countryCode = "DK"; });
    open(documents);
    EXPECT_FALSE(shows(test));
    choose("SMS provider", "GatewayAPI (EU platform)");
    type("API token", " token ");
    type("Sender name", "Fixit");
    EXPECT_FALSE(isEnabled(test)) << "the shop has no phone";

    // Any text in the phone field enables the button. That it is no number shows only on the
    // click, and then no request may go out.
    change([](AppSettings& settings) { settings.phone = "ask inside"; });
    click(test);
    EXPECT_TRUE(waitFor("The shop's phone number can't get an SMS. Correct it under Your shop."));
    EXPECT_EQ(server.requests, 0);

    change([](AppSettings& settings) { settings.phone = "12 34 56 78"; });
    click(test);
    EXPECT_TRUE(waitFor("Test SMS sent to 12 34 56 78."));
    EXPECT_EQ(client.asked.host(), "gatewayapi.eu");
    EXPECT_TRUE(server.request.contains("Authorization: Token token\r\n"));
    EXPECT_TRUE(server.body().contains("4512345678"));

    // The result belonged to the former provider and goes with it. The sender name is carried
    // over, but the button waits for the account field that only the new provider asks for.
    choose("SMS provider", "Twilio");
    EXPECT_FALSE(shows("Test SMS sent to 12 34 56 78.")) << "it was another provider";
    EXPECT_EQ(textOf("Sender number"), "Fixit");
    EXPECT_FALSE(isEnabled(test)) << "this provider needs the account too";
    type("Account SID", "AC1");
    server.answer = HttpTestServer::answerWith("401 Unauthorized", "{}");
    click(test);
    EXPECT_TRUE(waitFor("The SMS provider did not accept the key. Check it in Settings."));
}

TEST_F(PanelsTest, MessagesThatGoOutByThemselvesAreChosen) {
    open(documents);
    choose("SMS provider", "Twilio");
    // Choosing a provider is enough to have this message sent automatically. Switching it off must
    // leave an empty list.
    EXPECT_TRUE(drive::isOn(*page, "Ready to collect")) << "the box stands below the message of that name";
    click("Ready to collect");
    EXPECT_EQ(settings().smsAuto, QStringList());
}

// ---- the assistant -------------------------------------------------------------------------

TEST_F(PanelsTest, TheAssistantsKeyIsChecked) {
    HttpTestServer server;
    const RedirectedHttpClient client(server);
    open(advanced);
    // A key of blanks counts as no key. Below, blanks around a real key are left out of the
    // header.
    type("API key", "   ");
    EXPECT_FALSE(isEnabled("Check key"));
    type("API key", " sk-1 ");
    server.answer = HttpTestServer::answerWith("200 OK", R"({"content": []})");
    click("Check key");
    EXPECT_TRUE(waitFor("The key works."));
    EXPECT_TRUE(server.request.contains("x-api-key: sk-1\r\n"));
    // The verdict is about the key, so another model does not clear it. The next request has to
    // name the model chosen here.
    choose("Model", "Claude Sonnet 5.5 · More accurate, costs more");
    EXPECT_TRUE(shows("The key works."));
    drive::grab(*page, "settings_advanced");

    server.answer = HttpTestServer::answerWith("403 Forbidden", "{}");
    click("Check key");
    EXPECT_TRUE(waitFor("The AI key was not accepted. Check it in Settings."));
    EXPECT_TRUE(server.body().contains("claude-sonnet-5-5"));
}

}  // namespace
