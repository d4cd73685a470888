#pragma once
#include <QString>

/// For searches: small letters without accents, as people type them. "ostrava lodz" stands for "Ostrava Łódź".
QString plainLetters(const QString& text);
