#pragma once
#include <QString>

/// Whether these are one text, but for a few wrong, missing or swapped letters.
bool isTypoOf(const QString& typed, const QString& meant);
