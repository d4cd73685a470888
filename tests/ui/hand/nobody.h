/*
 * While it lives, stands in for the document outlet, the HTTP client and the handlers of common
 * link schemes, so that random presses open nothing outside the test. Printing still goes to the
 * outlet that was there before.
 */
#pragma once
#include <QDesktopServices>

#include "messaging/http_client.h"
#include "reports/document_outlet.h"

/// The internet, the mail program and the file manager: nobody is there.
class Nobody : public QObject, public DocumentOutlet, public HttpClient {
    Q_OBJECT
public:
    // The current outlet is fetched before this object replaces it, or print() would call itself.
    Nobody() : m_preview(DocumentOutlet::current()) {
        DocumentOutlet::replace(this);
        setHttpClient(this);
        for (const char* scheme : schemes) QDesktopServices::setUrlHandler(scheme, this, "open");
        qputenv("PATH", {});  // neither phones nor other programs
    }
    ~Nobody() override {
        for (const char* scheme : schemes) QDesktopServices::unsetUrlHandler(scheme);
        setHttpClient(nullptr);
        DocumentOutlet::replace(nullptr);
    }
    Q_INVOKABLE void open(const QUrl&) {}
    QCoro::Task<bool> print(FinishedDocument document) override { return m_preview.print(std::move(document)); }
    QCoro::Task<bool> share(QString, QUrl) override { co_return false; }
    QCoro::Task<> reveal(QString) override { co_return; }
    QCoro::Task<HttpAnswer> send(HttpRequest) override {
        // The co_return below is never reached, but makes this a coroutine: the error then arrives
        // where the task is awaited.
        throw HttpError(HttpError::network, "offline");
        co_return HttpAnswer();
    }

private:
    static constexpr const char* schemes[] = {"http", "https", "mailto", "tel", "sms", "file"};
    DocumentOutlet& m_preview;
};
