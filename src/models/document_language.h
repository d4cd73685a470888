#pragma once
#include "l10n/l10n.h"
#include "models/format.h"
#include "models/settings.h"

/// Runs `build` in the language of this customer's documents, or of the shop's for nullptr, and in the shop's formats.
template <class Build>
auto inDocumentLanguage(const AppSettings& settings, const Customer* customer, Build&& build) {
    const QString language = settings.documentLanguageFor(customer);
    L10n::ensure(language);
    const Fmt::Scope formats(settings);
    return L10n::inLanguage(language, std::forward<Build>(build));
}
