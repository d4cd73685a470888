#pragma once
#include <QString>

/// The program writes fees, corrections and the usual repairs with their steps into records in the language that it has just
/// then. What customers read says them in the active language; whatever somebody typed stays as it is.
QString inOwnWords(const QString& text);
