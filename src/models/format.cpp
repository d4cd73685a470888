#include "models/format.h"

#include <QVarLengthArray>
#include <algorithm>
#include <cmath>
#include "l10n/l10n.h"
#include "models/settings.h"
#include "util/numbers.h"

namespace {

const AppSettings* current = nullptr;

/// Those of this thread's innermost Scope.
const AppSettings*& scoped() {
    thread_local const AppSettings* settings = nullptr;
    return settings;
}

QString dateText(DateTime moment, bool withYear) {
    struct Form {
        QChar separator;
        const char* order;
    };
    static constexpr Form forms[] = {{u'.', "dmy"}, {u'/', "dmy"}, {u'-', "dmy"}, {u'/', "mdy"}, {u'-', "ymd"}};  // as DateStyle
    const Form& form = forms[int(Fmt::settings().dateStyle)];
    const DateTime::Parts date = moment.parts();
    QStringList parts;
    for (const char* part = form.order; *part; ++part) {
        if (*part != 'y')
            parts << two(*part == 'd' ? date.day : date.month);
        else if (withYear)
            parts << QString::number(date.year);
    }
    const bool endsWithDot = !withYear && form.separator == u'.' && QStringList{"de", "nb"}.contains(L10n::active());
    return parts.join(form.separator) + (endsWithDot ? "." : "");
}

/// Where the decimal mark stands in a number without blanks, or -1.
qsizetype decimalMarkIn(const QString& number) {
    const qsizetype point = number.lastIndexOf(u'.'), comma = number.lastIndexOf(u',');
    const qsizetype last = std::max(point, comma);
    if (last < 0 || (point >= 0 && comma >= 0)) return last;
    const QChar mark = number[last];
    if (number.count(mark) > 1) return -1;
    if (number.size() - last - 1 != 3) return last;
    // "1.234" may be either, but no group of thousands follows a lone zero.
    const bool afterZero =
        std::all_of(number.begin(), number.begin() + last, [](QChar c) { return QStringView(u"+-0").contains(c); });
    return afterZero || mark == decimalMark(Fmt::settings().numberStyle) ? last : -1;
}

}  // namespace

const AppSettings& Fmt::settings() {
    static const AppSettings defaults;
    return scoped() ? *scoped() : current ? *current : defaults;
}

void Fmt::setSettings(const AppSettings* settings) { current = settings; }

Fmt::Scope::Scope(const AppSettings& settings) : m_before(std::exchange(scoped(), &settings)) {}
Fmt::Scope::~Scope() { scoped() = m_before; }

QString two(int n) { return QString::number(n).rightJustified(2, u'0'); }

QString fmtDate(DateTime moment) { return dateText(moment, true); }
QString shortDay(DateTime moment) { return dateText(moment, false); }

QString fmtTime(DateTime moment) {
    const DateTime::Parts time = moment.parts();
    if (Fmt::settings().clock24) return two(time.hour) + ":" + two(time.minute);
    const int onDial = time.hour % 12 == 0 ? 12 : time.hour % 12;
    return QString::number(onDial) + ":" + two(time.minute) + (time.hour < 12 ? " AM" : " PM");
}

QString fmtDateTime(DateTime moment) { return fmtDate(moment) + " " + fmtTime(moment); }

QString relativeTime(DateTime moment, DateTime now) {
    const qint64 minutes = std::chrono::duration_cast<std::chrono::minutes>(now - moment).count();
    if (minutes < 1) return tr("just now");
    if (minutes < 60) return tr("{n} min ago", {{"n", minutes}});
    if (moment >= now.startOfDay()) return tr("{n} h ago", {{"n", minutes / 60}});
    if (moment >= now.dayAfter(-1)) return tr("yesterday");
    return fmtDate(moment);
}

QString fmtHours(DateTime::Duration duration) {
    const qint64 minutes = std::chrono::duration_cast<std::chrono::minutes>(duration).count();
    return QString::number(minutes / 60) + ":" + two(int(std::abs(minutes % 60)));
}

QString fmtNumber(double x, int decimals) {
    decimals = std::clamp(decimals, 0, 15);
    x = roundTo(x, decimals);  // whose nothing has no sign
    const qint64 whole = roundHalfAway(std::abs(x) * std::pow(10, decimals));
    const QString digits = QString::number(whole).rightJustified(decimals + 1, u'0');
    const NumberStyle style = Fmt::settings().numberStyle;
    QString text = digits.chopped(decimals);
    for (qsizetype at = text.size() - 3; at > 0; at -= 3) text.insert(at, groupSeparator(style));
    if (decimals > 0) text += decimalMark(style) + digits.right(decimals);
    return x < 0 ? "-" + text : text;
}

static QString moneyText(double amount, int decimals) {
    amount = roundTo(amount, decimals);
    const AppSettings& settings = Fmt::settings();
    const QString digits = fmtNumber(std::abs(amount), decimals);
    const QString symbol = settings.currencySymbol.isEmpty() ? settings.currency : settings.currencySymbol;
    const QString sign = amount < 0 ? "-" : "";
    if (!settings.symbolBefore) return sign + digits + " " + symbol;
    const QChar last = symbol.isEmpty() ? QChar() : symbol.back().toLower();
    return sign + symbol + (last >= u'a' && last <= u'z' ? " " : "") + digits;
}

QString fmtMoney(double amount) { return moneyText(amount, Fmt::settings().currencyDecimals); }

QString fmtUnitPrice(double price) {
    const int usual = Fmt::settings().currencyDecimals;
    for (int decimals = usual; decimals <= usual + 2; ++decimals)
        if (std::abs(roundTo(price, decimals) - price) < 1e-9) return moneyText(price, decimals);
    return moneyText(price, usual);  // a third, or a price less its tax
}

QString fmtNum(double x) {
    constexpr int mostDecimals = 6;
    if (x == std::round(x)) return QString::number(roundHalfAway(x));
    for (int decimals = 1; decimals <= mostDecimals; ++decimals)
        if (std::abs(roundTo(x, decimals) - x) < 1e-9) return fmtNumber(x, decimals);
    return fmtNumber(x);  // a third
}

QString fmtPercent(double x) { return tr("{n}%", {{"n", fmtNum(x)}}); }

QString fmtTax(double rate) { return Fmt::settings().taxLabel() + " " + fmtPercent(rate); }

QString fmtBytes(qint64 n) {
    if (n < 0) return "unknown";
    static constexpr const char* units[] = {"B", "KB", "MB", "GB", "TB", "PB"};
    double size = double(n);
    size_t unit = 0;
    for (; size >= 1024 && unit + 1 < std::size(units); ++unit) size /= 1024;
    return fixedText(size, unit > 0 && size < 100 ? 1 : 0) + " " + units[unit];
}

double parseNum(const QString& text) {
    if (!isWrittenNumber(text)) return 0;
    QString number = text;
    number.removeIf([](QChar c) { return c.isSpace() || c == u'\'' || c == u'\u2019'; });
    const qsizetype mark = decimalMarkIn(number);
    QString plain;
    for (qsizetype i = 0; i < number.size(); ++i) {
        if (i == mark)
            plain += u'.';
        else if (number[i] != u'.' && number[i] != u',')
            plain += number[i];
    }
    return toReal(plain);
}
