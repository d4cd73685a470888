#pragma once
#include <QStringList>

#include "util/told_error.h"

/// A service that the shop uses refused or failed.
class ServiceError : public ToldError {
    using ToldError::ToldError;
};

/// It may have done all the same what it was asked to: the connection broke before it answered.
class UnansweredError : public ServiceError {
    using ServiceError::ServiceError;
};

/// What a service said went wrong, as people may read it: short, and without the shop's own `secrets`, which some
/// services repeat.
QString reasonFor(QString words, const QStringList& secrets);
