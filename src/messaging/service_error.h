#pragma once
#include <QString>
#include <stdexcept>

/// A service that the shop uses refused or failed; the message is translated, to be shown as it is.
class ServiceError : public std::runtime_error {
public:
    explicit ServiceError(const QString& message) : std::runtime_error(message.toStdString()), message(message) {}
    const QString message;
};
