#pragma once
#include <QStringList>

struct Job;  // models/job.h

/// The program writes fees, corrections and the usual repairs with their steps into records in the language that it has just
/// then. What customers read says them in the active language; whatever somebody typed stays as it is.
QString inOwnWords(const QString& text);
/// What a line of a job or sale is for. An article of the price list is called what the shop calls it.
template <class Line>
QString nameOfLine(const Line& line) {
    return line.itemId.isEmpty() ? inOwnWords(line.description) : line.description;
}

/// Whether a repair's title says what is repaired: a custom one and "Diagnostics only" don't.
bool namesRepair(const QString& title);
/// The title as customers read it. Empty where its parts and labour say more.
QString repairTitleOf(const Job& job);

/// How a text of the program may stand in a record: in any of its languages, whichever the shop had then.
QStringList everWritten(const QString& text);
