#pragma once
#include "models/regions.h"
#include "ui/kit/kit.h"

/// How a shop's country is shown and chosen.
namespace ui {

/// The two letters of a country on a tint.
struct CountryBadge {
    QString code;
    UI_ELEMENT(CanvasWidget)
};

/// Asks for a country; nullptr when the user cancels. The caller applies its preset.
Task<const CountryPreset*> pickCountry(Caller from, QString currentCode);

/// A field that shows the chosen country and opens the picker. Its button, which
/// takes the focus, is found as findChild<QWidget*>(CountryField::buttonName).
struct CountryField {
    QString code;
    QString country;  ///< empty: none is chosen
    Action onClick;
    QString help = {};
    QString error = {};  ///< shown instead of the help

    static constexpr auto buttonName = "country";
    UI_ELEMENT(ColumnWidget)
};

}  // namespace ui
