#pragma once
#include <QString>

/// The program writes fees and corrections into the lines of its records in the language that it has just then. Documents say
/// them in their own; whatever somebody typed stays as it is.
QString inOwnWords(const QString& line);
