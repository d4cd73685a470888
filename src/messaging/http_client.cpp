/*
 * Carries out HTTP requests with libcurl in worker threads and gives back an answer or an
 * HttpError. NetworkHttpClient::send() hands a copy of the request to answerTo(), which calls
 * sendOnce() for the first address and for each redirect it follows. sendOnce() sets up a handle
 * with prepare(), lets run() drive it and has errorOf() translate a failure. The callbacks fill an
 * Arrival from inside curl_multi_perform(), on the thread where run() reads it, so it needs no
 * lock.
 */
#include "messaging/http_client.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <algorithm>

#include "messaging/curl.h"
#include "util/worker.h"

namespace {

using Transfers = std::unique_ptr<CURLM, curl::Release<curl_multi_cleanup>>;

constexpr int kMostRedirects = 10;

HttpClient* replacement = nullptr;

/// What has arrived so far.
struct Arrival {
    const qsizetype most;
    QByteArray body = {};
    bool head = false;  ///< all of the answer's headers
};

// libcurl hands over one whole header line for each call, and the empty line closes the head. A
// return value other than size * count would end the transfer.
size_t readHeader(const char* line, size_t size, size_t count, void* arrival) {
    const QByteArrayView text(line, qsizetype(size * count));
    if (text == "\r\n" || text == "\n") static_cast<Arrival*>(arrival)->head = true;
    return size * count;
}

/// Less than was given ends the transfer.
size_t readBody(const char* bytes, size_t size, size_t count, void* arrival) {
    auto& [most, body, head] = *static_cast<Arrival*>(arrival);
    // With most at 100 and 90 bytes held, a piece of 10 is still taken, while one of 11 ends the
    // transfer with a write error, which errorOf() reports as network.
    if (body.size() + qsizetype(size * count) > most) return 0;
    body.append(bytes, qsizetype(size * count));
    return size * count;
}

curl::TextList headersOf(const HttpRequest& request) {
    curl::TextList headers;
    headers.append("User-Agent: Tinkerloft");
    headers.append("Expect:");  // a server that refuses this header would be sent the body twice
    for (const auto& [name, value] : request.headers) headers.append(name + ": " + value);
    return headers;
}

// libcurl copies the address and the method, but keeps mere pointers to the header list, the body
// and the arrival. These must outlive the transfer, as they do in sendOnce().
void prepare(CURL* transfer, const HttpRequest& request, const curl::TextList& headers, Arrival& arrival) {
    curl_easy_setopt(transfer, CURLOPT_URL, request.url.toEncoded(QUrl::RemoveFragment).constData());
    curl_easy_setopt(transfer, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(transfer, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
    curl_easy_setopt(transfer, CURLOPT_ACCEPT_ENCODING, "");
    curl_easy_setopt(transfer, CURLOPT_HTTPHEADER, headers.get());
    curl_easy_setopt(transfer, CURLOPT_CONNECTTIMEOUT_MS, long(request.connectWithin.count()));
    if (request.method != "GET") {
        // The explicit size lets a body hold zero bytes. POSTFIELDS turns the request into a POST,
        // and CUSTOMREQUEST then only swaps the method's name, so a PUT carries its body the same
        // way. The body of a GET is ignored.
        curl_easy_setopt(transfer, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body.size()));
        curl_easy_setopt(transfer, CURLOPT_POSTFIELDS, request.body.constData());
        curl_easy_setopt(transfer, CURLOPT_CUSTOMREQUEST, request.method.constData());
    }
    curl_easy_setopt(transfer, CURLOPT_HEADERFUNCTION, readHeader);
    curl_easy_setopt(transfer, CURLOPT_HEADERDATA, &arrival);
    curl_easy_setopt(transfer, CURLOPT_WRITEFUNCTION, readBody);
    curl_easy_setopt(transfer, CURLOPT_WRITEDATA, &arrival);
}

bool connected(CURL* transfer) {
    curl_off_t after = 0;
    // Stays 0 until the connection, with its TLS handshake, is ready to carry the request.
    curl_easy_getinfo(transfer, CURLINFO_PRETRANSFER_TIME_T, &after);
    return after > 0;
}

bool wentOut(CURL* transfer, const HttpRequest& request) {
    curl_off_t sent = 0;
    curl_easy_getinfo(transfer, CURLINFO_SIZE_UPLOAD_T, &sent);
    // With an empty body 0 >= 0 holds, so the connection alone decides. In doubt the request thus
    // counts as handed over.
    return connected(transfer) && sent >= request.body.size();
}

/// Runs a transfer to its end, with a limit of its own for the head and the body of the answer.
CURLcode run(CURL* transfer, const HttpRequest& request, const Arrival& arrival) {
    // The multi interface returns control between the steps, which lets the loop change the limit
    // from phase to phase and stop early.
    const Transfers transfers(curl_multi_init());
    curl_multi_add_handle(transfers.get(), transfer);
    CURLcode result = CURLE_OK;
    enum { connecting, waiting, reading } phase = connecting;
    QDeadlineTimer limit(QDeadlineTimer::Forever);  // libcurl's own while it connects
    for (int running = 1; running;) {
        if (curl_multi_perform(transfers.get(), &running) != CURLM_OK) result = CURLE_FAILED_INIT;
        // Two separate tests, not an else, so a quick answer can pass from connecting to reading
        // in one round. With the default limits, a connection made after 3 seconds still leaves 20
        // seconds for the head and then a fresh 20 for the body.
        if (phase == connecting && connected(transfer)) {
            phase = waiting;
            limit = QDeadlineTimer(request.answerWithin);
        }
        if (phase == waiting && arrival.head) {
            phase = reading;
            limit = QDeadlineTimer(request.bodyWithin);
        }
        // A transfer that has just finished is not turned into a timeout, even if its limit ran
        // out meanwhile.
        if (running && limit.hasExpired()) result = CURLE_OPERATION_TIMEDOUT;
        // What only asks can be asked again; what changes something elsewhere is let finish.
        if (request.method == "GET" && QCoreApplication::closingDown()) result = CURLE_ABORTED_BY_CALLBACK;
        if (result != CURLE_OK) break;
        constexpr qint64 lookUpEvery = 200;
        const qint64 left = limit.isForever() ? lookUpEvery : limit.remainingTime();
        // Returns sooner when data arrives. With 5000 ms left it waits 200, so that closing down
        // is noticed soon; with 50 left it waits 50, and the lower bound of 1 keeps it from
        // spinning.
        if (running) curl_multi_poll(transfers.get(), nullptr, 0, int(std::clamp<qint64>(left, 1, lookUpEvery)), nullptr);
    }
    // The transfer's own result comes from this queue and counts only if the loop did not stop for
    // a reason of its own. It must be read before the handle is removed, which discards its
    // messages.
    for (int queued = 0; const CURLMsg* message = curl_multi_info_read(transfers.get(), &queued);)
        if (message->msg == CURLMSG_DONE && result == CURLE_OK) result = message->data.result;
    curl_multi_remove_handle(transfers.get(), transfer);
    // Nobody was there to be slow.
    if (phase == connecting && result == CURLE_OPERATION_TIMEDOUT) result = CURLE_COULDNT_CONNECT;
    return result;
}

HttpError errorOf(CURLcode result, const QUrl& url, bool handedOver = false) {
    // Not libcurl's details: they may name the whole address, which can hold an account.
    const QString text = url.host() + ": " + QString::fromUtf8(curl_easy_strerror(result));
    // handedOver is left out for the certificate and TLS errors, as these come before the request
    // is sent.
    switch (result) {
        case CURLE_OPERATION_TIMEDOUT:
            return {HttpError::timeout, text, handedOver};
        case CURLE_PEER_FAILED_VERIFICATION:
        case CURLE_SSL_CONNECT_ERROR:
            return {HttpError::notSecure, text};
        default:
            return {HttpError::network, text, handedOver};
    }
}

struct Outcome {
    HttpAnswer answer;
    QUrl redirect;  ///< where the answer sends the client; empty: nowhere
};

Outcome sendOnce(const HttpRequest& request, const QByteArray& authorities) {
    const curl::Transfer transfer = curl::newTransfer(authorities);
    if (!transfer) throw errorOf(CURLE_FAILED_INIT, request.url);
    Arrival arrival{request.largestAnswer};
    const curl::TextList headers = headersOf(request);
    prepare(transfer.get(), request, headers, arrival);
    if (const CURLcode result = run(transfer.get(), request, arrival); result != CURLE_OK)
        throw errorOf(result, request.url, wentOut(transfer.get(), request));

    long status = 0;
    const char* redirect = nullptr;
    curl_easy_getinfo(transfer.get(), CURLINFO_RESPONSE_CODE, &status);
    // libcurl does not follow redirects by itself here, but names the target as a full address.
    // The text belongs to the handle, so it is copied into a QUrl before the handle goes; null
    // gives an empty one.
    curl_easy_getinfo(transfer.get(), CURLINFO_REDIRECT_URL, &redirect);
    return {{int(status), arrival.body}, QUrl::fromEncoded(redirect)};
}

bool sameServer(const QUrl& a, const QUrl& b) {
    // Fills in the scheme's usual port, so an https address without a port equals the same one
    // with 443.
    const auto port = [](const QUrl& url) { return url.port(url.scheme() == "https" ? 443 : 80); };
    return a.scheme() == b.scheme() && a.host() == b.host() && port(a) == port(b);
}

/// Runs in a worker; throws an HttpError.
HttpAnswer answerTo(HttpRequest request, const QByteArray& authorities) {
    for (int redirects = 0;; ++redirects) {
        const Outcome outcome = sendOnce(request, authorities);
        // Also true for an https answer without a redirect, which ends the loop anyway. A step
        // from http to https is followed.
        const bool lessSafe = request.url.scheme() == "https" && outcome.redirect.scheme() != "https";
        // After ten redirects the eleventh answer is returned as it is, so the caller may see a
        // 3xx status.
        if (request.method != "GET" || outcome.redirect.isEmpty() || lessSafe || redirects == kMostRedirects)
            return outcome.answer;
        // The headers are gone for good: a later redirect back to the first server does not
        // restore them.
        if (!sameServer(request.url, outcome.redirect)) request.headers.clear();
        request.url = outcome.redirect;
    }
}

}  // namespace

HttpClient& httpClient() {
    static NetworkHttpClient real;
    return replacement ? *replacement : real;
}

void setHttpClient(HttpClient* client) { replacement = client; }

QCoro::Task<HttpAnswer> NetworkHttpClient::send(HttpRequest request) {
    // Captures copies and not the client, so the work does not depend on the client while it runs.
    const auto work = [request, authorities = m_authorities] { return answerTo(request, authorities); };
    co_return co_await onWorker(work, curl::threads());
}
