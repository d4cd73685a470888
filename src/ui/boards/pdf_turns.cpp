#ifdef TL_PDF
#include "ui/boards/pdf_turns.h"

#include <qpdf/qpdf-c.h>

#include <QRectF>
#include <memory>

namespace ui {
namespace {

QRectF boxOf(qpdf_data pdf, qpdf_oh page) {
    qpdf_oh box = qpdf_oh_get_key(pdf, page, "/CropBox");
    if (qpdf_oh_get_array_n_items(pdf, box) != 4) box = qpdf_oh_get_key(pdf, page, "/MediaBox");
    const auto corner = [&](int x, int y) {
        return QPointF(qpdf_oh_get_numeric_value(pdf, qpdf_oh_get_array_item(pdf, box, x)),
                       qpdf_oh_get_numeric_value(pdf, qpdf_oh_get_array_item(pdf, box, y)));
    };
    return QRectF(corner(0, 1), corner(2, 3)).normalized();
}

QTransform turnOf(qpdf_data pdf, qpdf_oh page) {
    const QRectF box = boxOf(pdf, page);
    const double x = box.x(), y = box.y(), width = box.width(), height = box.height();
    int degrees = 0;
    qpdf_oh_get_value_as_int(pdf, qpdf_oh_get_key(pdf, page, "/Rotate"), &degrees);
    switch ((degrees % 360 + 360) % 360) {
        case 90:
            return {0, 1, -1, 0, width - y, -x};
        case 180:
            return {-1, 0, 0, -1, width + x, height - y};
        case 270:
            return {0, -1, 1, 0, height - width + y, width + x};
        default:
            return QTransform::fromTranslate(-x, y);
    }
}

}  // namespace

QList<QTransform> pdfTurns(const QByteArray& pdf, const QByteArray& password) {
    const auto close = [](qpdf_data file) { qpdf_cleanup(&file); };
    const std::unique_ptr<std::remove_pointer_t<qpdf_data>, decltype(close)> file(qpdf_init(), close);
    qpdf_silence_errors(file.get());
    qpdf_set_suppress_warnings(file.get(), QPDF_TRUE);
    QList<QTransform> turns;
    if (qpdf_read_memory(file.get(), "schematic", pdf.constData(), size_t(pdf.size()), password.constData()) & QPDF_ERRORS)
        return turns;
    qpdf_push_inherited_attributes_to_page(file.get());
    for (int page = 0; page < qpdf_get_num_pages(file.get()); ++page)
        turns << turnOf(file.get(), qpdf_get_page_n(file.get(), size_t(page)));
    return turns;
}

}  // namespace ui
#endif
