#include "ui/link/qr_view.h"

#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>

#include <QPainter>

namespace ui {
namespace {

QImage codeOf(const QString& data) {
    try {
        constexpr int medium = 4;  // so much damage can be mended
        const ZXing::BitMatrix matrix = ZXing::MultiFormatWriter(ZXing::BarcodeFormat::QRCode)
                                            .setMargin(0)
                                            .setEccLevel(medium)
                                            .encode(data.toStdWString(), 0, 0);
        QImage code(matrix.width(), matrix.height(), QImage::Format_RGB32);
        for (int y = 0; y < matrix.height(); ++y)
            for (int x = 0; x < matrix.width(); ++x) code.setPixel(x, y, matrix.get(x, y) ? 0xFF0A0A0A : 0xFFFFFFFF);
        return code;
    } catch (const std::exception&) {
        return {};
    }
}

}  // namespace

void QrView::update(QrWidget& widget) const { widget.show(data, size); }

void QrWidget::show(const QString& data, int size) {
    if (std::exchange(m_data, data) != data) m_code = codeOf(data);
    m_size = size;
    setFixedSize(size, size);
    update();
}

void QrWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::white);
    painter.drawRoundedRect(rect(), 14, 14);
    if (m_code.isNull()) return;
    painter.setRenderHint(QPainter::Antialiasing, false);
    const double margin = 0.06 * m_size;
    painter.drawImage(QRectF(rect()).adjusted(margin, margin, -margin, -margin), m_code);
}

}  // namespace ui
