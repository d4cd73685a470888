#include <algorithm>

#include "boardview/board_text.h"
#include "boardview/formats.h"

namespace {

/// A line that ends with a hyphen of its own goes on in the next one, which begins with a blank.
std::string withWholeLines(std::string_view text) {
    constexpr std::string_view ends = "\r\n";
    std::string whole(text);
    for (size_t end = whole.find_first_of(ends); end != whole.npos; end = whole.find_first_of(ends, end)) {
        const size_t next = std::min(whole.find_first_not_of(ends, end), whole.size());
        const size_t last = whole.find_last_not_of(" \t", end ? end - 1 : 0);
        const bool goesOn = next < whole.size() && whole[next] == ' ' && last != whole.npos && last > 0 && whole[last] == '-' &&
                            whole[last - 1] == ' ';
        if (goesOn) std::fill(whole.begin() + last, whole.begin() + next, ' ');
        end = next;
    }
    return whole;
}

}  // namespace

/// Such files come with damaged lines, which are passed over.
void readNeutralCad(std::string_view text, BoardBuilder& board) {
    double unit = 1000;
    int part = -1;  // none while its pins are to be passed over
    const std::string whole = withWholeLines(text);
    BoardLines lines(whole);
    while (lines.next()) {
        BoardLine& line = lines.line;
        const std::string_view tag = line.word();
        if (tag == "B_UNITS") {
            unit = line.startsWith("Mils") ? 1 : line.startsWith("Mm") ? 1000 / 25.4 : 1000;
        } else if (tag == "COMP") {
            part = -1;
            if (line.count() <= 4) continue;  // not on the board
            const std::string_view name = line.word();
            line.word(), line.word(), line.word();
            BoardSide side = BoardSide::both;
            if (line.hasNumbers(3)) {
                line.point();
                side = line.word() == "2" ? BoardSide::bottom : BoardSide::top;
            }
            part = board.part(name, side);
        } else if (tag == "C_PROP" && part >= 0) {
            constexpr std::string_view mark = "(DESC,\"";
            const size_t from = line.text().find(mark);
            if (from == line.text().npos) continue;
            const std::string_view rest = line.text().substr(from + mark.size());
            board.partAt(part).info = QString::fromLatin1(rest.data(), qsizetype(std::min(rest.find('"'), rest.size())));
        } else if (tag == "C_PIN" && part >= 0 && line.count() >= 7) {
            const std::string_view id = line.word();
            if (!line.hasNumbers(2)) continue;
            const QPointF at = line.point(unit);
            line.word(), line.word(), line.word(), line.word();  // layer, side, rotation, pad
            std::string_view net = line.text();
            if (net.starts_with('/')) net.remove_prefix(1);
            board.pin(part, at, board.net(net), id.substr(id.rfind('-') + 1));
        }
    }
}
