#include "boardview/board_map.h"

#include <algorithm>
#include <cmath>

BoardMap::BoardMap(std::shared_ptr<const Board> board) : m_board(std::move(board)) {
    const QRectF& bounds = m_board->bounds;
    const double area = std::max(bounds.width(), 1.0) * std::max(bounds.height(), 1.0);
    // Some eight pins a cell, where they lie evenly.
    m_cell = std::max(std::sqrt(area * 8 / double(std::max<size_t>(m_board->pins.size(), 1))),
                      std::max(bounds.width(), bounds.height()) / 2000);
    m_columns = int(bounds.width() / m_cell) + 1;
    m_lines = int(bounds.height() / m_cell) + 1;
    m_starts.assign(size_t(m_columns) * m_lines + 1, 0);
    const auto cell = [&](const BoardPin& pin) { return line(pin.y) * m_columns + column(pin.x); };
    for (const BoardPin& pin : m_board->pins) ++m_starts[cell(pin) + 1];
    for (size_t i = 1; i < m_starts.size(); ++i) m_starts[i] += m_starts[i - 1];
    m_pins.resize(m_board->pins.size());
    std::vector<int> next(m_starts.begin(), m_starts.end() - 1);
    for (size_t i = 0; i < m_board->pins.size(); ++i) m_pins[next[cell(m_board->pins[i])]++] = int(i);
}

int BoardMap::column(double x) const { return int(std::clamp((x - m_board->bounds.left()) / m_cell, 0.0, m_columns - 1.0)); }
int BoardMap::line(double y) const { return int(std::clamp((y - m_board->bounds.top()) / m_cell, 0.0, m_lines - 1.0)); }

int BoardMap::pinAt(QPointF at, BoardSide side, double reach) const {
    int nearest = -1;
    double least = 0;
    const double around = std::max(reach, double(m_board->largestRadius));
    eachPin(QRectF(at.x() - around, at.y() - around, 2 * around, 2 * around), [&](int row) {
        const BoardPin& pin = m_board->pins[row];
        const double distance = std::hypot(pin.x - at.x(), pin.y - at.y());
        if (!isSeen(pin.side, side) || distance > std::max(reach, double(pin.radius))) return;
        if (nearest < 0 || distance < least) nearest = row, least = distance;
    });
    return nearest;
}

int BoardMap::partAt(QPointF at, BoardSide side) const {
    int smallest = -1;
    const auto size = [](const QRectF& box) { return box.width() * box.height(); };
    for (size_t row = 0; row < m_board->parts.size(); ++row) {
        const BoardPart& part = m_board->parts[row];
        if (!part.pinCount || !(part.throughHole || isSeen(part.side, side)) || !part.box.contains(at)) continue;
        if (smallest < 0 || size(part.box) < size(m_board->parts[smallest].box)) smallest = int(row);
    }
    return smallest;
}
