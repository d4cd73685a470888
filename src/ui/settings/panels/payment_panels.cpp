#include <cmath>

#include "models/format.h"
#include "rules/payment_details.h"
#include "ui/settings/inputs.h"
#include "ui/settings/panels.h"
#include "ui/shared/options.h"

namespace ui {
namespace {

// ---- getting paid --------------------------------------------------------------------------

class PaymentDetailsPanel : public SettingsPanel {
protected:
    View build() override {
        const QString& bic = store().settings().bic;
        return settingsCard(
            tr("Getting paid"),
            {
                pairOf(Field{.value = &m_iban,
                             .label = "IBAN",
                             .error = m_iban.isBlank() || validIban(m_iban.text())
                                          ? QString()
                                          : tr("Check the IBAN: the check digits do not match")},
                       Field{.value = valueOf(&AppSettings::bic),
                             .label = tr("BIC / SWIFT (optional)"),
                             .error = bic.isEmpty() || validBic(bic) ? QString() : tr("A BIC has 8 or 11 letters and digits")}),
                pairOf(text(tr("Mobile payment app"), &AppSettings::mobilePayName, "MobilePay, Swish, Vipps, Venmo, PayPal…"),
                       text(tr("Number or handle"), &AppSettings::mobilePayNumber)),
                text(tr("Payment link (optional)"), &AppSettings::paymentLink,
                     tr("Your own Stripe Payment Link, MobilePay box or similar. {amount} and {invoice} are filled in. "
                        "Shown as a QR code on invoices and in payment reminders.")),
                dim(store().settings().currency == "EUR"
                        ? tr("Invoices show these details, and a payment QR code that banking apps in the euro area can scan to "
                             "fill in the amount and reference.")
                        : tr("Invoices show these details. The bank-transfer QR code is only printed for invoices in euro.")),
            });
    }

private:
    SettingText m_iban{this, [](const AppSettings& settings) { return formatIban(settings.iban); },
                       [](AppSettings& settings, const QString& text) { settings.iban = formatIban(text).remove(' '); }};
};

// ---- the counter ---------------------------------------------------------------------------

class CounterSettingsPanel : public SettingsPanel {
protected:
    View build() override {
        const AppSettings& settings = store().settings();
        const TextValues currency{{"currency", settings.currency}};
        const QString next = store().formatNumber(NumberKind::receipt, settings.nextReceiptNumber, DateTime::now());
        Options<QString> methods;
        for (const QString& method : settings.paymentMethods) methods.push_back({method, settings.methodLabel(method)});
        return settingsCard(
            tr("Counter sales and receipts"),
            {
                pairOf(text(tr("Receipt number prefix"), &AppSettings::receiptPrefix, tr("Next: {number}", {{"number", next}})),
                       pick(tr("Receipt paper"), &AppSettings::receiptFormat, optionsOf<ReceiptFormat>())),
                pairOf(pick(tr("Cash payment method"), &AppSettings::cashMethod, methods),
                       number(tr("Float in the drawer ({currency})", currency), &AppSettings::cashFloat,
                              tr("Change you start each day with; used when the day is closed"))),
                pairOf(pick(tr("Round cash payments to"), &AppSettings::cashRounding, roundingSteps(settings)), Column{}),
                when(!settings.paymentMethods.contains(settings.cashMethod),
                     [] {
                         return Text{tr("Choose which payment method is cash, so the day count knows what is in the drawer."),
                                     type::body, color::warn};
                     }),
                SectionTitle{tr("Loyalty points (optional)")}.pad(0, 8, 0, -10),
                pairOf(number(tr("1 point for every ({currency})", currency), &AppSettings::loyaltyEvery,
                              tr("Empty: no loyalty points")),
                       number(tr("A point is worth ({currency})", currency), &AppSettings::pointValue)),
                when(settings.givesPoints(),
                     [] {
                         return dim(
                             tr("Customers earn points on what they pay for repairs and counter sales. On the customer, "
                                "whole points turn into credit for the next visit."));
                     }),
                dim(tr("Receipt printers (80 or 58 mm) are used through the normal print dialog. Day reports use the same "
                       "paper.")),
            });
    }

private:
    /// Those that the currency has coins for: yen know no fractions, and nobody rounds euros to five.
    static Options<double> roundingSteps(const AppSettings& settings) {
        const double smallest = std::pow(10, -settings.currencyDecimals);
        Options<double> steps{{0, tr("No rounding")}};
        for (const double step : {0.05, 0.1, 0.25, 0.5, 1.0, 5.0})
            if (step >= smallest && step <= 100 * smallest) steps.push_back({step, fmtMoney(step)});
        return steps;
    }
};

}  // namespace

View paymentDetailsPanel() { return part<PaymentDetailsPanel>(); }
View counterSettingsPanel() { return part<CounterSettingsPanel>(); }

}  // namespace ui
