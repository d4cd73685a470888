#pragma once
#include "messaging/smtp_client.h"
#include "support/desk_fixture.h"
#include "support/http_test_server.h"
#include "support/smtp_test_server.h"

/// A shop whose SMS and e-mails arrive at servers of the test.
class MessageTest : public DeskTest {
protected:
    MessageTest() {
        setMailClient(&mailClient);
        store->updateSettings([](AppSettings& s) {
            s.businessName = "Fixit";
            s.countryCode = "DK";
            s.language = "en";
        });
    }
    ~MessageTest() override { setMailClient(nullptr); }

    /// Before this, messages go out through other apps.
    void useAccounts() {
        store->updateSettings([&](AppSettings& s) {
            s.smsProvider = "gatewayapi";
            s.smsKey = "key";
            s.smtpHost = "localhost";
            s.smtpPort = mail.serverPort();
            s.smtpUser = "shop@example.com";
            s.smtpPassword = "secret";
        });
    }

    HttpTestServer sms;
    RedirectedHttpClient httpClient{sms};
    SmtpTestServer mail{SmtpTestServer::startTls};
    SmtpClient mailClient{TestCertificate::forLocalhost().certificate.toPem()};
};
