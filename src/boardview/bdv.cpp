#include <algorithm>

#include "boardview/board_text.h"
#include "boardview/formats.h"

namespace {

constexpr int firstKey = 159, keyCount = 127;
constexpr double inch = 1000;

/// False when the key is not that of this line.
bool decode(std::string_view line, int key, std::string& text) {
    for (const char byte : line) {
        const char plain = byte == 0 || byte == '\n' || byte == '\r' ? byte : char(key - uchar(byte));
        if (uchar(plain) < 0x20 && std::string_view("\t\r\n\0", 4).find(plain) == std::string_view::npos) return false;
        text += plain;
    }
    return true;
}

BoardSide sideOf(std::string_view mark) { return mark == "(B)" ? BoardSide::bottom : BoardSide::top; }

}  // namespace

std::string decodedBdv(std::string_view bytes) {
    std::string text;
    text.reserve(bytes.size());
    for (int number = 1; !bytes.empty(); ++number) {
        const size_t end = std::min(bytes.find("\r\n"), bytes.size());
        const std::string_view line = bytes.substr(0, end);
        const size_t start = text.size();
        // Each line has the next key; where one was lost, another fits.
        bool fits = false;
        for (int i = 0; i < keyCount && !fits; ++i) {
            text.resize(start);
            fits = decode(line, firstKey + (number + i) % keyCount, text);
        }
        if (!fits) text.resize(start);
        text += "\r\n";
        bytes.remove_prefix(std::min(end + 2, bytes.size()));
    }
    return text;
}

void readBdv(std::string_view text, BoardBuilder& board) {
    enum class Section { outline, nails, pins } section = Section::outline;
    int part = -1;
    BoardLines lines(text);
    while (lines.next()) {
        BoardLine& line = lines.line;
        if (line.startsWith("<<")) {
            section = line.startsWith("<<nails") ? Section::nails : line.startsWith("<<pins") ? Section::pins : Section::outline;
        } else if (section == Section::outline) {
            if (line.hasNumbers(2)) board.corner(line.point(inch));  // the rest is headings
        } else if (section == Section::nails) {
            if (!line.startsWith("$")) continue;
            const std::string_view name = line.word().substr(1);
            const QPointF at = line.point(inch);
            line.word(), line.word();
            const BoardSide side = sideOf(line.word());
            line.word();  // the net's number
            board.testPoint(name, at, side, board.net(line.isEmpty() ? std::string_view() : line.word()));
        } else if (line.startsWith("Part ")) {
            line.word();
            const std::string_view name = line.word();
            part = board.part(name, sideOf(line.text()));
        } else if (part >= 0 && line.hasNumbers(1)) {
            line.word();
            const std::string_view name = line.word();
            const QPointF at = line.point(inch);
            const int layer = line.whole();
            if (layer == 0) board.partAt(part).throughHole = true;
            const int net = board.net(line.isEmpty() ? std::string_view() : line.word());
            board.pin(part, at, net, name).side = layer == 0 ? BoardSide::both : board.partAt(part).side;
        }
    }
}
