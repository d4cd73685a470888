#pragma once
#include <QSslCertificate>
#include <QSslConfiguration>
#include <QSslKey>

/// A certificate for "localhost", made anew by each test program and trusted by nobody but who is given it.
struct TestCertificate {
    QSslCertificate certificate;
    QSslKey key;

    static const TestCertificate& forLocalhost();
    QSslConfiguration serverSide() const;
};
