#pragma once
#include <QColor>
#include <QString>

/// Pages are laid out in PDF points, 1/72 inch, whatever they are painted on.
namespace page {

constexpr double mm(double millimetres) { return millimetres * 72 / 25.4; }

/// The colours of all documents.
namespace color {
constexpr QColor ink(25, 28, 31);
constexpr QColor muted(80, 90, 99);
constexpr QColor light(141, 150, 158);
constexpr QColor hairline(226, 226, 231);
constexpr QColor panel(244, 244, 244);
constexpr QColor accent(73, 79, 223);
constexpr QColor gold(176, 144, 0);
constexpr QColor green(66, 134, 25);
constexpr QColor greenTint(231, 246, 238);
constexpr QColor orange(236, 126, 0);
constexpr QColor red(226, 59, 74);
constexpr QColor white(255, 255, 255);
}  // namespace color

enum class Align { Left, Center, Right };
enum class Level { Top, Middle, Bottom };

struct TextStyle {
    double size = 9;
    QColor color = color::ink;
    bool bold = false;
    double spacing = 0;  ///< between letters
    Align align = Align::Left;
    int maxLines = 0;  ///< what is longer ends in "…"; 0 for no limit
    QString link;      ///< the address that a click opens
};

}  // namespace page
