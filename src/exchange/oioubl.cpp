#include "exchange/oioubl.h"

#include <algorithm>
#include <cmath>

#include "exchange/xml_text.h"
#include "l10n/l10n.h"
#include "models/customer.h"
#include "models/job.h"
#include "models/settings.h"
#include "rules/own_words.h"
#include "rules/payment_details.h"
#include "util/numbers.h"

namespace {

// ---- values ----------------------------------------------------------------------------------

constexpr char kEachUnit[] = "unitCode=\"EA\"";
constexpr char kCvr[] = "schemeID=\"DK:CVR\"";

QString codeList(const char* name) {
    return QStringLiteral("listAgencyID=\"320\" listID=\"urn:oioubl:codelist:%1-1.1\"").arg(QLatin1String(name));
}
QString idScheme(const char* name) {
    return QStringLiteral("schemeAgencyID=\"320\" schemeID=\"urn:oioubl:id:%1\"").arg(QLatin1String(name));
}

QString withoutBlanks(QString text) {
    return text.removeIf([](QChar c) { return c.isSpace(); });
}
QString dateText(DateTime moment) { return moment.toIso().left(10); }
/// Without a fraction when it has none, and never with an exponent.
QString plainNumber(double x) { return QString::number(x, 'f', QLocale::FloatingPointShortest); }

QString currencyOf(const AppSettings& settings) {
    return settings.currency.isEmpty() ? QStringLiteral("DKK") : settings.currency.toUpper();
}
QString countryOf(const AppSettings& settings) {
    return settings.countryCode.isEmpty() ? QStringLiteral("DK") : settings.countryCode.toUpper();
}

/// The same document always has the same one.
QString uuidOf(const QString& id, const QString& number) {
    quint32 h = 0x811C9DC5, a = 0x01000193;
    QString hex;
    for (int i = 0; hex.size() < 32; ++i) {
        for (const QChar c : id + '|' + number + '|' + QString::number(i)) {
            h = (h ^ c.unicode()) * 0x01000193;
            a = (a + c.unicode()) * 0x9E3779B1;
        }
        hex += QString::number(h ^ a, 16).rightJustified(8, '0');
    }
    hex[12] = u'4';
    hex[16] = u"89ab"[hex.mid(16, 1).toInt(nullptr, 16) % 4];
    for (const int dash : {8, 13, 18, 23}) hex.insert(dash, '-');
    return hex;
}

// ---- amounts ---------------------------------------------------------------------------------

/// A line of either document. Everything is net of tax.
struct BilledLine {
    QString description;
    QString itemId;
    double qty;
    double unit;
    double amount;
};

struct Bill {
    QString currency;
    QList<BilledLine> lines;
    Totals totals;
    double paid = 0;  ///< such as a deposit; of a credit note what the customer got back

    double due() const { return round2(totals.gross - paid); }

