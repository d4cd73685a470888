#include "ui/shared/shortcuts.h"

namespace ui {

const QList<std::pair<Destination, QKeySequence>>& pageKeys() {
    static const QList<std::pair<Destination, QKeySequence>> keys{
        {Destination::today, Qt::CTRL | Qt::Key_1},   {Destination::jobs, Qt::CTRL | Qt::Key_2},
        {Destination::counter, Qt::CTRL | Qt::Key_3}, {Destination::customers, Qt::CTRL | Qt::Key_4},
        {Destination::devices, Qt::CTRL | Qt::Key_5}, {Destination::settings, Qt::CTRL | Qt::Key_Comma},
    };
    return keys;
}

QString keyText(const QKeySequence& keys) { return keys.toString(QKeySequence::NativeText); }

QString pageKeyText(Destination destination) {
    for (const auto& [page, keys] : pageKeys())
        if (page == destination) return keyText(keys);
    return {};
}

QString withKey(const QString& label, const QString& keys) {
    return keys.isEmpty() ? label : QStringLiteral("%1 (%2)").arg(label, keys);
}

}  // namespace ui
