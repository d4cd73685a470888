#pragma once
#include <QLocale>

#include "ui/kit/calendar.h"

/// The calendar, for several days in a row.
namespace ui {

struct DateRange {
    QDate first, last;  // both belong to it
    bool operator==(const DateRange&) const = default;
};
struct DateRangeQuestion {
    QString title;
    DateRange initial;
    DateRange limits{QDate(2000, 1, 1), QDate(2100, 1, 1)};
    /// How the chosen days are written.
    std::function<QString(QDate)> text = [](QDate day) { return QLocale().toString(day, QLocale::ShortFormat); };
};
/// The chosen days, or none when the dialog was dismissed.
Task<std::optional<DateRange>> pickDateRange(Caller from, DateRangeQuestion question);

/// "March 2026", in the program's language.
QString monthTitle(QDate month);

/// Where dates in words are read; they are in the program's language.
void setDateCountry(QLocale::Territory territory);

}  // namespace ui