    QString currencyId() const { return "currencyID=\"" + currency + '"'; }
};

template <class Line>
QString textOf(const Line& line) {
    if constexpr (requires { line.serial; })
        if (!line.serial.isEmpty()) return nameOfLine(line) + " S/N " + line.serial;
    return nameOfLine(line);
}

/// What the printed document says. Only of a few cents that hold hardly half a cent of tax, the authorities want a whole
/// one: they take no tax of 0.00 where that on the net amount isn't.
Totals billedTotals(const Totals& exact) {
    Totals totals = exact.rounded(2);
    if (const double least = round2(totals.net * totals.rate / 100); totals.tax == 0 && least > 0) {
        totals.tax = least;
        totals.net = round2(totals.gross - least);
    }
    return totals;
}

template <class Line>
Bill billOf(const QList<Line>& lines, bool inclusive, double rate, const AppSettings& settings) {
    Bill bill{.currency = currencyOf(settings), .totals = billedTotals(Totals::of(inclusive, lineSumOf(lines), rate))};
    const auto net = [&](double amount) { return Totals::of(inclusive, amount, rate).net; };
    double exact = 0, billed = 0;
    for (const Line& line : lines) {
        if (line.qty == 0) continue;
        const QString itemId = !line.itemId.isEmpty() ? line.itemId : line.isPart ? "PART" : "LABOUR";
        // The fractions of a cent are carried on to the next line, so that the lines add up to the total.
        exact += net(line.qty * line.unitPrice);
        const double amount = round2(exact - billed);
        billed += amount;
        bill.lines << BilledLine{textOf(line), itemId, line.qty, net(line.unitPrice), amount};
    }
    if (!bill.lines.isEmpty()) bill.lines.last().amount = round2(bill.lines.last().amount + bill.totals.net - billed);
    return bill;
}

/// Nobody is asked for less than nothing.
double paidOf(const Bill& bill, double amount) { return std::clamp(round2(amount), 0.0, std::max(0.0, bill.totals.gross)); }

Bill billOf(const Job& job, const AppSettings& settings) {
    Bill bill = billOf(job.lineItems, job.pricesIncludeTax.value_or(settings.pricesIncludeTax),
                       job.taxRate.value_or(settings.taxRate), settings);
    // What went back for a credit note on this invoice stands on that.
    double paid = job.netPaid();
    for (const CreditNote& note : job.creditNotes)
        if (note.originalNumber == job.invoiceNumber) paid += note.moneyBack() + note.refundRounding;
    bill.paid = paidOf(bill, paid);
    return bill;
}
Bill billOf(const CreditNote& note, const AppSettings& settings) {
    Bill bill = billOf(note.lines, note.pricesIncludeTax, note.taxRate, settings);
    bill.paid = paidOf(bill, note.moneyBack() + note.refundRounding);
    return bill;
}

Xml amount(const char* name, const Bill& bill, double value) { return {name, fixedText(value, 2), bill.currencyId()}; }

// ---- blocks that both documents have ---------------------------------------------------------

Xml taxScheme() { return {"cac:TaxScheme", {{"cbc:ID", "63", idScheme("taxschemeid-1.1")}, {"cbc:Name", "Moms"}}}; }

Xml taxTotal(const Bill& bill, double taxable, double tax) {
    const QString category = bill.totals.rate > 0 ? "StandardRated" : "ZeroRated";
    return {"cac:TaxTotal",
            {amount("cbc:TaxAmount", bill, tax),
             {"cac:TaxSubtotal",
              {amount("cbc:TaxableAmount", bill, taxable),
               amount("cbc:TaxAmount", bill, tax),
               {"cac:TaxCategory",
                {{"cbc:ID", category, idScheme("taxcategoryid-1.1")},
                 {"cbc:Percent", plainNumber(bill.totals.rate)},
                 taxScheme()}}}}}};
}

Xml monetaryTotal(const Bill& bill) {
    return {"cac:LegalMonetaryTotal",
            {amount("cbc:LineExtensionAmount", bill, bill.totals.net),
             amount("cbc:TaxExclusiveAmount", bill, bill.totals.tax),  // the format wants the tax itself here
             amount("cbc:TaxInclusiveAmount", bill, bill.totals.gross),
             bill.paid > 0 ? amount("cbc:PrepaidAmount", bill, bill.paid) : Xml(),
             amount("cbc:PayableAmount", bill, bill.due())}};
}

/// The net price of one. Whole cents would miss the amount of many cheap pieces by more than the format allows.
QString priceText(const BilledLine& line) {
    const bool centsDo = std::abs(round2(line.unit) * line.qty - line.amount) < 0.5;
    return centsDo ? fixedText(line.unit, 2) : fixedText(line.unit, 6);
}

QString nameOf(const BilledLine& line) {
    constexpr int kLongest = 40;
    QString name = line.description.trimmed().section('\n', 0, 0).trimmed().left(kLongest);
    if (!name.isEmpty() && name.back().isHighSurrogate()) name.chop(1);
    return name.isEmpty() ? line.itemId : name;
}

QList<Xml> lineElements(const Bill& bill, const char* lineName, const char* quantityName) {
    QList<Xml> elements;
    for (const BilledLine& line : bill.lines)
        elements << Xml{lineName,
                        {{"cbc:ID", QString::number(elements.size() + 1)},
                         {quantityName, plainNumber(line.qty), kEachUnit},
                         amount("cbc:LineExtensionAmount", bill, line.amount),
                         taxTotal(bill, line.amount, round2(line.amount * bill.totals.rate / 100)),
                         {"cac:Item",
                          {{"cbc:Description", line.description},
                           {"cbc:Name", nameOf(line)},
                           {"cac:SellersItemIdentification", {{"cbc:ID", line.itemId}}}}},
                         {"cac:Price",
                          {{"cbc:PriceAmount", priceText(line), bill.currencyId()},
                           {"cbc:BaseQuantity", "1", kEachUnit},
                           {"cbc:OrderableUnitFactorRate", "1"}}}}};
    return elements;
}

// ---- the two parties -------------------------------------------------------------------------

struct BilledParty {
    QString name, cvr, ean, address, city, email, phone, contactPerson;
    bool supplier = false;

