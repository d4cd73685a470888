/*
 * Sends emails to a local SMTP test server and checks both ends: the message shown to the user,
 * and the commands and content that the server received. shopWith() points the settings at the
 * server, failureOf() sends, and the fixture puts its client in place for sendShopEmail() before a
 * test and takes it out afterwards. The server keeps apart what came in the clear and what came
 * encrypted, so the tests can prove what was said before TLS began.
 */
#include "messaging/email.h"

#include <gmock/gmock.h>
#include <QElapsedTimer>

#include "support/await.h"
#include "support/smtp_test_server.h"

namespace {

// The spaces around host and user must be trimmed, but those around the password belong to it. The
// name has to be encoded for the header, since ë is not ASCII.
AppSettings shopWith(const SmtpTestServer& server) {
    AppSettings settings;
    settings.businessName = "Zoë's \"Fixit\"";
    settings.smtpHost = " localhost ";
    settings.smtpPort = server.serverPort();
    settings.smtpUser = " shop@example.com ";
    settings.smtpPassword = " secret pass ";
    return settings;
}

// An empty string means that the mail went out. Exceptions other than ServiceError pass through
// and fail the test.
std::string failureOf(const AppSettings& settings, const QString& to = "customer@example.com", const QString& subject = "Hi",
                      const QString& body = "Hi", const QList<EmailAttachment>& attachments = {}) {
    try {
        await(sendShopEmail(settings, body, subject, to, attachments));
    } catch (const ServiceError& error) {
        return error.message.toStdString();
    }
    return "";
}

/// The content of the part that follows the given text, decoded.
QByteArray partAfter(const QByteArray& message, const QByteArray& start) {
    // The first empty line after the given text ends the headers of the part, and the 4 skips it.
    // The content runs to the next boundary; the decoder passes over its line breaks.
    const qsizetype at = message.indexOf("\r\n\r\n", message.indexOf(start)) + 4;
    return QByteArray::fromBase64(message.mid(at, message.indexOf("\r\n--", at) - at));
}

class Email : public testing::Test {
protected:
    void SetUp() override { setMailClient(&client); }
    // The client ends with the fixture, so the pointer to it is withdrawn first.
    void TearDown() override { setMailClient(nullptr); }

