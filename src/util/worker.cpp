#include "util/worker.h"

#include <openssl/crypto.h>
#include <QCoreApplication>

/// A thread frees what OpenSSL keeps for it a moment after Qt has waited for its end. When the program ends, OpenSSL must not
/// free that, too.
[[maybe_unused]] static const int leftToThreads = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

QThreadPool* newThreads(int most) {
    auto* threads = new QThreadPool(QCoreApplication::instance());
    threads->setMaxThreadCount(most);
    return threads;
}
