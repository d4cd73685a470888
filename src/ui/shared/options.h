#pragma once
#include "models/enums.h"
#include "ui/kit/kit.h"

/// What several screens let the user choose from.
namespace ui {

/// All values of a stored choice.
template <StoredEnum E>
Options<E> optionsOf() {
    Options<E> options;
    for (const E value : valuesOf<E>()) options.emplace_back(value, label(value));
    return options;
}

/// The program's languages by their own names. The first option is none of them, such as "Automatic (Dansk)".
Options<QString> languageOptions(const QString& automatic);

/// Who may be chosen for a job: the shop's technicians, and `current` even if they have left.
Options<QString> technicianOptions(const QString& current);

}  // namespace ui
