#pragma once
#include <QSet>
#include <QStringList>

// Takes what names a phone or its owner out of a text that leaves the shop. Each letter and digit becomes an "X";
// everything else stays, so that the text keeps its shape.

/// The serial numbers, addresses and names that a phone's own lists give under their known keys.
QStringList findIdentifiers(const QString& text);
/// Also masks `known` identifiers wherever they stand, in the other ways in which numbers are written too.
QString maskIdentifiers(const QString& text, const QStringList& known);
