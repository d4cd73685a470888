#include "reports/page/fonts.h"

#include <QFile>
#include <QFontDatabase>
#include <QtMath>

namespace page {
namespace {

// Five letters, like the name that it takes the place of.
const QString kFamily = "Paper";

QByteArray utf16(const QByteArray& latin) {
    QByteArray wide;
    for (char letter : latin) wide.append('\0').append(letter);
    return wide;
}

/// Inter swaps glyphs by context: "->" becomes an arrow, and the colon of "10:30" moves
/// up. A PDF cannot say which letters such glyphs stand for, so they would be missing
/// when its text is searched or copied. Documents therefore use a copy of the font whose
/// table of substitutions has a name that nobody asks for; kerning stays. The copy has a
/// family name of its own, since the screens use the original.
void addDocumentFont(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return;
    QByteArray font = file.readAll();
    if (const qsizetype tag = font.indexOf("GSUB"); tag >= 0) font.replace(tag, 4, "GSUX");
    font.replace(utf16("Inter"), utf16(kFamily.toLatin1()));
    QFontDatabase::addApplicationFontFromData(font);
}

}  // namespace

QFont fontFor(const TextStyle& style) {
    [[maybe_unused]] static const bool loaded = [] {
        addDocumentFont(":/fonts/Inter-Regular.otf");
        addDocumentFont(":/fonts/Inter-Bold.otf");
        return true;
    }();
    QFont font(kFamily);
    font.setPixelSize(std::max(1, qRound(style.size * kTextUnits)));
    font.setBold(style.bold);
    font.setHintingPreference(QFont::PreferNoHinting);
    if (style.spacing != 0) {
        font.setLetterSpacing(QFont::AbsoluteSpacing, style.spacing * kTextUnits);
        // Readers take spaced letters for one word only while their distances are all alike.
        font.setKerning(false);
    }
    return font;
}

}  // namespace page
