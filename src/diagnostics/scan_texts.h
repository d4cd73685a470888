#pragma once
#include "models/job_parts.h"

// What a scan of a PC found is stored in English. People read it in the active language.

QString labelOf(const CheckResult& check);
QString detailOf(const CheckResult& check);
/// "29.1 °C" with the shop's own decimal mark.
QString inOwnNumbers(const QString& text);
