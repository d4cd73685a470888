#include "l10n/sentence.h"

#include "l10n/l10n.h"

QString inSentence(const QString& label) { return L10n::language() == QLatin1String("de") ? label : label.toLower(); }
