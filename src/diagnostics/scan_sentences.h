#pragma once
#include <string_view>

#include "l10n/l10n.h"

/// All that a scan of a PC or a phone may say. It is stored in English, and scan_texts.h finds each sentence here again.
inline constexpr const char* scanSentences[] = {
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
    TL_TEXT("About {n}%"),
    TL_TEXT("{n}% (charging)"),
    TL_TEXT("{date} ({n} day old)"),
    TL_TEXT("{date} ({n} days old)"),
    TL_TEXT("Unlocked or modified ({state})"),
    TL_TEXT("Other ({model})"),
    TL_TEXT("{size} ({n}%)"),
    TL_TEXT("{n}%"),
};

/// One of them; any other text doesn't compile.
struct ScanSentence {
    consteval ScanSentence(const char* english) : english(english) {
        for (const std::string_view known : scanSentences)
            if (known == english) return;
        throw "scanSentences lacks this text";
    }
    const char* english;
};

/// The sentence as it is stored.
inline QString said(ScanSentence sentence, const TextValues& values = {}) {
    return L10n::inLanguage("en", [&] { return tr(sentence.english, values); });
}
