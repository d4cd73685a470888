#include "models/record_codec.h"
#include "models/regions.h"
#include "models/settings.h"

template <>
struct Codec<StaffProfile> {
    static StaffProfile blank() { return {.permissions = {}}; }
    static constexpr auto fields = std::tuple(
        field("pinHash", &StaffProfile::pinHash, Secret), field("salt", &StaffProfile::salt, Secret),
        field("owner", &StaffProfile::owner), field("permissions", &StaffProfile::permissions), Constant("permsVersion", 2),
        field("todayView", &StaffProfile::todayView, OmitDefault), field("seenVersion", &StaffProfile::seenVersion, OmitDefault));
    static void finish(StaffProfile& profile, const boost::json::object& object) {
        if (!models::isMissing(object.if_contains("permsVersion"))) return;
        // Before these could be withheld, everybody had them.
        for (Permission p : {Permission::counter, Permission::invoices, Permission::discounts})
            if (!profile.permissions.contains(p)) profile.permissions << p;
    }
};
TL_CODEC(StaffProfile)

template <>
struct Codec<SavedReportView> {
    static SavedReportView blank() { return {}; }
    static constexpr auto fields =
        std::tuple(field("name", &SavedReportView::name, ElementKey), field("by", &SavedReportView::by),
                   field("measure", &SavedReportView::measure), field("period", &SavedReportView::period));
};
TL_CODEC(SavedReportView)

namespace {

void tidy(QStringList& texts) {
    for (QString& text : texts) text = text.trimmed();
    texts.removeAll(QString());
}

/// The defaults for what the file does not say. One without a country is older
/// than the choice of countries, when every shop with kroner was a Danish one
/// and prices were entered without tax.
AppSettings startingPoint(const boost::json::object& object) {
    AppSettings settings;
    if (!models::isMissing(object.if_contains("countryCode"))) return settings;
    if (models::text(object.if_contains("currency")) == "DKK")
        if (const auto preset = presetFor("DK")) settings.applyPreset(*preset);
    settings.pricesIncludeTax = false;
    settings.cashRounding = 0;
    settings.mobilePayName.clear();
    return settings;
}

}  // namespace

#define F(name) field(#name, &AppSettings::name)
#define F_(name, ...) field(#name, &AppSettings::name, __VA_ARGS__)

template <>
struct Codec<AppSettings> {
    static AppSettings blank() { return {}; }
    static constexpr auto fields = std::tuple(
        F_(businessName, OnPapers | Names), F_(logoFile, Media), F(logoAspect), F_(registrationNo, OnPapers | Names, "cvr"),
        F_(address, OnPapers | Names), F_(city, OnPapers | Names), F_(phone, OnPapers), F_(email, OnPapers),
        F_(website, OnPapers), F_(reviewUrl, OmitDefault), F(countryCode), F_(countryName, OnPapers), F_(currency, OnPapers),
        F_(currencySymbol, OnPapers), F_(currencyDecimals, OnPapers), F_(symbolBefore, OnPapers), F(numberStyle), F(dateStyle),
        F(clock24), F_(taxName, OnPapers), F_(taxRate, OnPapers, "vatRate"), F_(pricesIncludeTax, OnPapers),
        F_(registrationLabel, OnPapers), F(jobPrefix), F(defaultWarrantyDays), F(technicians), F(defaultTechnician),
        F(nextJobNumber), F(setupDone), F(invoicePrefix), F(nextInvoiceNumber), F(paymentTermsDays), F(quoteValidDays),
        F(paymentInfo), F(paymentMethods), F(labelSize), F(iban), F(bic), F(mobilePayName), F(mobilePayNumber), F(paymentLink),
        F(receiptPrefix), F(nextReceiptNumber), F(creditNoteSeries), F(creditNotePrefix), F(nextCreditNoteNumber),
        F_(creditMethod, BuiltInName), F(loyaltyEvery), F(pointValue), F(nextOrderNumber), F(receiptFormat),
        F_(cashMethod, BuiltInName), F(cashFloat), F_(monthlyGoal, OmitDefault), F_(demoIds, OmitDefault),
        F_(hideGetReady, OmitDefault), F_(checkInDraft, OmitDefault | OwnPc), F_(largeText, OmitDefault | OwnPc),
        F_(startWithComputer, OmitDefault), F_(lastBackupAt, OmitDefault), F_(backupElsewhere, OmitDefault),
        F_(autoBackup, OmitDefault), F_(lastAutoBackupAt, OmitDefault), F_(erasedAt, OmitDefault),
        F_(gettingStartedDismissed, OmitDefault), F_(printedOnce, OmitDefault), F(cashRounding), F(messageTemplates),
        F_(intakeTerms, OnPapers), F(language), F(documentLanguage), F_(recoveryHash, OmitDefault | Secret),
        F_(recoverySalt, OmitDefault | Secret), F_(reportTerms, OnPapers), F(minMarginPercent), F(depositAbove),
        F(depositPercent), F(calloutFee), F(returnShippingFee), F_(diagnosisFee, OnPapers), F(mileageRate), F(miles),
        F(staffLock), F(timeClock), F(staff), F_(aiKey, Secret), F(smtpHost), F(smtpPort), F(smtpUser), F_(smtpPassword, Secret),
        F(smtpFrom), F_(displayToken, Secret), F(smsProvider), F_(smsKey, Secret), F(smsAccount), F(smsSender),
        F_(smsAuto, Sorted), F(aiModel), F(reportViews), F_(former, OmitDefault));

    static void finish(AppSettings& s, const boost::json::object& object) {
        const auto currency = currencyInfo(s.currency);
        if (models::isMissing(object.if_contains("currencySymbol"))) s.currencySymbol = currency ? currency->symbol : s.currency;
        const int decimals = currency ? currency->decimals : 2;
        s.currencyDecimals = std::clamp(models::integer(object.if_contains("currencyDecimals"), decimals), 0, 3);

        if (!(s.logoAspect > 0)) s.logoAspect = 1;
        s.monthlyGoal = std::max(s.monthlyGoal, 0.0);
        for (QStringList* texts : {&s.technicians, &s.paymentMethods, &s.intakeTerms}) tidy(*texts);
        for (QString& method : s.paymentMethods) method = builtInName(method);
        if (s.paymentMethods.isEmpty()) s.paymentMethods = AppSettings::defaultPaymentMethods();
        for (QStringList* set : {&s.demoIds, &s.smsAuto, &s.paymentMethods}) set->removeDuplicates();
    }
};

AppSettings AppSettings::fromJson(const boost::json::object& object) {
    AppSettings settings = startingPoint(object);
    codec::readFields(settings, object);
    return settings;
}
TL_CODEC_BUT_READING(AppSettings)
TL_ON_PAPERS_CODEC(AppSettings)

/// They are saved with every letter that is typed: no paper was given halfway.
void AppSettings::keepFormer(const AppSettings& before) {
    const auto stood = [](unsigned, std::optional<DateTime> since) {
        return !since || DateTime::now() - *since > std::chrono::minutes(1);
    };
    if (before.setupDone) codec::keepFormer(*this, before, stood);
}
