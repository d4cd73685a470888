#include "ui/shared/country_picker.h"

#include <QLocale>
#include <algorithm>

#include "models/format.h"
#include "ui/shared/search_picker.h"
#include "util/plain_letters.h"

namespace ui {

// ---- badge -----------------------------------------------------------------------------

namespace {
constexpr QSize badgeSize(34, 24);

void drawBadge(QPainter& painter, const QRectF& area, const QString& code) {
    drawSurface(painter, area, 6, faded(color::accentSoft, 0.14));
    painter.setFont(fontOf({11, QFont::Bold, 0.5}));
    painter.setPen(color::accentSoft);
    painter.drawText(area, Qt::AlignCenter, code.isEmpty() ? QStringLiteral("–") : code);
}
}  // namespace

void CountryBadge::update(CanvasWidget& w) const {
    w.setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    w.setAttribute(Qt::WA_TransparentForMouseEvents);
    Canvas{badgeSize, [code = code](QPainter& painter, QSizeF size) { drawBadge(painter, {{}, size}, code); }, code}.update(w);
}

// ---- field -----------------------------------------------------------------------------

namespace {

struct CountryButtonWidget : DropDownWidget {
    QString code;

protected:
    int paintBefore(QPainter& painter, const QRectF& room) override {
        if (text().isEmpty()) return 0;
        drawBadge(painter, {QPointF(room.left(), room.center().y() - badgeSize.height() / 2.0), badgeSize}, code);
        return badgeSize.width() + 10;
    }
};

struct CountryButton {
    QString label, code, country;
    bool wrong;
    Action onClick;
    using Widget = CountryButtonWidget;
    void update(CountryButtonWidget& w) const {
        w.setObjectName(CountryField::buttonName);
        w.setAccessibleDescription(country);
        w.code = code;
        w.showChosen(label, country, ::tr("Choose…"), wrong);
        w.setAction(onClick);
    }
    UI_MODIFIERS
};

}  // namespace

void CountryField::update(ColumnWidget& w) const {
    const QString note = error.isEmpty() ? help : error;
    Column{{
               CountryButton{::tr("Country or region"), code, country, !error.isEmpty(), onClick}.fill(),
               when(!note.isEmpty(),
                    [&] { return Text{note, floatingLabel, error.isEmpty() ? color::dim : color::error}.pad(14, 0, 14, 0); }),
           },
           4}
        .update(w);
}

// ---- picker ----------------------------------------------------------------------------

namespace {

/// "Schweiz", "Suisse" and "Svizzera": whoever sets up a shop may not read the program's language yet.
QStringList ownNamesOf(const CountryPreset& preset) {
    QStringList names;
    for (const QLocale& locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::codeToTerritory(preset.code)))
        names << locale.nativeTerritoryName();
    return names;
}

/// `wanted` is in plain letters.
bool isLike(const CountryPreset& preset, const QString& wanted) {
    const auto begins = [&](const QString& name) { return plainLetters(name).startsWith(wanted); };
    const CurrencyInfo* currency = currencyInfo(preset.currency);
    return plainLetters(::tr(preset.country)).contains(wanted) || preset.code.compare(wanted, Qt::CaseInsensitive) == 0 ||
           preset.currency.contains(wanted, Qt::CaseInsensitive) || begins(preset.country) ||
           (currency && std::ranges::any_of(::tr(currency->name).split(u' '), begins)) ||  // "krona" of the Swedish krona
           std::ranges::any_of(ownNamesOf(preset) + everydayNamesOf(preset.code), begins);
}

/// Their codes, by name.
QStringList countriesLike(const QString& query) {
    const QString wanted = plainLetters(query.trimmed());
    QStringList codes;
    for (const CountryPreset& preset : countryPresets())
        if (isLike(preset, wanted)) codes << preset.code;
    std::ranges::sort(codes, [](const QString& a, const QString& b) {
        return QString::localeAwareCompare(::tr(presetFor(a)->country), ::tr(presetFor(b)->country)) < 0;
    });
    return codes;
}

class CountryPicker : public SearchPicker {
public:
    explicit CountryPicker(QString currentCode)
        : SearchPicker({.title = tr("Country or region"), .hint = tr("Search country or currency")}),
          m_currentCode(std::move(currentCode)) {}

protected:
    QStringList found(const QString& query) override { return countriesLike(query); }
    View row(const QString& code) override {
        const CountryPreset& preset = *presetFor(code);
        const bool current = code == m_currentCode;
        return ListTile{
            .title = tr(preset.country),
            .subtitle = preset.currency + " · " + preset.taxLabel() + ' ' + fmtPercent(preset.taxRate),
            .leading = CountryBadge{code},
            .trailing = when(current, [] { return Icon{"check"}; }),
            .onClick = [this, code] { finish(code); },
            .marked = current};
    }
    View nothingFound() override {
        return Text{.text = tr("Not listed? Pick the closest country and adjust currency and tax in Settings."),
                    .color = color::dim,
                    .textAlign = Qt::AlignHCenter}
            .pad(24, 40, 24, 0);
    }

private:
    const QString m_currentCode;
};

}  // namespace

Task<const CountryPreset*> pickCountry(Caller from, QString currentCode) {
    co_return presetFor((co_await showDialog<CountryPicker>(from, currentCode)).value_or(QString()));
}

}  // namespace ui
