#pragma once
#include <QByteArray>
#include <QHash>
#include <QList>
#include <utility>

/// What a browser or another PC of the shop asks of the main computer.
struct WebRequest {
    QByteArray method;                      ///< in upper case
    QByteArray path;                        ///< as it was sent, percent-encoded, without the query
    QHash<QByteArray, QByteArray> headers;  ///< names in lower case
    QByteArray body;
};

/// The whole answer; the server adds the length and closes the connection after it.
struct WebAnswer {
    int status = 200;
    QByteArray type = {};  ///< of the body, such as "text/html; charset=utf-8"
    QByteArray body = {};
    QList<std::pair<QByteArray, QByteArray>> headers = {};
};
