#pragma once
#include <QString>

/// The text of a file that another program wrote: in UTF-8, in UTF-16 with its mark, or else in a Windows code
/// page, which the bytes tell, or the language where they don't.
QString decodeText(const QByteArray& bytes, const QString& language);
