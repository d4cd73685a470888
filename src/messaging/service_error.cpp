#include "messaging/service_error.h"

QString reasonFor(QString words, const QStringList& secrets) {
    constexpr int kMost = 300;
    for (const QString& secret : secrets)
        if (const QString plain = secret.trimmed(); !plain.isEmpty()) words.replace(plain, "***");
    words = words.simplified();
    if (words.size() <= kMost) return words;
    const qsizetype wordEnd = words.lastIndexOf(' ', kMost);
    return words.left(wordEnd > kMost / 2 ? wordEnd : kMost) + "…";
}
