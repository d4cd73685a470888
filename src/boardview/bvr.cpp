#include <algorithm>
#include <unordered_map>

#include "boardview/board_text.h"
#include "boardview/formats.h"

// ---- the first form: a table for each kind of thing, with tabs ---------------------------------

void readBvr1(std::string_view text, BoardBuilder& board) {
    enum class Section { none, layout, pins, nails } section = Section::none;
    std::unordered_map<std::string_view, int> parts;
    std::vector<QPointF> corners;
    double unit = 1000;  // inches, but for a few files in mils
    const auto sideOf = [](std::string_view mark) { return mark == "(B)" ? BoardSide::bottom : BoardSide::top; };
    const auto endSection = [&] {
        if (std::ranges::any_of(corners, [](QPointF at) { return at.x() > 100; })) unit = 1;
        for (const QPointF at : corners) board.corner(at * unit);
        corners.clear();
    };

    BoardLines lines(text);
    while (lines.next()) {
        BoardLine& line = lines.line;
        if (line.startsWith("<<")) {
            endSection();
            section = line.startsWith("<<Layout") ? Section::layout
                      : line.startsWith("<<Pin")  ? Section::pins
                      : line.startsWith("<<Nail") ? Section::nails
                                                  : Section::none;
            if (!lines.next()) break;  // the headings of the columns
        } else if (section == Section::layout) {
            corners.push_back(line.point());
        } else if (section == Section::pins) {
            const std::string_view part = line.field();
            const BoardSide side = sideOf(line.field());
            const std::string_view number = line.field(), name = line.field();
            const QPointF at = line.pointField(unit);
            const bool throughHole = line.field() == "0";
            const int net = board.net(line.field());
            if (part.empty()) {  // nobody's
                board.testPoint(name.empty() ? number : name, at, throughHole ? BoardSide::both : side, net);
                continue;
            }
            auto row = parts.find(part);
            if (row == parts.end()) row = parts.emplace(part, board.part(part, side, throughHole)).first;
            board.pin(row->second, at, net, name.empty() ? number : name);
        } else if (section == Section::nails) {
            const std::string_view probe = line.field();
            const QPointF at = line.pointField(unit);
            line.field(), line.field();
            const BoardSide side = sideOf(line.field());
            line.field();  // the net's number
            board.testPoint(probe, at, side, board.net(line.field()));
        }
    }
    endSection();
}

// ---- the third form: one property a line -------------------------------------------------------

void readBvr3(std::string_view text, BoardBuilder& board) {
    struct Pin {
        QPointF at;
        std::string_view number, name, net;
        float radius = 0;
    } pin;
    int part = -1;
    QPointF origin;
    const auto sideOf = [](std::string_view mark) {
        return mark == "B" ? BoardSide::bottom : mark == "O" ? BoardSide::both : BoardSide::top;
    };

    BoardLines lines(text);
    while (lines.next()) {
        BoardLine& line = lines.line;
        const std::string_view tag = line.word();
        if (tag == "PART_NAME") {
            part = board.part(line.text(), BoardSide::top);
            origin = {};
        } else if (tag == "OUTLINE_POINTS") {
            while (!line.isEmpty()) board.corner(line.point());
        } else if (tag == "OUTLINE_SEGMENTED" || tag == "OUTLINE_SEGMENTS") {
            while (!line.isEmpty()) {
                const QPointF from = line.point();
                board.edge(from, line.point());
            }
        } else if (part < 0) {
            continue;
        } else if (tag == "PART_SIDE") {
            board.partAt(part).side = sideOf(line.text());
        } else if (tag == "PART_MOUNT") {
            board.partAt(part).throughHole = line.text().starts_with("Through");
        } else if (tag == "PART_ORIGIN") {
            origin = line.point();
        } else if (tag == "PIN_ID") {
            pin = {};
        } else if (tag == "PIN_NUMBER") {
            pin.number = line.text();
        } else if (tag == "PIN_NAME") {
            pin.name = line.text();
        } else if (tag == "PIN_ORIGIN") {
            pin.at = line.point();
        } else if (tag == "PIN_RADIUS") {
            pin.radius = line.hasNumbers(1) ? float(line.real()) : 0;  // it is no reason to refuse a file
        } else if (tag == "PIN_NET") {
            pin.net = line.text();
        } else if (tag == "PIN_END") {
            board.pin(part, origin + pin.at, board.net(pin.net), pin.number.empty() ? pin.name : pin.number, pin.radius);
        }
    }
}
