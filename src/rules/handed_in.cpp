#include "rules/handed_in.h"

#include "l10n/sentence.h"
#include "rules/own_words.h"

namespace {

/// One of them, perhaps within a sentence: "Cracked screen, battery". Whatever somebody typed stays as it is.
QString inActiveLanguage(const QString& written) {
    for (const std::span<const char* const> names :
         {std::span<const char* const>(problemNames), {accessoryNames}, {conditionNames}})
        for (const char* name : names)
            for (const QString& text : everWritten(name)) {
                if (written == text) return tr(name);
                if (written == text.left(1).toLower() + text.mid(1)) return inSentence(tr(name));
            }
    return written;
}

}  // namespace

QString handedInWords(const QString& list) {
    QStringList parts = list.split(", ");
    for (QString& part : parts) part = inActiveLanguage(part);
    return parts.join(", ");
}
