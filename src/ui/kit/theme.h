#pragma once
#include <QColor>
#include <QFont>
#include <QMargins>

class QApplication;
class QWidget;

/// The one look of the program: colours, type, sizes and motion by role.
namespace ui {

constexpr QColor argb(quint32 value) {
    return QColor(int(value >> 16 & 0xFF), int(value >> 8 & 0xFF), int(value & 0xFF), int(value >> 24 & 0xFF));
}

namespace color {
inline constexpr QColor none = argb(0x00000000);
// Text and icons.
inline constexpr QColor text = argb(0xFFFFFFFF);
inline constexpr QColor dim = argb(0xB8FFFFFF);
inline constexpr QColor faint = argb(0x7AFFFFFF);
inline constexpr QColor onLight = argb(0xFF000000);
// Accents.
inline constexpr QColor accent = argb(0xFF4F55F1);
inline constexpr QColor accentSoft = argb(0xFF8C90FF);
inline constexpr QColor seed = argb(0xFF494FDF);
inline constexpr QColor selection = argb(0x8C494FDF);
inline constexpr QColor focus = argb(0xFF8C90FF);
inline constexpr QColor gold = argb(0xFFB09000);
// Meanings.
inline constexpr QColor good = argb(0xFF00A87E);
inline constexpr QColor warn = argb(0xFFEC7E00);
inline constexpr QColor notice = argb(0xFFE2C14A);
inline constexpr QColor error = argb(0xFFFF6B76);
// The same for texts and small marks, which need more light.
inline constexpr QColor goodSoft = argb(0xFF3FD3A8);
inline constexpr QColor warnSoft = argb(0xFFFFA94D);
inline constexpr QColor errorSoft = argb(0xFFFF8A93);
inline constexpr QColor destructive = argb(0xFFD0313F);
// Surfaces, from the back to the front.
inline constexpr QColor background = argb(0xFF0A0A0A);
inline constexpr QColor bar = argb(0xFF000000);
inline constexpr QColor input = argb(0xFF0F1113);
inline constexpr QColor surface = argb(0xFF16181A);
inline constexpr QColor raised = argb(0xFF1F2226);
inline constexpr QColor secondary = argb(0xFF26292D);
inline constexpr QColor line = argb(0x1FFFFFFF);
inline constexpr QColor lineStrong = argb(0x99FFFFFF);
inline constexpr QColor hover = argb(0x08FFFFFF);
inline constexpr QColor scrim = argb(0x8A000000);
}  // namespace color

/// The same colour at another opacity (0 to 1).
QColor faded(QColor color, double opacity);
/// The colour `part` of the way from one colour to another.
QColor blend(QColor from, QColor to, double part);

/// How a text is set. Start from a role and change what differs: type::body.sized(13).
struct Type {
    double px = 14;
    int weight = QFont::Normal;
    double spacing = 0;
    double lineHeight = 1.3;
    bool struck = false;

    constexpr Type sized(double size) const { return with(size, weight); }
    constexpr Type medium() const { return with(px, QFont::Medium); }
    constexpr Type semibold() const { return with(px, QFont::DemiBold); }
    constexpr Type bold() const { return with(px, QFont::Bold); }
    /// With a line through it, as for what is done.
    constexpr Type struckOut() const { return {px, weight, spacing, lineHeight, true}; }
    bool operator==(const Type&) const = default;

private:
    constexpr Type with(double size, int newWeight) const { return {size, newWeight, spacing, lineHeight, struck}; }
};

namespace type {
inline constexpr Type headline{28, QFont::Medium, -0.5, 1.1};  // a page's heading
inline constexpr Type title{22, QFont::DemiBold, -0.3, 1.25};  // a dialog's or page bar's title
inline constexpr Type section{16, QFont::DemiBold, 0, 1.3};    // a section's heading
inline constexpr Type body{14, QFont::Normal, 0, 1.45};        // running text
inline constexpr Type label{14, QFont::DemiBold, 0, 1.3};      // buttons, a row's main text
inline constexpr Type small{13, QFont::Normal, 0, 1.4};        // details and hints
inline constexpr Type tiny{11.5, QFont::DemiBold, 0, 1.3};     // pills and badges
}  // namespace type

/// The font for a type, with the app-wide text scale.
QFont fontOf(const Type& type);
/// 1.0, or more for people who need larger text. Every text on screen follows.
double textScale();
void setTextScale(double scale);

/// Whether hovers, pages and dialogs move; tests switch it off.
bool animated();
void setAnimated(bool on);

/// Fonts, palette and application-wide settings; call once after the QApplication exists.
void applyTheme(QApplication& app);

/// Tells screen readers what our controls are; part of applyTheme.
void installAccessibility();
/// Shows tooltips in our own look; part of applyTheme.
void installTooltips();

/// True in the desktop layout: the widget's window is at least this wide, or wider with larger text.
bool isWide(const QWidget* widget, int from = 900);
/// The space around a page's content.
QMargins pagePadding(const QWidget* widget);

}  // namespace ui
