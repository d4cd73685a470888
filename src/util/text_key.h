#pragma once
#include <QString>

/// By this two names or codes that people typed are the same, whatever their capitals and blanks. An empty one names nothing.
inline QString textKey(const QString& typed) { return typed.simplified().toLower(); }
