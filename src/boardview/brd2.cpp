#include <algorithm>
#include <unordered_map>

#include "boardview/board_text.h"
#include "boardview/formats.h"

namespace {

BoardSide sideOf(int number) {
    return number == 2 || number == 10 ? BoardSide::bottom : number == 0 ? BoardSide::both : BoardSide::top;
}

}  // namespace

void readBrd2(std::string_view text, BoardBuilder& board) {
    enum class Section { none, outline, nets, parts, pins, nails } section = Section::none;
    const std::unordered_map<std::string_view, Section> headings{{"BRDOUT:", Section::outline},
                                                                 {"NETS:", Section::nets},
                                                                 {"PARTS:", Section::parts},
                                                                 {"PINS:", Section::pins},
                                                                 {"NAILS:", Section::nails}};
    double height = 0;
    std::unordered_map<int, int> nets;
    std::vector<std::pair<int, int>> firstPins;  // of each part, which owns the pins up to the next part's
    int pinCount = 0;

    const auto netOf = [&](int number) {
        const auto found = nets.find(number);
        return found == nets.end() ? -1 : found->second;
    };
    // The bottom is stored upside down.
    const auto placed = [&](QPointF at, BoardSide side) {
        return side == BoardSide::bottom ? QPointF(at.x(), height - at.y()) : at;
    };

    BoardLines lines(text);
    while (lines.next()) {
        BoardLine& line = lines.line;
        if (const auto found = headings.find(BoardLine(line).word()); found != headings.end()) {
            section = found->second;
            line.word();
            if (section == Section::outline) {
                line.word();
                height = line.point().y();
            }
            if (section == Section::pins) std::ranges::sort(firstPins);
        } else if (section == Section::outline) {
            board.corner(line.point());
        } else if (section == Section::nets) {
            const int number = line.whole();
            nets[number] = board.net(line.text());
        } else if (section == Section::parts) {
            const std::string_view name = line.word();
            for (int corner = 0; corner < 4; ++corner) line.word();  // a box that is wrong in some files
            const int firstPin = line.whole();
            firstPins.emplace_back(firstPin, board.part(name, sideOf(line.whole())));
        } else if (section == Section::pins) {
            const QPointF at = line.point();
            const int net = netOf(line.whole());
            const BoardSide side = line.isEmpty() ? BoardSide::top : sideOf(line.whole());
            const auto next = std::ranges::upper_bound(firstPins, pinCount++, {}, &std::pair<int, int>::first);
            if (next == firstPins.begin()) continue;  // nobody's
            const int part = std::prev(next)->second;
            if (side == BoardSide::both) board.partAt(part).throughHole = true;
            board.pin(part, placed(at, side), net).side = side;
        } else if (section == Section::nails) {
            const std::string_view probe = line.count() > 4 ? line.word() : std::string_view();
            const QPointF at = line.point();
            const int net = netOf(line.whole());
            const BoardSide side = sideOf(line.whole());
            board.testPoint(probe, placed(at, side), side, net);
        }
    }
}
