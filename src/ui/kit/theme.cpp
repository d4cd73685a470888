#include "ui/kit/theme.h"
#include "ui/kit/contrast.h"

#include <QApplication>
#include <QFontDatabase>
#include <QPalette>
#include <QWidget>

namespace ui {
namespace {
double scaleNow = 1.0;
bool animatedNow = true;
bool contrastNow = false;

QString textFamily() {
    static const QString family = [] {
        QString found;
        for (const char* face : {"Regular", "Medium", "SemiBold", "Bold"}) {
            const int id = QFontDatabase::addApplicationFont(QStringLiteral(":/fonts/Inter-%1.otf").arg(face));
            if (id >= 0 && found.isEmpty()) found = QFontDatabase::applicationFontFamilies(id).value(0);
        }
        return found.isEmpty() ? QStringLiteral("Inter") : found;
    }();
    return family;
}
}  // namespace

QColor faded(QColor color, double opacity) {
    color.setAlphaF(float(color.alphaF() * opacity));
    return color;
}

QColor blend(QColor from, QColor to, double part) {
    const auto mix = [part](int a, int b) { return int(a + (b - a) * part + 0.5); };
    return QColor(mix(from.red(), to.red()), mix(from.green(), to.green()), mix(from.blue(), to.blue()),
                  mix(from.alpha(), to.alpha()));
}

QFont fontOf(const Type& type) {
    QFont result(textFamily());
    result.setPixelSize(qMax(1, qRound(type.px * scaleNow)));
    result.setWeight(QFont::Weight(type.weight));
    result.setLetterSpacing(QFont::AbsoluteSpacing, type.spacing);
    result.setStrikeOut(type.struck);
    result.setHintingPreference(QFont::PreferNoHinting);
    return result;
}

double textScale() { return scaleNow; }

void setTextScale(double scale) {
    if (scale == scaleNow) return;
    scaleNow = scale;
    QApplication::setFont(fontOf(type::body));  // for windows of the toolkit, as when a document is printed
    for (QWidget* widget : QApplication::allWidgets()) {
        QEvent changed(QEvent::FontChange);
        QApplication::sendEvent(widget, &changed);
        widget->updateGeometry();
        widget->update();
    }
}

bool animated() { return animatedNow; }
void setAnimated(bool on) { animatedNow = on; }

void setHighContrast(bool on) {
    if (std::exchange(contrastNow, on) == on) return;
    for (QWidget* widget : QApplication::allWidgets()) widget->update();
}

/// Colours that let the ground through are the dim ones.
QColor contrasted(QColor color) {
    if (contrastNow && color.alpha() > 0 && color.alpha() < 255) color.setAlphaF(0.6f + 0.4f * color.alphaF());
    return color;
}

void applyTheme(QApplication& app) {
    QPalette palette(color::surface);
    palette.setColor(QPalette::Window, color::background);
    palette.setColor(QPalette::WindowText, color::text);
    palette.setColor(QPalette::Base, color::input);
    palette.setColor(QPalette::AlternateBase, color::surface);
    palette.setColor(QPalette::Text, color::text);
    palette.setColor(QPalette::PlaceholderText, color::faint);
    palette.setColor(QPalette::Button, color::surface);
    palette.setColor(QPalette::ButtonText, color::text);
    palette.setColor(QPalette::Highlight, color::seed);
    palette.setColor(QPalette::HighlightedText, color::text);
    installAccessibility();
    installTooltips();
    app.setStyle(QStringLiteral("Fusion"));  // the same metrics on every platform
    app.setPalette(palette);
    app.setFont(fontOf(type::body));
}

/// Larger text needs more room beside other text, but not in proportion: gaps and pictures keep their size.
bool isWide(const QWidget* widget, int from) { return widget->window()->width() >= from * (1 + textScale()) / 2; }

QMargins pagePadding(const QWidget* widget) {
    const int space = isWide(widget) ? 28 : 16;
    return {space, space, space, space};
}

}  // namespace ui
