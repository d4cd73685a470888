#pragma once
#include <QString>

/// Names one file of the media folder and nothing else, on every system. Names come
/// from records, backups and other PCs: ask before one becomes a path.
bool isSafeMediaName(const QString& name);
