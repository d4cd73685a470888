#pragma once
#include <QString>

#include "util/date_time.h"

struct AppSettings;

// How dates, money and numbers look in this shop, read from its settings at each call.

/// Whose styles the functions below follow.
class Fmt {
public:
    static const AppSettings& settings();
    /// The record must outlive its use here; nullptr brings the defaults back.
    static void setSettings(const AppSettings* settings);

    /// Other settings for a moment on this thread, as for a preview of a country's formats. Not across a co_await.
    class Scope {
    public:
        explicit Scope(const AppSettings& settings);
        ~Scope();
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

    private:
        const AppSettings* m_before;
    };
};

QString two(int n);  ///< 7 is "07"

QString fmtDate(DateTime moment);
QString fmtTime(DateTime moment);
QString fmtDateTime(DateTime moment);
QString shortDay(DateTime moment);  ///< the date without its year
/// "5 min ago", "yesterday" or the date.
QString relativeTime(DateTime moment, DateTime now);
QString fmtHours(DateTime::Duration duration);  ///< "2:05"

QString fmtNumber(double x, int decimals = 2);
QString fmtMoney(double amount);
/// The price of one, with the fractions of a cent that it was given: 3 × 4.995 is 14.99.
QString fmtUnitPrice(double price);
QString fmtNum(double x);      ///< a quantity or rate, with the decimals that it needs: a tax of 8.875 is not 8.88
QString fmtPercent(double x);  ///< "25%", in Danish "25 %"
QString fmtTax(double rate);  ///< "VAT 25%"
QString fmtBytes(qint64 n);

/// Reads a number typed in any of the usual notations; 0 for what is none.
double parseNum(const QString& text);