    // Knows the test server's own certificate, which the system does not vouch for.
    SmtpClient client{TestCertificate::forLocalhost().certificate.toPem()};
};

TEST_F(Email, SwitchesToTlsBeforeItLogsInAndDeliversTheMessage) {
    SmtpTestServer server(SmtpTestServer::startTls);
    QByteArray pdf;
    // Since 7 and 256 share no factor, the bytes run through all 256 values, zeros and line breaks
    // among them.
    for (int i = 0; i < 100'000; ++i) pdf += char(i * 7);
    // A lone dot ends a message in SMTP, so the text after it arrives only if the client escapes
    // that line.
    const QString body = "Hi Jürgen,\n.\nready for 50 €\n";

    // The line break in the subject must not begin a new header, or the mail would name a second
    // recipient.
    EXPECT_EQ(failureOf(shopWith(server), " customer@example.com ", "Invoice · 7\r\nBcc: spy@example.com", body,
                        {{"Rechnung_Ä7.pdf", pdf}}),
              "");

    EXPECT_TRUE(server.inTheClear.endsWith("STARTTLS\r\n")) << server.inTheClear.constData();
    EXPECT_FALSE(server.inTheClear.contains("AUTH"));
    EXPECT_TRUE(server.inTheClear.startsWith("EHLO [127.0.0.1]\r\n")) << "the PC's own name may be none that servers take";
    // Zero bytes separate the fields, so the length has to be given: 1 + 16 + 1 + 13 = 31.
    const QByteArray login = QByteArray("\0shop@example.com\0 secret pass ", 31).toBase64();
    // The login may come on the same line as AUTH PLAIN or on a line of its own.
    EXPECT_TRUE(server.encrypted.contains("AUTH PLAIN " + login) || server.encrypted.contains(login));
    EXPECT_TRUE(server.encrypted.contains("MAIL FROM:<shop@example.com>"));
    EXPECT_TRUE(server.encrypted.contains("RCPT TO:<customer@example.com>"));

    const QByteArray& message = server.message;
    EXPECT_TRUE(message.contains("From: =?UTF-8?B?" + QByteArray("Zoë's \"Fixit\"").toBase64() + "?= <shop@example.com>\r\n"));
    EXPECT_TRUE(message.contains("To: <customer@example.com>\r\n"));
    EXPECT_FALSE(message.contains("\r\nBcc:"));
    EXPECT_TRUE(message.contains("Hi J=C3=BCrgen,\r\n.\r\nready for 50 =E2=82=AC\r\n")) << message.left(1500).constData();
    EXPECT_TRUE(message.contains("Content-Type: application/pdf\r\n"));
    // The file name is percent-encoded: Ä becomes %C3%84, and the 7 behind it is part of the name.
    EXPECT_EQ(partAfter(message, "Rechnung_%C3%847.pdf"), pdf);
}

TEST_F(Email, SpeaksTlsFromTheFirstByteOnThePortForIt) {
    SmtpTestServer server(SmtpTestServer::directTls);
    SmtpServer account = smtpServerFor(shopWith(server));
    EXPECT_FALSE(account.directTls);
    // Direct TLS is derived from port 465, as the end of this test shows. The test server listens
    // on another port, so it is set by hand.
    account.directTls = true;
    const QString body = ".\nJürgen \n" + QString(100, 'x') + "=";
    await(client.send({.from = "shop@example.com", .to = "customer@example.com", .subject = "S", .body = body}, account));
    EXPECT_TRUE(server.message.contains("Subject: S\r\n"));
    EXPECT_FALSE(server.message.contains("multipart")) << "text alone is no part of anything";
    // Quoted-printable allows 76 characters a line: 75 x and the "=" that marks the break, then
    // the other 25 with the final "=" written as =3D. A space at the end of a line becomes =20.
    const QByteArray sent = ".\r\nJ=C3=BCrgen=20\r\n" + QByteArray(75, 'x') + "=\r\n" + QByteArray(25, 'x') + "=3D\r\n";
    EXPECT_TRUE(server.message.contains("\r\n\r\n" + sent)) << server.message.constData();

    AppSettings settings;
    settings.smtpPort = 465;
    EXPECT_TRUE(smtpServerFor(settings).directTls);
}

TEST_F(Email, SendsNothingSecretWithoutASecureConnection) {
    SmtpTestServer plain(SmtpTestServer::none);
    EXPECT_EQ(failureOf(shopWith(plain)),
              "The mail server does not offer a secure connection on this port. Try port 465 or 587.");
    EXPECT_FALSE(plain.inTheClear.contains("AUTH") || plain.inTheClear.contains("MAIL")) << plain.inTheClear.constData();

    // Without the extra certificate, that of the test server is unknown. The refusal must come
    // before the first encrypted command.
    SmtpClient trustingTheSystemOnly;
    setMailClient(&trustingTheSystemOnly);
    SmtpTestServer unknown(SmtpTestServer::startTls);
    EXPECT_EQ(failureOf(shopWith(unknown)),
              "The mail server's certificate is not valid. Check the server name, and the date and time of this computer.");
    EXPECT_EQ(unknown.encrypted, QByteArrayList());
}

TEST_F(Email, SaysWhyAMailDidNotGoOut) {
    SmtpTestServer server(SmtpTestServer::startTls);
    // One reply in two lines: the code 550 goes from both, and their texts are joined by a space.
    server.recipientReply = "550-5.1.1 No such\r\n550 5.1.1 mailbox";
    EXPECT_EQ(failureOf(shopWith(server)), "The mail server refused the message: 5.1.1 No such 5.1.1 mailbox");

    const std::string later = "The mail server can't take the message right now. Try again in a few minutes.";
    server.recipientReply = "450 4.2.0 Greylisted";
    EXPECT_EQ(failureOf(shopWith(server)), later);
    // 454 is temporary, so it must not be reported as a wrong password, as 535 is below.
    server.loginReply = "454 4.7.0 Temporary authentication failure";
    EXPECT_EQ(failureOf(shopWith(server)), later);

    server.loginReply = "535 5.7.8 Bad credentials: secret pass";
    EXPECT_EQ(failureOf(shopWith(server)),
              "The mail server did not accept the user name or password. Many providers need an app password here.");

    // Asks the client directly, because sendShopEmail() puts its own text in place of this error.
    // The server's reply repeats the password, which must not reach what().
    try {
        await(client.send({.from = "shop@example.com", .to = "customer@example.com"}, smtpServerFor(shopWith(server))));
        ADD_FAILURE();
    } catch (const MailError& error) {
        EXPECT_THAT(error.what(), testing::Not(testing::HasSubstr("secret")));
    }

    server.loginReply = "235 2.7.0 Welcome";
    server.recipientReply = "250 2.1.5 Ok";
    // The break comes at the closing dot, when the server may already have taken the message.
    // Reporting a plain failure would invite a second copy.
    server.hangsUpAt = ".";
    EXPECT_EQ(failureOf(shopWith(server)),
              "The email may have been sent: the connection broke before the mail server answered.");

    // Made while the server still listens, because the settings need its port.
    AppSettings gone = shopWith(server);
    server.close();
    EXPECT_EQ(failureOf(gone), "Could not reach the mail server. Check the server name, the port and the internet connection.");
    gone.smtpHost = "localhost/x";
    EXPECT_EQ(failureOf(gone), "Could not reach the mail server. Check the server name, the port and the internet connection.");
    EXPECT_EQ(failureOf(AppSettings()), "Set up email sending in Settings first.");
}

TEST_F(Email, WaitsForNoAnswerToItsGoodbye) {
    SmtpTestServer server(SmtpTestServer::startTls);
    // The message has been accepted before the goodbye, so a missing reply to it must neither
    // delay the sender for long nor count as a failure.
    server.ignoresGoodbyes = true;
    QElapsedTimer clock;
    clock.start();
    EXPECT_EQ(failureOf(shopWith(server)), "");
    EXPECT_LT(clock.elapsed(), 10'000);
}

TEST(Reason, IsShortAndKeepsTheShopsSecrets) {
    EXPECT_EQ(reasonFor("Unknown user: shop / pass word", {"pass word", ""}), "Unknown user: shop / ***");
    // 15,000 characters go in; the 301 allowed are 300 and the "…".
    const QString lengthy = reasonFor(QString("<p>Blocked</p> ").repeated(1000), {});
    EXPECT_LE(lengthy.size(), 301);
    EXPECT_TRUE(lengthy.endsWith("…"));
}

TEST_F(Email, TakesOneRecipientAndNothingThatCouldAddMore) {
    SmtpTestServer server(SmtpTestServer::startTls);
    // The address is checked before a connection is made, so the server hears nothing at all. The
    // one with a line break would otherwise add a second RCPT command.
    for (const char* address : {"", "customer", "a@example.com, b@example.com", "a@example.com b@example.com", "a@b@example.com",
                                "a@example.com\r\nRCPT TO:<b@example.com>", "a@example.com>\x01", "<a@example.com>"})
        EXPECT_NE(failureOf(shopWith(server), address), "") << address;
    EXPECT_EQ(server.inTheClear, "");
}

}  // namespace
