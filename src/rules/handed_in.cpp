#include "rules/handed_in.h"

#include "rules/own_words.h"

QString handedInWords(const QString& list) {
    const auto inWords = [](const QString& written, std::span<const char* const> names) {
        const auto name = std::ranges::find_if(names, [&](const char* name) { return everWritten(name).contains(written); });
        return name == names.end() ? QString() : tr(*name);
    };
    QStringList parts = list.split(", ");
    for (QString& part : parts) {
        const QString accessory = inWords(part, accessoryNames), condition = inWords(part, conditionNames);
        if (const QString& known = accessory.isEmpty() ? condition : accessory; !known.isEmpty()) part = known;
    }
    return parts.join(", ");
}
