#include "boardview/board_file.h"

#include <QFileInfo>
#include <algorithm>

#include "boardview/formats.h"
#include "store/shop_errors.h"

namespace {

constexpr qsizetype MostBytes = 256 * 1024 * 1024;
constexpr size_t HeadSize = 4096;

bool has(std::string_view head, size_t at, std::string_view bytes) {
    return head.size() >= at + bytes.size() && head.substr(at, bytes.size()) == bytes;
}

/// The same six letters, plain or with one byte added to each bit by bit.
bool isSealed(std::string_view head) {
    constexpr std::string_view mark = "XZZPCB";
    if (head.starts_with(mark)) return true;
    if (head.size() <= 0x10 || head[0x10] == 0) return false;
    return std::ranges::equal(head.substr(0, mark.size()), mark, {}, [&](char byte) { return char(byte ^ head[0x10]); });
}

bool isPacked(std::string_view head) { return has(head, 4, "\x78\x9c") || has(head, 4, "\x78\xda") || has(head, 4, "\x78\x01"); }

bool isBinary(std::string_view head) {
    const auto control = [](char byte) { return uchar(byte) < 0x20 && byte != '\t' && byte != '\r' && byte != '\n'; };
    return size_t(std::ranges::count_if(head, control)) * 50 > head.size();
}

bool hasLine(std::string_view text, std::string_view start) {
    for (size_t at = text.find(start); at != text.npos; at = text.find(start, at + 1))
        if (at == 0 || text[at - 1] == '\n' || text[at - 1] == '\r') return true;
    return false;
}

[[noreturn]] void refuse(const QString& why) { throw ShopFormatError(why); }

QString encrypted() { return tr("This board file is encrypted by its maker. It cannot be read."); }
QString designFile() { return tr("This is a design file, not a board view. Export it as a board view first."); }

[[noreturn]] void refuseBinary(std::string_view head, const QString& extension) {
    if (has(head, 0, std::string_view("\x00\xff\x26\x20", 4)) || extension == QLatin1String("brd")) refuse(designFile());
    if (has(head, 4, "Standard Jet DB") || extension == QLatin1String("bv"))
        refuse(tr("This is a database of boards. Convert it to a .bvr file first."));
    if (has(head, 1, "O95w-28ps49m")) refuse(tr("Board files of this kind are not supported."));
    if (QStringList{"fz", "cae", "pcb"}.contains(extension)) refuse(encrypted());
    refuse(tr("This is not a board file."));
}

/// What `text` holds is read, or refused by what its head shows.
void readText(std::string_view text, const QString& extension, BoardBuilder& board) {
    if (text.starts_with("\xef\xbb\xbf")) text.remove_prefix(3);
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    const std::string_view head = text.substr(0, HeadSize);

    if (isBinary(head)) refuseBinary(head, extension);
    if (head.starts_with("$HEADER")) refuse(tr("GenCAD files are not supported."));
    if (head.starts_with("BVRAW_FORMAT_1")) return readBvr1(text, board);
    if (head.starts_with("BVRAW_FORMAT_3")) return readBvr3(text, board);
    if (head.starts_with("<<format.asc>>")) return readBdv(text, board);
    if (head.starts_with("str_length")) return readBrd(text, board);
    if (hasLine(head, "BRDOUT:")) return readBrd2(text, board);
    if (hasLine(head, "BOARD ") || hasLine(head, "B_UNITS") || hasLine(head, "###Panel Added Part Information"))
        return readNeutralCad(text, board);
    if (head.starts_with("PCBNEW-BOARD") || head.starts_with("<?xml") || head.find("<eagle") != head.npos) refuse(designFile());
    refuse(tr("This is not a board file."));
}

}  // namespace

QStringList boardFileExtensions() { return {"brd", "bdv", "bvr", "bv", "cad", "pcb", "fz"}; }

bool isBoardFile(const QString& fileName) { return boardFileExtensions().contains(QFileInfo(fileName).suffix().toLower()); }

Board readBoard(const QByteArray& bytes, const QString& fileName) {
    if (bytes.size() > MostBytes) refuse(tr("This file is larger than {size} MB. It cannot be shown.", {{"size", 256}}));
    const QString extension = QFileInfo(fileName).suffix().toLower();
    const std::string_view all(bytes.constData(), size_t(bytes.size())), head = all.substr(0, HeadSize);

    BoardBuilder board;
    if (head.starts_with("\x23\xe2\x63\x28"))
        readText(decodedBrd(all), extension, board);
    else if (head.starts_with("dd:1.3?,r?-=bb"))
        readText(decodedBdv(all), extension, board);
    else if (isSealed(head))
        refuse(encrypted());
    else if (isPacked(head))
        refuse(tr("Packed board files of this kind are not supported."));
    else
        readText(all, extension, board);

    Board read = board.finish();
    if (read.pins.empty()) refuse(tr("This board file holds no parts."));
    return read;
}
