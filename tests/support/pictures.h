#pragma once
#include "support/kit_driver.h"
#include "util/worker.h"

/// For pictures of whole screens.
namespace drive {

/// Waits until the workers have nothing left to do, and what they made is shown.
inline void finishWork() {
    do {
        workers()->waitForDone();
        settle();
    } while (workers()->activeThreadCount());
}

/// Pictures of a wide window and of a small one: NAME_1280.png and NAME_800.png.
inline void pictures(QWidget& screen, const QString& name) {
    const QSize before = screen.size();
    for (const QSize size : {QSize(1280, 800), QSize(800, 600)}) {
        screen.resize(size);
        grab(screen, QString("%1_%2").arg(name).arg(size.width()));
    }
    screen.resize(before);
    settle();
}

}  // namespace drive
