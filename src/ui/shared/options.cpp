#include "ui/shared/options.h"

#include "ui/shared/shop.h"

namespace ui {

Options<QString> languageOptions(const QString& automatic) {
    Options<QString> options{{{}, automatic}};
    for (const Language& language : appLanguages()) options.emplace_back(language.code, language.nativeName);
    return options;
}

Options<QString> technicianOptions(const QString& current) {
    QStringList names = store().settings().technicians;
    if (!current.isEmpty()) names << current;
    names.removeDuplicates();
    Options<QString> options;
    for (const QString& name : names) options.emplace_back(name, name);
    return options;
}

}  // namespace ui
