#include <QBuffer>

#include "ui/check_in/sections.h"
#include "ui/shared/thumbnail.h"
#include "util/worker.h"

namespace ui {
namespace {

constexpr int tileSide = 96;

QByteArray readSmall(QByteArray photo) {
    QBuffer source(&photo);
    return thumbnailOf(source, 3 * tileSide);
}

Task<QList<CheckInPhoto>> pickWithThumbnails(Caller from) {
    QList<CheckInPhoto> photos;
    for (const PickedPhoto& picked : co_await pickPhotos(from)) {
        const QByteArray thumbnail = co_await onWorker([bytes = picked.bytes] { return readSmall(bytes); });
        photos << CheckInPhoto{picked, thumbnail};
    }
    co_return photos;
}

/// They belong to this check-in, also when its page goes while they are read.
Task<> addPhotos(Caller page, std::shared_ptr<CheckInForm> form) {
    form->isPicking = true;
    QList<CheckInPhoto> picked;
    try {
        picked = co_await pickWithThumbnails(page);
    } catch (...) {
        snack(page, photoErrorMessage(std::current_exception()));
    }
    form->isPicking = false;
    form->change([&] { form->photos << picked; });
}

View photoTile(CheckInForm& form, qsizetype index) {
    // Not by its place: a second click comes before the next photo has taken it.
    const auto remove = [&form, bytes = form.photos[index].picked.bytes] {
        form.change(
            [&] { form.photos.removeIf([&](const CheckInPhoto& photo) { return photo.picked.bytes.isSharedWith(bytes); }); });
    };
    const View cross = Glass{Clickable{Icon{"close", 16}.pad(5), remove, tr("Remove"), 99}.tooltip(tr("Remove"))};
    const auto ground = [](QPainter& painter, QSizeF size) {
        drawSurface(painter, QRectF({}, size), 10, color::input, color::line);
    };
    return Stack{{
                     Canvas{{tileSide, tileSide}, ground},
                     Icon{"image", 28, color::faint}.align(Qt::AlignCenter),
                     Image{.bytes = form.photos[index].thumbnail, .fit = Fit::Cover, .radius = 10},
                     View(cross).align(Qt::AlignTop | Qt::AlignRight).pad(0, 2, 2, 0),
                 }}
        .width(tileSide)
        .height(tileSide);
}

}  // namespace

View photoSection(CheckInForm& form, QWidget* page) {
    Views tiles;
    for (qsizetype i = 0; i < form.photos.size(); ++i) tiles.push_back(photoTile(form, i));
    const auto pick = [&form, page] { return addPhotos(page, form.shared_from_this()); };
    return section({6, tr("Photos"), tr("Photograph every side, so the condition is on record.")},
                   {
                       when(!tiles.empty(), [&] { return Wrap{tiles}; }),
                       OutlinedButton{tr("Choose photo files"), pick, "folder_open"},
                   });
}

}  // namespace ui
