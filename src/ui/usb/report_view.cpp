#include "ui/usb/report_view.h"
#include "diagnostics/scan_texts.h"
#include "ui/shared/score_ring.h"
#include "util/joined.h"

namespace ui {
namespace {

QColor colorOf(RowStatus status) {
    constexpr QColor colors[] = {color::good, color::warn, color::error, color::dim, color::dim};
    return colors[int(status)];
}

View header(const DeviceReport& report) {
    const QString serial = report.serial.isEmpty() ? QString() : ::tr("S/N {serial}", {{"serial", report.serial}});
    const QString facts = joined({report.osVersion, report.capacity, serial});
    const QColor ink = colorOf(report.worst()), battery = colorOf(phone::batteryStatus(report.batteryHealth));
    return Row{{Column{{Text{report.model, type::title.bold()}, selectable(facts, type::small, color::dim),
                        Pill{report.verdict(), ink}.align(Qt::AlignLeft)},
                       6}
                    .expand(),
                percentRing(report.batteryHealth, battery, ::tr("Battery").toUpper())},
               14};
}

View lineOf(const ReportRow& row, const EditRow& onEdit) {
    const QString name = trLabel(row.label), value = scanText(row.value), status = label(row.status);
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