    bool hasCvr() const { return cvr.size() == 8; }
    bool hasEan() const { return ean.size() == 13; }
};

BilledParty partyOf(const AppSettings& shop) {
    return {.name = shop.businessName,
            .cvr = digitsOf(shop.registrationNo),
            .address = shop.address,
            .city = shop.city,
            .email = shop.email,
            .phone = shop.phone,
            .supplier = true};
}

BilledParty partyOf(const Customer* customer) {
    if (!customer) return {};
    return {.name = customer->name,
            .cvr = digitsOf(customer->registrationNo),
            .ean = digitsOf(customer->ean),
            .address = customer->address,
            .email = customer->email,
            .phone = customer->phone,
            .contactPerson = customer->contactPerson};
}

Xml filled(const char* name, const QString& value) { return value.isEmpty() ? Xml() : Xml(name, value); }

Xml addressElement(const BilledParty& party, const QString& country) {
    QStringList lines;
    for (const QString& line : party.address.split('\n'))
        if (!line.trimmed().isEmpty()) lines << line.trimmed();
    if (lines.size() == 1 && party.city.isEmpty())
        if (const qsizetype comma = lines[0].lastIndexOf(','); comma > 0)
            lines = {lines[0].left(comma).trimmed(), lines[0].mid(comma + 1).trimmed()};
    const QString city = !party.city.isEmpty() ? party.city : lines.size() > 1 ? lines.last() : QString();
    return {"cac:PostalAddress",
            {{"cbc:AddressFormatCode", "StructuredLax", codeList("addressformatcode")},
             {"cbc:StreetName", lines.value(0)},
             {"cbc:CityName", city},
             {"cac:Country", {{"cbc:IdentificationCode", country}}}}};
}

Xml partyElement(const char* role, const BilledParty& party, const QString& country) {
    const QString cvr = "DK" + party.cvr;
    const auto endpoint = [&](const char* name) {
        return party.hasEan() ? Xml(name, party.ean, "schemeAgencyID=\"9\" schemeID=\"GLN\"") : Xml(name, cvr, kCvr);
    };
    const Xml taxNumber{"cac:PartyTaxScheme", {{"cbc:CompanyID", cvr, "schemeID=\"DK:SE\""}, taxScheme()}};
    const Xml company{"cac:PartyLegalEntity", {{"cbc:RegistrationName", party.name}, {"cbc:CompanyID", cvr, kCvr}}};
    const Xml contact{"cac:Contact",
                      {{"cbc:ID", party.contactPerson.isEmpty() ? "n/a" : party.contactPerson},
                       filled("cbc:Name", party.contactPerson),
                       filled("cbc:Telephone", party.phone),
                       filled("cbc:ElectronicMail", party.email)}};
    return {role,
            {{"cac:Party",
              {endpoint("cbc:EndpointID"),
               {"cac:PartyIdentification", {party.hasCvr() ? Xml("cbc:ID", cvr, kCvr) : endpoint("cbc:ID")}},
               {"cac:PartyName", {{"cbc:Name", party.name}}},
               addressElement(party, country),
               party.supplier ? taxNumber : Xml(),
               party.hasCvr() ? company : Xml(),
               contact}}}};
}

QList<Xml> parties(const Customer* customer, const AppSettings& settings) {
    return {partyElement("cac:AccountingSupplierParty", partyOf(settings), countryOf(settings)),
            partyElement("cac:AccountingCustomerParty", partyOf(customer), countryOf(settings))};
}

QList<Xml> documentHead(const QString& id, const QString& number, DateTime issued) {
    return {{"cbc:UBLVersionID", "2.0"},
            {"cbc:CustomizationID", "OIOUBL-2.02"},
            {"cbc:ProfileID", "Procurement-BilSim-1.0", idScheme("profileid-1.2")},
            {"cbc:ID", number},
            {"cbc:CopyIndicator", "false"},
            {"cbc:UUID", uuidOf(id, number)},
            {"cbc:IssueDate", dateText(issued)}};
}

QString documentText(const QString& kind, const QList<Xml>& content) {
    const QString schema = "urn:oasis:names:specification:ubl:schema:xsd:";
    const QString spaces = "xmlns=\"" + schema + kind + "-2\" xmlns:cac=\"" + schema +
                           "CommonAggregateComponents-2\" xmlns:cbc=\"" + schema + "CommonBasicComponents-2\"";
    return Xml(kind, content, spaces).toDocument();
}

// ---- only on the invoice ---------------------------------------------------------------------

Xml paymentMeans(const AppSettings& settings, const QString& number, DateTime due) {
    constexpr int kLongestNote = 20;
    const QString iban = withoutBlanks(settings.iban), bic = withoutBlanks(settings.bic);
    const bool byTransfer = !iban.isEmpty();
    const Xml bank{"cac:FinancialInstitutionBranch", {{"cac:FinancialInstitution", {{"cbc:ID", bic}}}}};
    const Xml account{"cac:PayeeFinancialAccount",
                      {{"cbc:ID", iban}, {"cbc:PaymentNote", number.right(kLongestNote)}, bic.isEmpty() ? Xml() : bank}};
    return {"cac:PaymentMeans",
            {{"cbc:ID", "1"},
             {"cbc:PaymentMeansCode", byTransfer ? "31" : "1"},
             {"cbc:PaymentDueDate", dateText(due)},
             byTransfer ? Xml("cbc:PaymentChannelCode", "IBAN", codeList("paymentchannelcode")) : Xml(),
             byTransfer ? account : Xml()}};
}

Xml paymentTerms(const Bill& bill) {
    return {"cac:PaymentTerms", {{"cbc:ID", "1"}, {"cbc:PaymentMeansID", "1"}, amount("cbc:Amount", bill, bill.due())}};
}

/// Who pays by what the document asks for would pay this twice.
Xml prepaid(const Bill& bill) {
    return bill.paid > 0 ? Xml("cac:PrepaidPayment", {amount("cbc:PaidAmount", bill, bill.paid)}) : Xml();
}

// ---- problems --------------------------------------------------------------------------------

/// The format's list of currencies is older than these.
const QStringList kUnknownCurrencies{"RON", "RSD", "TRY"};

QStringList problems(const Bill& bill, const Customer* customer, const AppSettings& settings) {
    QStringList found;
    if (!partyOf(settings).hasCvr()) found << tr("Add your 8-digit CVR number in Settings.");
    if (!customer)
        found << tr("The job has no customer.");
    else if (const BilledParty party = partyOf(customer); !party.hasEan() && !party.hasCvr())
        found << tr("Add the customer's EAN number (13 digits) or CVR number.");
    if (bill.lines.isEmpty()) found << tr("The invoice has no lines.");
    if (kUnknownCurrencies.contains(bill.currency))
        found << tr("An e-invoice cannot be in {currency}.", {{"currency", bill.currency}});
    if (bill.totals.gross < 0) found << tr("The total is below zero. An e-invoice cannot say that.");
    return found;
}

}  // namespace

