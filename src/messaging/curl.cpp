/*
 * Creates libcurl handles with the settings that mail and HTTP share, and holds the thread pool
 * for their transfers.
 */
#include "messaging/curl.h"

#include "util/worker.h"

curl::Transfer curl::newTransfer(const QByteArray& authorities) {
    // A static local, so the global start runs once even when several threads arrive together. Its
    // result is kept: after a failure each later call returns null too.
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    Transfer transfer(started == CURLE_OK ? curl_easy_init() : nullptr);
    if (!transfer) return nullptr;
    curl_easy_setopt(transfer.get(), CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(transfer.get(), CURLOPT_SSLVERSION, long(CURL_SSLVERSION_TLSv1_2));
    // Only Windows asks whether a certificate was revoked; the server that knows may be away.
    curl_easy_setopt(transfer.get(), CURLOPT_SSL_OPTIONS, long(CURLSSLOPT_NATIVE_CA | CURLSSLOPT_REVOKE_BEST_EFFORT));
    if (!authorities.isEmpty()) {
        // CURL_BLOB_COPY has libcurl keep its own copy, so the authorities need not outlive this
        // call.
        curl_blob trusted{const_cast<char*>(authorities.constData()), size_t(authorities.size()), CURL_BLOB_COPY};
        curl_easy_setopt(transfer.get(), CURLOPT_CAINFO_BLOB, &trusted);
        curl_easy_setopt(transfer.get(), CURLOPT_CAPATH, nullptr);
    }
    return transfer;
}

QThreadPool* curl::threads() {
    static QThreadPool* const threads = newThreads(100);
    return threads;
}
