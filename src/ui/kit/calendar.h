#pragma once
#include <QDate>
#include <QTime>

#include "ui/kit/action.h"
#include "util/date_time.h"

/// Dialogs that ask for a day or a time.
namespace ui {

/// How weeks are shown from now on.
void setFirstDayOfWeek(Qt::DayOfWeek day);
void setClock24(bool is24);  // or else with AM and PM

// What calendar and clock show of a moment in local time, and the moment that they name.
QDate dayOf(DateTime moment);
QTime timeOf(DateTime moment);  // to the minute
DateTime momentOf(QDate day, QTime time = QTime(0, 0));

struct DateQuestion {
    QString title;
    QDate initial = QDate::currentDate();  // today, or what is nearest to it, if it lies outside the range
    QDate first = QDate(2000, 1, 1);
    QDate last = QDate(2100, 1, 1);
};
/// The chosen day, or none when the dialog was dismissed.
Task<std::optional<QDate>> pickDate(Caller from, DateQuestion question);

struct TimeQuestion {
    QString title;
    QTime initial = QTime::currentTime();
    // With AM and PM, "2" alone is the first two o'clock from here on. What would be too late is meant for the morning.
    QTime earliest = QTime(7, 0), latest = QTime(23, 59);
};
Task<std::optional<QTime>> pickTime(Caller from, TimeQuestion question);

}  // namespace ui