bool takesOioubl(const Customer* customer, const AppSettings& settings) {
    return customer && customer->kind == CustomerKind::business && settings.countryCode == "DK";
}

QStringList oioublProblems(const Job& job, const Customer* customer, const AppSettings& settings) {
    QStringList found;
    if (job.invoiceNumber.isEmpty()) found << tr("Issue the invoice first.");
    found += problems(billOf(job, settings), customer, settings);
    if (!settings.iban.isEmpty() && !(validIban(settings.iban) && validBic(settings.bic)))
        found << tr("Check your IBAN and BIC in Settings. The e-invoice needs both.");
    return found;
}

QStringList oioublProblems(const CreditNote& note, const Customer* customer, const AppSettings& settings) {
    return problems(billOf(note, settings), customer, settings);
}

QString buildOioublInvoice(const Job& job, const Customer* customer, const AppSettings& settings) {
    const QString number = job.invoiceNumber.isEmpty() ? job.number : job.invoiceNumber;
    const QString orderNumber = job.customerRef.trimmed();
    const DateTime issued = job.invoiceDate.value_or(DateTime::now());
    const Bill bill = billOf(job, settings);
    return documentText("Invoice",
                        documentHead(job.id, number, issued) +
                            QList<Xml>{{"cbc:InvoiceTypeCode", "380", codeList("invoicetypecode")},
                                       {"cbc:DocumentCurrencyCode", bill.currency},
                                       {"cbc:AccountingCost", ""},
                                       {"cac:OrderReference", {{"cbc:ID", orderNumber.isEmpty() ? job.number : orderNumber}}}} +
                            parties(customer, settings) +
                            QList<Xml>{paymentMeans(settings, number, issued.dayAfter(job.dueDays)), paymentTerms(bill),
                                       prepaid(bill), taxTotal(bill, bill.totals.net, bill.totals.tax), monetaryTotal(bill)} +
                            lineElements(bill, "cac:InvoiceLine", "cbc:InvoicedQuantity"));
}

QString buildOioublCreditNote(const CreditNote& note, const Customer* customer, const AppSettings& settings) {
    const Bill bill = billOf(note, settings);
    const Xml originalDate = note.originalDate ? Xml("cbc:IssueDate", dateText(*note.originalDate)) : Xml();
    return documentText(
        "CreditNote",
        documentHead(note.id, note.number, note.date) +
            QList<Xml>{
                {"cbc:Note", inOwnWords(note.reason)},
                {"cbc:DocumentCurrencyCode", bill.currency},
                {"cbc:AccountingCost", ""},
                {"cac:BillingReference", {{"cac:InvoiceDocumentReference", {{"cbc:ID", note.originalNumber}, originalDate}}}}} +
            parties(customer, settings) + QList<Xml>{taxTotal(bill, bill.totals.net, bill.totals.tax), monetaryTotal(bill)} +
            lineElements(bill, "cac:CreditNoteLine", "cbc:CreditedQuantity"));
}
