#include "models/regions.h"

#include <algorithm>
#include "l10n/l10n.h"
#include "models/settings.h"

namespace {

const QString kVat = TL_TEXT("VAT");
const QString kVatNo = TL_TEXT("VAT no.");
const QString kRegNo = TL_TEXT("Reg. no.");

template <class T>
const T* withCode(const QList<T>& list, const QString& code) {
    const auto found = std::find_if(list.begin(), list.end(), [&](const T& entry) { return entry.code == code; });
    return found == list.end() ? nullptr : &*found;
}

/// The step of the smallest coin in use, where cash is rounded to it.
double cashRoundingIn(const QString& country) {
    static const QHash<QString, double> steps{{"DK", 0.5},  {"SE", 1},    {"NO", 1},    {"CH", 0.05},
                                              {"NL", 0.05}, {"BE", 0.05}, {"FI", 0.05}, {"IE", 0.05}};
    return steps.value(country, 0);
}

QString mobilePaymentIn(const QString& country) {
    static const QHash<QString, QString> names{{"DK", "MobilePay"}, {"FI", "MobilePay"}, {"SE", "Swish"}, {"NO", "Vipps"}};
    return names.value(country);
}

}  // namespace

const QList<CountryPreset>& countryPresets() {
    using enum NumberStyle;
    using enum DateStyle;
    // code, country, currency, tax: rate and name, numbers, dates, symbol before, registration label, prices include tax, 24-hour
    // clock
    // clang-format off
    static const QList<CountryPreset> presets{
        {"AL", "Albania", "ALL", 20, kVat, spaceComma, dmyDot, false, "NIPT", true, true},
        {"AT", "Austria", "EUR", 20, kVat, dotComma, dmyDot, true, "UID", true, true},
        {"AU", "Australia", "AUD", 10, "GST", commaDot, dmySlash, true, "ABN", true, false},
        {"BA", "Bosnia and Herzegovina", "BAM", 17, kVat, dotComma, dmyDot, false, TL_TEXT("PDV no."), true, true},
        {"BE", "Belgium", "EUR", 21, kVat, dotComma, dmySlash, false, kVatNo, true, true},
        {"BG", "Bulgaria", "EUR", 20, kVat, spaceComma, dmyDot, false, "EIK", true, true},
        {"CA", "Canada", "CAD", 5, "GST/HST", commaDot, ymdDash, true, "BN", false, false},
        {"CH", "Switzerland", "CHF", 8.1, kVat, apostropheDot, dmyDot, true, "UID", true, true},
        {"CY", "Cyprus", "EUR", 19, kVat, dotComma, dmySlash, false, kVatNo, true, true},
        {"CZ", "Czech Republic", "CZK", 21, kVat, spaceComma, dmyDot, false, "IČO", true, true},
        {"DE", "Germany", "EUR", 19, kVat, dotComma, dmyDot, false, "USt-IdNr.", true, true},
        {"DK", "Denmark", "DKK", 25, kVat, dotComma, dmyDot, false, TL_TEXT("CVR no."), true, true},
        {"EE", "Estonia", "EUR", 24, kVat, spaceComma, dmyDot, false, TL_TEXT("Reg. code"), true, true},
        {"ES", "Spain", "EUR", 21, "IVA", dotComma, dmySlash, false, "NIF", true, true},
        {"FI", "Finland", "EUR", 25.5, "ALV", spaceComma, dmyDot, false, "Y-tunnus", true, true},
        {"FR", "France", "EUR", 20, "TVA", spaceComma, dmySlash, false, "SIRET", true, true},
        {"GB", "United Kingdom", "GBP", 20, kVat, commaDot, dmySlash, true, TL_TEXT("Company no."), true, true},
        {"GR", "Greece", "EUR", 24, "ΦΠΑ", dotComma, dmySlash, false, "ΑΦΜ", true, true},
        {"HR", "Croatia", "EUR", 25, "PDV", dotComma, dmyDot, false, "OIB", true, true},
        {"HU", "Hungary", "HUF", 27, "ÁFA", spaceComma, ymdDash, false, "Adószám", true, true},
        {"IE", "Ireland", "EUR", 23, kVat, commaDot, dmySlash, true, TL_TEXT("CRO no."), true, true},
        {"IN", "India", "INR", 18, "GST", commaDot, dmySlash, true, "GSTIN", true, false},
        {"IS", "Iceland", "ISK", 24, "VSK", dotComma, dmyDot, false, "Kennitala", true, true},
        {"IT", "Italy", "EUR", 22, "IVA", dotComma, dmySlash, false, "P.IVA", true, true},
        {"JP", "Japan", "JPY", 10, TL_TEXT("Consumption tax"), commaDot, ymdDash, true, TL_TEXT("Corporate no."), true, true},
        {"LT", "Lithuania", "EUR", 21, "PVM", spaceComma, ymdDash, false, TL_TEXT("Company code"), true, true},
        {"LU", "Luxembourg", "EUR", 17, kVat, dotComma, dmyDot, false, "RCS", true, true},
        {"LV", "Latvia", "EUR", 21, "PVN", spaceComma, dmyDot, false, kRegNo, true, true},
        {"ME", "Montenegro", "EUR", 21, "PDV", dotComma, dmyDot, false, "PIB", true, true},
        {"MK", "North Macedonia", "MKD", 18, "DDV", dotComma, dmyDot, false, "EDB", true, true},
        {"MT", "Malta", "EUR", 18, kVat, commaDot, dmySlash, true, kVatNo, true, true},
        {"MX", "Mexico", "MXN", 16, "IVA", commaDot, dmySlash, true, "RFC", true, true},
        {"NL", "Netherlands", "EUR", 21, "BTW", dotComma, dmyDash, true, TL_TEXT("KvK no."), true, true},
        {"NO", "Norway", "NOK", 25, "MVA", spaceComma, dmyDot, false, TL_TEXT("Org. no."), true, true},
        {"NZ", "New Zealand", "NZD", 15, "GST", commaDot, dmySlash, true, "NZBN", true, false},
        {"PL", "Poland", "PLN", 23, kVat, spaceComma, dmyDot, false, "NIP", true, true},
        {"PT", "Portugal", "EUR", 23, "IVA", spaceComma, dmySlash, false, "NIF", true, true},
        {"RO", "Romania", "RON", 21, "TVA", dotComma, dmyDot, false, "CUI", true, true},
        {"RS", "Serbia", "RSD", 20, "PDV", dotComma, dmyDot, false, "PIB", true, true},
        {"SE", "Sweden", "SEK", 25, "Moms", spaceComma, ymdDash, false, "Org. nr.", true, true},
        {"SG", "Singapore", "SGD", 9, "GST", commaDot, dmySlash, true, "UEN", true, false},
        {"SI", "Slovenia", "EUR", 22, "DDV", dotComma, dmyDot, false, "ID za DDV", true, true},
        {"SK", "Slovakia", "EUR", 23, "DPH", spaceComma, dmyDot, false, "IČO", true, true},
        {"TR", "Türkiye", "TRY", 20, "KDV", dotComma, dmyDot, true, "VKN", true, true},
        {"UA", "Ukraine", "UAH", 20, "ПДВ", spaceComma, dmyDot, false, "EDRPOU", true, true},
        {"AE", "United Arab Emirates", "AED", 5, kVat, commaDot, dmySlash, true, "TRN", true, false},
        {"SA", "Saudi Arabia", "SAR", 15, kVat, commaDot, dmySlash, false, kVatNo, true, false},
        {"US", "United States", "USD", 0, TL_TEXT("Sales tax"), commaDot, mdySlash, true, "EIN", false, false},
        {"ZA", "South Africa", "ZAR", 15, kVat, spaceComma, ymdDash, true, kRegNo, true, true},
    };
    // clang-format on
    return presets;
}

