#pragma once
#include <QIODevice>

#include "ui/kit/kit.h"

namespace ui {

/// A signature is kept without its paper, and can't be read on a dark ground.
QImage onPaper(const QImage& picture);
/// A whole photo, as one looks at it; a null image when it can't be read. It takes its time: see onWorker.
QImage readPhoto(const QString& file);
/// A photo as a small JPEG, of which many can be kept; empty when it can't be read. It takes its time, too.
QByteArray thumbnailOf(QIODevice& photo, int width);

/// A photo from a file that fills its place, cut where it doesn't fit. A worker reads it.
class ThumbnailWidget : public QWidget {
public:
    void load(const QString& file);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Flow read(QString file);
    QString m_file;
    bool m_exists = false;  ///< a photo of another PC may come after the record that names it
    std::optional<QImage> m_picture;  ///< none while it is being read
};
struct Thumbnail {
    QString file;
    using Widget = ThumbnailWidget;
    void update(ThumbnailWidget& w) const { w.load(file); }
    UI_MODIFIERS
};

}  // namespace ui
