#pragma once
#include <QByteArray>
#include <QList>
#include <QTransform>

namespace ui {

/// For each page of a PDF, what brings the places of texts onto it as it is shown: Qt tells them as if no page were turned
/// or cut out of a larger one. None when the file can't be read.
QList<QTransform> pdfTurns(const QByteArray& pdf, const QByteArray& password);

}  // namespace ui
