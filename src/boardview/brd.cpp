#include <unordered_map>

#include "boardview/board_text.h"
#include "boardview/formats.h"

namespace {

struct Pin {
    QPointF at;
    std::string_view probe;
    int part = 0;
    std::string_view net;
};

}  // namespace

std::string decodedBrd(std::string_view bytes) {
    std::string text(bytes);
    for (char& byte : text) {
        const auto coded = uchar(byte);
        if (coded != 0 && coded != '\r' && coded != '\n') byte = char(~(coded << 2 | coded >> 6));
    }
    return text;
}

void readBrd(std::string_view text, BoardBuilder& board) {
    enum class Section { none, outline, parts, pins, nails } section = Section::none;
    const std::unordered_map<std::string_view, Section> headings{
        {"str_length", Section::none}, {"var_data", Section::none}, {"Format", Section::outline}, {"Parts", Section::parts},
        {"Pins1", Section::parts},     {"Pins", Section::pins},     {"Pins2", Section::pins},     {"Nails", Section::nails}};

    std::vector<Pin> pins;
    std::vector<int> parts;  // by their number in the file; one named "..." only lists the test points again
    std::unordered_map<std::string_view, std::string_view> netsByProbe;
    BoardLines lines(text);
    while (lines.next()) {
        BoardLine& line = lines.line;
        std::string_view heading = line.text();
        if (heading.ends_with(':')) heading.remove_suffix(1);
        if (const auto found = headings.find(heading); found != headings.end()) {
            section = found->second;
        } else if (section == Section::outline) {
            board.corner(line.point());
        } else if (section == Section::parts) {
            const std::string_view name = line.word();
            const int type = line.whole();
            // Bit by bit: on top, at the bottom, and twice "soldered to that side only".
            const BoardSide side = (type & 3) == 1 ? BoardSide::top : (type & 3) == 2 ? BoardSide::bottom : BoardSide::both;
            parts.push_back(name == "..." ? -1 : board.part(name, side, !(type & 12)));
        } else if (section == Section::pins) {
            Pin pin{.at = line.point(), .probe = line.word(), .part = line.whole()};
            if (!line.isEmpty()) pin.net = line.text();
            if (pin.part < 1 || pin.part > std::ssize(parts)) line.fail();
            pins.push_back(pin);
        } else if (section == Section::nails) {
            const std::string_view probe = line.word();
            const QPointF at = line.point();
            const BoardSide side = line.whole() == 1 ? BoardSide::top : BoardSide::bottom;
            netsByProbe.emplace(probe, line.text());
            board.testPoint(probe, at, side, board.net(line.text()));
        }
    }
    for (const Pin& pin : pins) {
        const int part = parts[size_t(pin.part) - 1];
        if (part < 0) continue;
        // In some files only the test point tells the net.
        const auto nail = pin.net.empty() ? netsByProbe.find(pin.probe) : netsByProbe.end();
        board.pin(part, pin.at, board.net(nail == netsByProbe.end() ? pin.net : nail->second));
    }
}
