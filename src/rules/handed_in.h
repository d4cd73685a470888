#pragma once
#include "l10n/l10n.h"

// What the check-in offers: what is wrong, what stays with the device, and how that looks.
inline constexpr const char* problemNames[] = {TL_TEXT("Cracked screen"),   TL_TEXT("Battery"),
                                               TL_TEXT("Does not charge"),  TL_TEXT("Water damage"),
                                               TL_TEXT("Does not turn on"), TL_TEXT("Slow or software problem"),
                                               TL_TEXT("Data recovery")};
inline constexpr const char* accessoryNames[] = {TL_TEXT("Charger"),     TL_TEXT("Cable"), TL_TEXT("Case"),  TL_TEXT("SIM card"),
                                                 TL_TEXT("Memory card"), TL_TEXT("Box"),   TL_TEXT("Stylus")};
inline constexpr const char* conditionNames[] = {TL_TEXT("Scratches"),    TL_TEXT("Cracked glass"),  TL_TEXT("Dents"),
                                                 TL_TEXT("Liquid marks"), TL_TEXT("Missing screws"), TL_TEXT("Like new")};

/// A record lists these in the language that the program had then. Customers read them in the active one.
QString handedInWords(const QString& list);
