#include "reports/own_words.h"

#include "l10n/l10n.h"
#include "models/built_in_names.h"

namespace {

const QStringList kWritten{"Return shipping",  "Diagnosis fee", "Agreed fee", "Call-out fee",      "Travel ({distance} {unit})",
                           "Credited earlier", "Rounding",      "Goodwill",   "Goodwill: {reason}"};

/// What a text says before and after its values.
std::pair<QString, QString> aroundValues(const QString& text) {
    return {text.section('{', 0, 0), text.contains('}') ? text.section('}', -1) : QString()};
}

}  // namespace

QString inOwnWords(const QString& line) {
    if (const QString name = builtInName(line); kWritten.contains(name)) return tr(name);
    for (const QString& written : kWritten)
        for (const QString& translation : L10n::translations(written)) {
            const auto [before, after] = aroundValues(translation);
            const qsizetype values = line.size() - before.size() - after.size();
            const bool isIt = line.startsWith(before) && line.endsWith(after) && (written.contains('{') ? values > 0 : values == 0);
            if (!isIt) continue;
            const auto [begin, end] = aroundValues(tr(written));
            return begin + line.sliced(before.size(), values) + end;
        }
    return line;
}
