#pragma once
#include <QString>
#include <stdexcept>

/// Something that people are told about; the message is translated, to be shown as it is.
class ToldError : public std::runtime_error {
public:
    explicit ToldError(const QString& message) : std::runtime_error(message.toStdString()), message(message) {}
    const QString message;
};