const QList<CurrencyInfo>& currencies() {
    // clang-format off
    static const QList<CurrencyInfo> list{
        {"AED", "UAE dirham", "AED", 2},
        {"ALL", "Albanian lek", "L", 0},
        {"AUD", "Australian dollar", "$", 2},
        {"BAM", "Bosnia-Herzegovina mark", "KM", 2},
        {"BRL", "Brazilian real", "R$", 2},
        {"CAD", "Canadian dollar", "$", 2},
        {"CHF", "Swiss franc", "CHF", 2},
        {"CNY", "Chinese yuan", "¥", 2},
        {"CZK", "Czech koruna", "Kč", 2},
        {"DKK", "Danish krone", "kr.", 2},
        {"EGP", "Egyptian pound", "E£", 2},
        {"EUR", "Euro", "€", 2},
        {"GBP", "Pound sterling", "£", 2},
        {"HKD", "Hong Kong dollar", "HK$", 2},
        {"HUF", "Hungarian forint", "Ft", 0},
        {"ILS", "Israeli shekel", "₪", 2},
        {"INR", "Indian rupee", "₹", 2},
        {"ISK", "Icelandic króna", "kr", 0},
        {"JPY", "Japanese yen", "¥", 0},
        {"KES", "Kenyan shilling", "KSh", 2},
        {"KRW", "South Korean won", "₩", 0},
        {"MAD", "Moroccan dirham", "MAD", 2},
        {"MKD", "Macedonian denar", "den", 0},
        {"MXN", "Mexican peso", "$", 2},
        {"MYR", "Malaysian ringgit", "RM", 2},
        {"NGN", "Nigerian naira", "₦", 2},
        {"NOK", "Norwegian krone", "kr", 2},
        {"NZD", "New Zealand dollar", "$", 2},
        {"PHP", "Philippine peso", "₱", 2},
        {"PKR", "Pakistani rupee", "Rs", 0},
        {"PLN", "Polish złoty", "zł", 2},
        {"QAR", "Qatari riyal", "QAR", 2},
        {"RON", "Romanian leu", "lei", 2},
        {"RSD", "Serbian dinar", "RSD", 0},
        {"SAR", "Saudi riyal", "SAR", 2},
        {"SEK", "Swedish krona", "kr", 2},
        {"SGD", "Singapore dollar", "S$", 2},
        {"THB", "Thai baht", "THB", 2},
        {"TRY", "Turkish lira", "₺", 2},
        {"UAH", "Ukrainian hryvnia", "₴", 2},
        {"USD", "US dollar", "$", 2},
        {"ZAR", "South African rand", "R", 2},
    };
    // clang-format on
    return list;
}

const CountryPreset* presetFor(const QString& countryCode) { return withCode(countryPresets(), countryCode); }
const CurrencyInfo* currencyInfo(const QString& currencyCode) { return withCode(currencies(), currencyCode); }

QString CountryPreset::taxLabel() const { return tr(taxName); }

void AppSettings::applyPreset(const CountryPreset& preset) {
    countryCode = preset.code;
    countryName = preset.country;
    applyCurrency(preset.currency);
    symbolBefore = preset.symbolBefore;
    numberStyle = preset.numberStyle;
    dateStyle = preset.dateStyle;
    clock24 = preset.clock24;
    taxName = preset.taxName;
    taxRate = preset.taxRate;
    pricesIncludeTax = preset.pricesIncludeTax;
    registrationLabel = preset.registrationLabel;
    cashRounding = cashRoundingIn(preset.code);
    miles = preset.code == "US" || preset.code == "GB";
    if (mobilePayName.isEmpty()) mobilePayName = mobilePaymentIn(preset.code);
}

void AppSettings::applyCurrency(const QString& code) {
    currency = code;
    if (const CurrencyInfo* known = currencyInfo(code)) {
        currencySymbol = known->symbol;
        currencyDecimals = known->decimals;
    }
}
