#pragma once
#include <QSet>

#include "boardview/board.h"

/// Tells a board's parts from the balls of its chips where both are called "C5".
class BoardNames {
public:
    explicit BoardNames(const Board& board);
    bool isAmbiguous(const QString& name) const { return m_parts.contains(name) && m_balls.contains(name); }
    /// Whether this word of a drawing belongs to a ball: the nearest name tells that can mean only one of them, as a
    /// chip's balls are written one after another.
    bool isBall(const QStringList& words, qsizetype at) const;

private:
    QSet<QString> m_parts, m_balls, m_nets;  ///< of a net's path a sheet shows the end
};
