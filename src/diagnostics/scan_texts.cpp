#include "diagnostics/scan_texts.h"

#include <QRegularExpression>

#include "l10n/l10n.h"
#include "models/format.h"

namespace {

constexpr const char* sentences[] = {
    TL_TEXT("Drive health: {name}"),
    TL_TEXT("Free space {place}"),
    TL_TEXT("version {version}"),
    TL_TEXT("build {build}"),
    TL_TEXT("Up {n} days"),
    TL_TEXT("Up {n} day(s)"),
    TL_TEXT("restart recommended"),
    TL_TEXT("{size} GB usable"),
    TL_TEXT("{n}% free"),
    TL_TEXT("8 GB or more recommended"),
    TL_TEXT("{cores} cores / {threads} threads"),
    TL_TEXT("load {n}%"),
    TL_TEXT("{free} free of {size} ({n}%)"),
    TL_TEXT("Capacity unavailable"),
    TL_TEXT("Healthy / OK"),
    TL_TEXT("Warning / {state}"),
    TL_TEXT("Unhealthy / {state}"),
    TL_TEXT("unknown"),
    TL_TEXT("Battery present, capacity data unavailable"),
    TL_TEXT("{n}% of design capacity"),
    TL_TEXT("charge {n}%"),
    TL_TEXT("{n} cycles"),
    TL_TEXT("replacement recommended"),
    TL_TEXT("Real-time protection on"),
    TL_TEXT("Defender real-time protection is off"),
    TL_TEXT("confirm another antivirus is active"),
    TL_TEXT("Defender status unavailable"),
    TL_TEXT("check third-party antivirus manually"),
    TL_TEXT("Updated {n} day(s) ago"),
    TL_TEXT("All profiles enabled"),
    TL_TEXT("Disabled for: {names}"),
    TL_TEXT("Status needs the app to run as administrator"),
    TL_TEXT("Protection On"),
    TL_TEXT("Protection Off"),
    TL_TEXT("Last update installed {date} ({n} days ago)"),
    TL_TEXT("Updates are waiting for a restart"),
    TL_TEXT("No devices reporting errors"),
    TL_TEXT("{n} device(s) with errors: {names}"),
    TL_TEXT("{n} startup entries"),
    TL_TEXT("Online"),
    TL_TEXT("DNS resolved in {n} ms"),
    TL_TEXT("No internet connection or DNS failure"),
};

/// Finds a sentence again by what stands around its values.
struct Sentence {
    explicit Sentence(const QString& english) : text(english) {
        static const QRegularExpression placeholder("\\\\\\{(\\w+)\\\\\\}");
        pattern.setPattern(
            QRegularExpression::anchoredPattern(QRegularExpression::escape(english).replace(placeholder, "(?<\\1>.+?)")));
    }

    std::optional<QString> translated(const QString& said) const {
        const QRegularExpressionMatch match = pattern.match(said);
        if (!match.hasMatch()) return {};
        TextValues values;
        for (const QString& name : pattern.namedCaptureGroups())
            if (!name.isEmpty()) values.emplaceBack(name, match.captured(name));
        return tr(text, values);
    }

    QString text;
    QRegularExpression pattern;
};

QString translated(const QString& said) {
    static const QList<Sentence> known(std::begin(sentences), std::end(sentences));
    for (const Sentence& sentence : known)
        if (const auto own = sentence.translated(said)) return *own;
    return tr(said);
}

QString shown(const CheckResult& check, const QString& text) {
    if (!check.automated || L10n::lookup(L10n::active(), text)) return trLabel(text);
    QStringList parts = inOwnNumbers(text).split(" · ");
    for (QString& part : parts) part = translated(part);
    return parts.join(" · ");
}

}  // namespace

QString inOwnNumbers(const QString& text) {
    static const QRegularExpression size("(?<![\\d.])(\\d+\\.\\d)(?= (?:°C|[KMGTP]B)\\b)",
                                         QRegularExpression::UseUnicodePropertiesOption);
    QString own = text;
    for (auto match = size.match(own); match.hasMatch(); match = size.match(own, match.capturedEnd()))
        own.replace(match.capturedStart(), match.capturedLength(), fmtNumber(match.captured().toDouble(), 1));
    return own;
}

QString labelOf(const CheckResult& check) { return shown(check, check.label); }
QString detailOf(const CheckResult& check) { return shown(check, check.detail); }
