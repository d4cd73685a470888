#pragma once
#include <memory>

#include "boardview/board.h"

/// Finds what lies at a place of a board, however many pins it has.
class BoardMap {
public:
    explicit BoardMap(std::shared_ptr<const Board> board);
    const Board& board() const { return *m_board; }

    /// The nearest pin within `reach` that is seen on this side, as its row; -1: none.
    int pinAt(QPointF at, BoardSide side, double reach) const;
    /// The smallest part around this point, as its row; -1: none.
    int partAt(QPointF at, BoardSide side) const;
    /// Calls `use` with the row of each pin in `area`, and of some around it.
    template <class Use>
    void eachPin(const QRectF& area, Use use) const {
        const auto [left, right] = std::pair(column(area.left()), column(area.right()));
        for (int row = line(area.top()), last = line(area.bottom()); row <= last; ++row)
            for (int at = m_starts[row * m_columns + left], end = m_starts[row * m_columns + right + 1]; at < end; ++at)
                use(m_pins[at]);
    }

private:
    int column(double x) const;
    int line(double y) const;

    const std::shared_ptr<const Board> m_board;
    double m_cell = 1;
    int m_columns = 1, m_lines = 1;
    std::vector<int> m_starts, m_pins;  // the pins of each cell, cell by cell
};

/// Whether something on `side` is seen when one looks at `seen`.
inline bool isSeen(BoardSide side, BoardSide seen) { return side == BoardSide::both || side == seen; }
