#include "ui/settings/groups.h"

#include "link/shop_link.h"
#include "ui/pages.h"
#include "ui/settings/panels.h"
#include "ui/shared/shop.h"
#include "util/plain_letters.h"
#include "util/text_key.h"

namespace ui {
namespace {

Views shopPanels() { return {businessPanel(), languagePanel(), displayPanel(), networkPanel()}; }
Views moneyPanels() {
    return {regionPanel(), invoicesPanel(), numberSeriesPanel(), paymentDetailsPanel(), counterSettingsPanel()};
}
Views documentPanels() { return {warrantyPanel(), intakeTermsPanel(), messageTemplatesPanel(), emailPanel(), smsPanel()}; }
Views teamPanels() { return {techniciansPanel(), staffPanel()}; }
Views repairPanels() { return {rulesPanel()}; }
Views dataPanels() { return {autoBackupPanel(), dataPanel()}; }
Views advancedPanels() { return {aiPrivacyPanel(), aiPanel(), platformsPanel(), aboutPanel()}; }

// The texts of the panels, where they are marked for translation.
const QStringList shopWords{"Business name",
                            "Street address",
                            "Phone",
                            "Email",
                            "Website",
                            "Review link",
                            TL_TEXT("Logo"),
                            "Language",
                            "App language",
                            "Documents and messages",
                            "Logo on documents",
                            "Larger text",
                            "Show getting started again",
                            "Postcode and city",
                            "Shop network",
                            "Add a device",
                            "Join my shop"};
const QStringList moneyWords{"Region, currency and tax",
                             "Currency",
                             "Number format",
                             "Date format",
                             "Invoices, payments and labels",
                             "Invoice number prefix",
                             "Payment terms (days)",
                             "Payment methods",
                             "Getting paid",
                             "Counter sales and receipts",
                             "Label size",
                             "Job number prefix",
                             "Number series",
                             "Next invoice number",
                             "Next job number",
                             "Next receipt number",
                             "Currency symbol",
                             "24-hour clock",
                             "Quotes valid for (days)",
                             "IBAN",
                             "BIC / SWIFT (optional)",
                             "Mobile payment app",
                             "Receipt number prefix",
                             "Receipt paper",
                             "Cash payment method",
                             "Round cash payments to",
                             "Credit notes use the invoice number series",
                             "Next credit note number",
                             "Country or region",
                             "Symbol before the amount",
                             "Tax name (VAT, GST, Sales tax…)",
                             "Standard rate %",
                             "Prices include {tax}",
                             "Business registration label (CVR, VAT no., EIN…)",
                             "Payment details on invoices (bank account, IBAN, mobile payment…)",
                             "Number or handle",
                             "Payment link (optional)",
                             "Float in the drawer ({currency})",
                             "Loyalty points (optional)",
                             "1 point for every ({currency})",
                             "A point is worth ({currency})"};
const QStringList documentWords{"Warranty and report terms",
                                "Default warranty (days)",
                                "Check-in terms",
                                "Customer messages",
                                "Terms printed on reports",
                                "Sending email",
                                "Mail server (SMTP)",
                                "Port",
                                "User name",
                                "Password or app password",
                                "Send as (optional)",
                                "Sending SMS",
                                "SMS provider",
                                "Account SID",
                                "API token",
                                "Auth token",
                                "Sender name",
                                "Sender number",
                                "Send by itself"};
const QStringList teamWords{"Technicians", "Staff and PINs", TL_TEXT("PIN"), "Owner", "Ask who is working (PIN lock)",
                            "Time clock",  "Activity log",   "Recovery code"};
const QStringList repairWords{"Warnings and call-outs",
                              "Minimum margin on a job (%)",
                              "Deposit (% of the total)",
                              "Distances in miles",
                              "Ask for a deposit from ({currency})",
                              "Call-out fee ({currency}, {note})",
                              "Travel per km ({currency}, {note})",
                              "Travel per mile ({currency}, {note})",
                              "Diagnosis fee when a quote is declined ({currency}, {note})",
                              "Return shipping for mail-in repairs ({currency}, {note})"};
const QStringList dataWords{"Export backup",         "Restore backup",  "Export spreadsheets", "Import customers",
                            "Erase all data",        "Add sample data", "Remove sample data",  "Automatic backup",
                            "Back up automatically", "Also copy to"};
const QStringList advancedWords{"AI assistant (optional)", "API key", "Platform capabilities", "About", "Model"};

QStringList translated(const QStringList& words) {
    const QString tax = store().settings().taxLabel();
    QStringList result;
    for (const QString& word : words) {
        const QString text = ::tr(word, {{"tax", tax}});
        result << (word.contains("{currency}") ? text.section(" (", 0, 0) : text);
    }
    return result;
}

QStringList wordsOfShop() {
    QStringList words = shopWords;
    const LinkRole role = shopLink() ? shopLink()->view().role : LinkRole::member;
    if (role != LinkRole::member) words << "Screens for customers";
    if (role == LinkRole::main) words << "Start with the computer";
    return words;
}

/// With what the shop calls its own tax or number, where the fields that name them stand.
QStringList withOwn(QStringList words, int place, const QString& own) {
    words.insert(place, own);
    return words;
}

}  // namespace

std::vector<SettingsGroup> settingsGroups() {
    const AppSettings& settings = store().settings();
    return {
        {"storefront", argb(0xFF494FDF), ::tr("Your shop"), ::tr("Name, address, logo and language"),
         withOwn(translated(wordsOfShop()), 9, settings.registrationTitle()), shopPanels},
        {"payments", argb(0xFF00A87E), ::tr("Money"), ::tr("Currency, tax, invoices, payments and the counter"),
         withOwn(translated(moneyWords), 2, settings.taxLabel()), moneyPanels},
        {"description", argb(0xFF8C90FF), ::tr("Documents and messages"),
         ::tr("Terms, warranty, check-in terms and customer messages"), translated(documentWords), documentPanels},
        {"group", argb(0xFFEC7E00), ::tr("Team"), ::tr("People, roles and PINs"), translated(teamWords), teamPanels},
        {"build", color::gold, ::tr("Repairs"), ::tr("Margins, deposits, call-out fees and warnings"),
         translated(repairWords), repairPanels},
        {"backup", argb(0xFF4F55F1), ::tr("Backup and data"), ::tr("Backup, restore, export and import"),
         translated(dataWords), dataPanels},
        {"tune", argb(0xFF8D969E), ::tr("Advanced"), ::tr("AI assistant, platform and about"), translated(advancedWords),
         advancedPanels},
    };
}

std::optional<QString> SettingsGroup::found(const QString& query) const {
    const QStringList typed = searchWords(query);
    const auto isIn = [](const QString& text) {
        return [plain = plainLetters(text)](const QString& word) { return plain.contains(word); };
    };
    if (!hasWords(plainLetters((words + QStringList{title, subtitle}).join('\n')), typed.join(' '))) return {};
    QStringList matches;
    std::ranges::copy_if(words, std::back_inserter(matches),
                         [&](const QString& text) { return std::ranges::any_of(typed, isIn(text)); });
    return matches.isEmpty() ? subtitle : matches.first(std::min<qsizetype>(3, matches.size())).join(" · ");
}

}  // namespace ui
