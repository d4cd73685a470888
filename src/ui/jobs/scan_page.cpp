#include <ZXing/ReadBarcode.h>

#include <QTimer>

#include "ui/pages.h"
#include "ui/shared/camera.h"
#include "util/worker.h"

namespace ui {
namespace {

/// The texts of all codes in a picture.
QStringList readCodes(const QImage& picture) {
    const QImage grey = picture.convertToFormat(QImage::Format_Grayscale8);
    const ZXing::ImageView view(grey.constBits(), grey.width(), grey.height(), ZXing::ImageFormat::Lum, int(grey.bytesPerLine()));
    QStringList texts;
    for (const ZXing::Result& code : ZXing::ReadBarcodes(view)) texts << QString::fromStdWString(code.text()).trimmed();
    texts.removeAll({});
    return texts;
}

/// What the camera sees, until it sees a code.
class ScanPage : public ScreenWith<QString> {
public:
    ScanPage(QString title, QString hint) : m_title(std::move(title)), m_hint(std::move(hint)) {
        connect(m_camera.get(), &Camera::seen, this, [this](const QImage& picture) { look(picture); });
        connect(m_camera.get(), &Camera::failed, this, [this](const QString& reason) { fail(reason); });
        // A camera that another program uses may never say a word.
        m_silence.setSingleShot(true);
        m_silence.callOnTimeout(this, [this] { fail("no picture came"); });
        m_silence.start(std::chrono::seconds(8));
    }

protected:
    View build() override;
    /// In the background nobody scans, and others may want the camera.
    void hideEvent(QHideEvent* event) override {
        if (!event->spontaneous()) close();
        ScreenWith::hideEvent(event);
    }

private:
    View sight();
    void look(const QImage& picture);
    Flow read(QImage picture);
    void fail(const QString& reason);

    const QString m_title, m_hint;
    const std::unique_ptr<Camera> m_camera = Cameras::current().open();
    QTimer m_silence;
    QImage m_seen;
    bool m_reading = false, m_failed = false, m_torch = false;
};

View ScanPage::build() {
    const auto torch = [this] {
        return IconButton{m_torch ? "flash_off" : "flash_on", tr("Torch"), [this] {
                              m_torch = !m_torch;
                              m_camera->setTorch(m_torch);
                              rebuild();
                          }};
    };
    const auto noCamera = [this] {
        return Column{{Text{.text = tr("The camera is not available. Allow camera access for Tinkerloft in system settings."),
                            .textAlign = Qt::AlignHCenter},
                       OutlinedButton{tr("Cancel"), [this] { close(); }}.align(Qt::AlignHCenter)},
                      16}
            .maxWidth(420)
            .align(Qt::AlignCenter)
            .pad(24);
    };
    return PageFrame{.title = m_title,
                     .body = m_failed ? View(noCamera()) : sight(),
                     .actions = {when(!m_failed && m_camera->hasTorch(), torch)},
                     .picture = true};
}

View ScanPage::sight() {
    const auto paintSeen = [seen = m_seen](QPainter& painter, QSizeF size) {
        if (seen.isNull()) return;
        QRectF area({}, QSizeF(seen.size()).scaled(size, Qt::KeepAspectRatioByExpanding));
        area.moveCenter(QRectF({}, size).center());
        painter.drawImage(area, seen);
    };
    const auto paintFrame = [](QPainter& painter, QSizeF size) {
        painter.setPen(QPen(color::gold, 3));
        painter.drawRoundedRect(QRectF({}, size).adjusted(1.5, 1.5, -1.5, -1.5), 18, 18);
    };
    return Stack{{Canvas{.size = {1, 1}, .paint = paintSeen},
                  Canvas{.size = {240, 240}, .paint = paintFrame, .state = true}.width(240).height(240).align(Qt::AlignCenter),
                  Text{.text = m_hint, .color = color::dim, .textAlign = Qt::AlignHCenter}
                      .align(Qt::AlignBottom | Qt::AlignHCenter)
                      .pad(24, 0, 24, 40)}};
}

void ScanPage::look(const QImage& picture) {
    m_silence.stop();
    m_failed = false;
    m_seen = picture;
    rebuild();
    if (!m_reading) read(picture);
}

/// Reading takes longer than the next picture does: those that come meanwhile are only shown.
Flow ScanPage::read(QImage picture) {
    m_reading = true;
    const QStringList texts = co_await onWorker([picture] { return readCodes(picture); });
    m_reading = false;
    if (!texts.isEmpty()) finish(texts.first());
}

void ScanPage::fail(const QString& reason) {
    qWarning("scanner: %s", qPrintable(reason));
    m_silence.stop();
    m_failed = true;
    rebuild();
}

}  // namespace

Task<std::optional<QString>> scanCode(Caller from, QString title, QString hint) {
    co_return co_await pushPage<ScanPage>(from, title.isEmpty() ? ::tr("Scan job label") : title,
                                          hint.isEmpty() ? ::tr("Point the camera at the QR code on the label") : hint);
}

}  // namespace ui
