#include "reports/page/fonts.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFontDatabase>
#include <QStandardPaths>

#include "util/files.h"

namespace page {
namespace {

// Five letters, like the name that it takes the place of.
const QString kFamily = "Paper";

QByteArray utf16(const QByteArray& latin) {
    QByteArray wide;
    for (char letter : latin) wide.append('\0').append(letter);
    return wide;
}

QByteArray contentOf(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// Inter swaps glyphs by context: "->" becomes an arrow, and the colon of "10:30" moves
/// up. A PDF cannot say which letters such glyphs stand for, so they would be missing
/// when its text is searched or copied. Documents therefore use a copy of the font whose
/// table of substitutions has a name that nobody asks for; kerning stays. The copy has a
/// family name of its own, since the screens use the original.
QByteArray documentFont(const QString& face) {
    QByteArray font = contentOf(":/fonts/Inter-" + face + ".otf");
    if (const qsizetype tag = font.indexOf("GSUB"); tag >= 0) font.replace(tag, 4, "GSUX");
    font.replace(utf16("Inter"), utf16(kFamily.toLatin1()));
    return font;
}

/// Where a file of this content lies; empty if it cannot be kept. It is named by its content: another
/// run, also of another version, may be using it, and then it can't be replaced.
QString keptFile(const QByteArray& content) {
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation) + "/fonts");
    const QString name = QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex().left(16) + ".otf";
    const QString path = folder.filePath(name);
    if (contentOf(path) == content) return path;
    try {
        folder.mkpath(".");
        writeFile(path, content);
    } catch (const FileError& refused) {
        if (contentOf(path) == content) return path;  // another run was quicker
        qWarning("Documents hold no text that can be searched: %s", refused.what());
        return {};
    }
    return path;
}

/// On Windows, Qt writes texts as outlines unless their font comes from a file.
void addDocumentFont(const QString& face) {
    const QByteArray font = documentFont(face);
    const QString path = keptFile(font);
    if (path.isEmpty() || QFontDatabase::addApplicationFont(path) < 0) QFontDatabase::addApplicationFontFromData(font);
}

}  // namespace

QFont fontFor(const TextStyle& style) {
    [[maybe_unused]] static const bool loaded = [] {
        addDocumentFont("Regular");
        addDocumentFont("Bold");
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
