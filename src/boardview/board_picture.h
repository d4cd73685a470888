#pragma once
#include <QColor>
#include <QFont>
#include <QHash>
#include <QImage>

#include "boardview/board_lens.h"
#include "boardview/board_map.h"
#include "models/job_parts.h"

/// In which colours a board is shown.
struct BoardColors {
    QColor board, edge, part, pin, text, selected, net;
};

/// What stands beside a net's pins, such as its good value.
struct NetMark {
    QColor color;
    QString text;
};

/// All that a picture of a board shows.
struct BoardScene {
    std::shared_ptr<const BoardMap> map;
    int net = -1, part = -1, pin = -1;  ///< what is selected, as rows
    bool lines = false;                 ///< from the selected pin to each pad of its net
    QHash<int, NetMark> marks;          ///< by net
    QList<BoardNote> notes;
    BoardColors colors;
    QFont font;
};

/// A part's name as it stands in a picture.
struct PaintedName {
    QRectF place;  ///< on the board
    int part;      ///< its row
};

struct BoardPicture {
    QImage image;
    std::vector<PaintedName> names;
};

/// Paints the board as the lens shows it. It needs no widget, so that a worker can do it: two million pins take a while.
BoardPicture paintBoard(const BoardScene& scene, const BoardLens& lens, QSize size, double pixelRatio = 1);
