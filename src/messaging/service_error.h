#pragma once
#include <QStringList>
#include <stdexcept>

/// A service that the shop uses refused or failed; the message is translated, to be shown as it is.
class ServiceError : public std::runtime_error {
public:
    explicit ServiceError(const QString& message) : std::runtime_error(message.toStdString()), message(message) {}
    const QString message;
};

/// What a service said went wrong, as people may read it: short, and without the shop's own `secrets`, which some
/// services repeat.
QString reasonFor(QString words, const QStringList& secrets);
