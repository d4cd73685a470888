#pragma once
#include <QIODevice>

namespace ui {

/// A photo as a small JPEG, of which many can be kept; empty when it can't be read. It takes its time: see onWorker.
QByteArray thumbnailOf(QIODevice& photo, int width);

}  // namespace ui
