#pragma once
#include <QString>
#include <QVariant>
#include <initializer_list>
#include <utility>

/// The values for a text's {name} placeholders.
using TextValues = QList<std::pair<QString, QVariant>>;

/// The English text in the active language, with its placeholders filled:
/// tr("Job {number} created", {{"number", job.number}}).
QString tr(const QString& text, const TextValues& values = {});
/// Chooses by count and fills {n}: trn(days, "1 day", "{n} days").
QString trn(double count, const QString& singular, const QString& plural, const TextValues& values = {});
/// Translates a label whole, or its parts joined by " · " one by one.
QString trLabel(const QString& label);
