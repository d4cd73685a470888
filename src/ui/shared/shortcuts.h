#pragma once
#include <QKeySequence>

#include "ui/pages.h"

/// The keys that work everywhere in the shell, and how tooltips name them.
/// On Apple keyboards Ctrl stands for the command key.
namespace ui {

inline const QKeySequence checkInKey(Qt::CTRL | Qt::Key_N);
inline const QKeySequence detailsKey(Qt::CTRL | Qt::ALT | Qt::Key_I);  // the details beside the list of jobs
inline const QKeySequence sidebarKey(Qt::CTRL | Qt::SHIFT | Qt::Key_S);
inline const QKeySequence searchKeys[] = {Qt::CTRL | Qt::Key_K, Qt::META | Qt::Key_K};

/// The destinations that have a key of their own.
const QList<std::pair<Destination, QKeySequence>>& pageKeys();

QString keyText(const QKeySequence& keys);     ///< "Ctrl+Shift+S"
QString pageKeyText(Destination destination);  ///< empty: it has no key
/// A tooltip: "Jobs (Ctrl+2)".
QString withKey(const QString& label, const QString& keys);

}  // namespace ui
