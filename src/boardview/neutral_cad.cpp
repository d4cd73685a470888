#include <algorithm>
#include <unordered_map>

#include "boardview/board_text.h"
#include "boardview/formats.h"

void readNeutralCad(std::string_view text, BoardBuilder& board) {
    double unit = 1000;
    int part = -1;  // none while its pins are to be passed over
    BoardLines lines(text);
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
            line.point();
            part = board.part(name, line.whole() == 2 ? BoardSide::bottom : BoardSide::top);
        } else if (tag == "C_PROP" && part >= 0) {
            constexpr std::string_view mark = "(DESC,\"";
            const size_t from = line.text().find(mark);
            if (from == line.text().npos) continue;
            const std::string_view rest = line.text().substr(from + mark.size());
            board.partAt(part).info = QString::fromLatin1(rest.data(), qsizetype(std::min(rest.find('"'), rest.size())));
        } else if (tag == "C_PIN" && part >= 0) {
            const std::string_view id = line.word();
            const QPointF at = line.point(unit);
            line.word(), line.word(), line.word(), line.word();  // layer, side, rotation, pad
            std::string_view net = line.text();
            if (net.starts_with('/')) net.remove_prefix(1);
            board.pin(part, at, board.net(net), id.substr(id.rfind('-') + 1));
        }
    }
}
