#include "ui/shared/technicians.h"

#include "ui/shared/shop.h"

namespace ui {

Options<QString> technicianOptions(const QString& current) {
    QStringList names = store().settings().technicians;
    if (!current.isEmpty()) names << current;
    names.removeDuplicates();
    Options<QString> options;
    for (const QString& name : names) options.emplace_back(name, name);
    return options;
}

}  // namespace ui
