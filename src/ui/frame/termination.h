#pragma once
#include <QObject>
#include <functional>

namespace ui {

/// Calls `end` on the event loop when the system asks the program to end (SIGTERM, SIGINT, SIGHUP; on Windows
/// when its console is closed).
void onTermination(QObject* owner, std::function<void()> end);

}  // namespace ui
