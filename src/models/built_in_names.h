#pragma once
#include <QString>

/// Records name the program's own ways to pay in English, whatever language it has; every version shows them in its own.
/// Earlier ones wrote them, as fees and the reasons of credit notes are written to this day, in the language that they had just
/// then: this returns the English name for each, and any other text as it is.
QString builtInName(const QString& written);

/// Whether somebody who worded a fee anew still means it: in another language, without a typo, or in more or fewer words.
bool stillMeans(const QString& builtIn, const QString& written);
