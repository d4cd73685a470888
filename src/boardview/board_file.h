#pragma once
#include <QByteArray>

#include "boardview/board.h"

/// The names under which board files come: "brd", "bdv", ...
QStringList boardFileExtensions();
bool isBoardFile(const QString& fileName);

/// Reads a board file, whose format shows in its content; the name only helps to say what is wrong with it.
/// Throws ShopFormatError with a message for the user. Takes a while: call it on a worker.
Board readBoard(const QByteArray& bytes, const QString& fileName);
