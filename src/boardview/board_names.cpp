#include "boardview/board_names.h"

BoardNames::BoardNames(const Board& board) {
    for (const BoardPart& part : board.parts) m_parts << part.name;
    for (const QString& pin : board.pinNames)
        if (!pin.isEmpty() && pin.front().isLetter()) m_balls << pin;
    for (const QString& net : board.nets) m_nets << net.section('/', -1);
}

bool BoardNames::isBall(const QStringList& words, qsizetype at) const {
    for (qsizetype away = 1; away < words.size(); ++away)
        for (const qsizetype there : {at - away, at + away}) {
            const QString word = words.value(there);
            const bool ball = m_balls.contains(word);
            if (ball != m_parts.contains(word) && !m_nets.contains(word)) return ball;
        }
    return false;
}
