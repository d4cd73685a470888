#include "ui/usb/report_view.h"
#include "diagnostics/scan_texts.h"
#include "models/format.h"
#include "util/joined.h"

namespace ui {
namespace {

QColor colorOf(RowStatus status) {
    constexpr QColor colors[] = {color::good, color::warn, color::error, color::dim, color::dim};
    return colors[int(status)];
}

View batteryRing(std::optional<int> health) {
    const QColor ink = colorOf(phone::batteryStatus(health));
    const QString figure = health ? fmtPercent(*health) : QStringLiteral("–");
    const auto paint = [=](QPainter& painter, QSizeF size) {
        constexpr double stroke = 7;
        const QRectF ring = QRectF({}, size).adjusted(stroke / 2, stroke / 2, -stroke / 2, -stroke / 2);
        painter.setPen(QPen(color::line, stroke));
        painter.drawEllipse(ring);
        painter.setPen(QPen(ink, stroke, Qt::SolidLine, Qt::RoundCap));
        if (health && *health > 0) painter.drawArc(ring, 90 * 16, -qRound(3.6 * 16 * qMin(*health, 100)));
        painter.setFont(fontOf(type::section.sized(20 / textScale()).bold()));
        painter.drawText(ring.adjusted(0, 0, 0, -12), Qt::AlignCenter, figure);
        const QString caption = ::tr("Battery").toUpper();
        QFont small = fontOf(type::tiny.sized(8.5 / textScale()));
        // The ring is narrow there, and some languages need more letters.
        if (const double wide = QFontMetricsF(small).horizontalAdvance(caption); wide > 54)
            small.setPixelSize(int(small.pixelSize() * 54 / wide));
        painter.setFont(small);
        painter.setPen(color::dim);
        painter.drawText(ring.adjusted(0, 26, 0, 0), Qt::AlignCenter, caption);
    };
    return Canvas{.size = {86, 86}, .paint = paint, .state = figure}.width(86).height(86).name(::tr("Battery health") + ' ' +
                                                                                               figure);
}

View header(const DeviceReport& report) {
    const QString serial = report.serial.isEmpty() ? QString() : ::tr("S/N {serial}", {{"serial", report.serial}});
    const QString facts = joined({report.osVersion, report.capacity, serial});
    const QColor ink = colorOf(report.worst());
    return Row{{Column{{Text{report.model, type::title.bold()}, selectable(facts, type::small, color::dim),
                        Pill{report.verdict(), ink}.align(Qt::AlignLeft)},
                       6}
                    .expand(),
                batteryRing(report.batteryHealth)},
               14};
}

View lineOf(const ReportRow& row, const EditRow& onEdit) {
    const QString name = trLabel(row.label), value = trLabel(inOwnNumbers(row.value)), status = label(row.status);
    const View line =
        Row{{dim(name).width(qRound(170 * textScale())),
             View(row.editable ? Text{value, type::small} : selectable(value, type::small)).expand(),
             when(!status.isEmpty(),
                  [&] {
                      return Pill{::tr(status), colorOf(row.status)};
                  }),
             when(row.editable,
                  [] {
                      return Icon{"edit", 16, color::dim};
                  })},
            10}
            .pad(0, 7, 0, 7);
    const View content = row.editable ? View(Clickable{line, [onEdit, row] { onEdit(row); }, name, 8}) : line;
    return Column{{Divider{0}, content}, 0}.key(row.label);
}

}  // namespace

View reportView(const DeviceReport& report, const EditRow& onEdit) {
    const auto section = [&](const ReportSection& section) {
        return Column{{Text{trLabel(section.title).toUpper(), type::tiny.bold(), color::gold}.pad(0, 16, 0, 6),
                       each(section.rows, [&](const ReportRow& row) { return lineOf(row, onEdit); })},
                      0}
            .key(section.title);
    };
    return Panel{Column{{header(report), each(report.sections, section)}, 0}};
}

}  // namespace ui
