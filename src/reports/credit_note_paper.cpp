#include <cmath>

#include "models/money.h"
#include "reports/counter_document.h"
#include "reports/job_documents.h"
#include "reports/papers.h"
#include "reports/sale_documents.h"
#include "rules/own_words.h"
#include "store/app_store.h"

using namespace page;
using namespace counter;

namespace {

struct Heading {
    QString kind, reference;
    int sign = 1;  ///< of the amounts
};

Heading headingOf(const CreditNote& note, const QString& countryCode, bool ofSale) {
    const QString date = note.originalDate ? fmtDate(*note.originalDate) : QString();
    // In Romania an invoice is cancelled by an invoice of negative amounts, which says so in Romanian.
    if (note.storno && countryCode == "RO" && !ofSale)
        return {tr("Invoice"), "Storno la factura " + note.originalNumber + " din " + date, -1};
    const TextValues values{{"number", note.originalNumber}, {"date", date}};
    return {tr("Credit note"),
            ofSale ? tr("Credits receipt {number} of {date}", values) : tr("Credits invoice {number} of {date}", values)};
}

Block receiver(const Customer* customer, const AppSettings& settings) {
    if (!customer) return {};
    const bool registered = !customer->registrationNo.trimmed().isEmpty();
    return Column{fact(tr("Customer"), customer->name),
                  when(registered, fact(settings.registrationTitle(customer->registrationNo), customer->registrationNo))};
}

Block lines(const CreditNote& note, int sign) {
    Blocks lines;
    for (const CreditLine& credited : note.lines) lines << line(nameOfLine(credited), credited.qty, credited.unitPrice * sign);
    return lines;
}

/// How the customer got the money back, as it was handed over.
Block settlement(const CreditNote& note, const Customer* customer, const AppSettings& settings) {
    const QString method = settings.methodName(note.refundMethod), name = customer ? customer->name : QString();
    const double rounding = roundTo(note.refundRounding, settings.currencyDecimals);
    return Column{
        when(note.refundAmount != 0, pair(tr("Refunded by {method}", {{"method", method}}), fmtMoney(note.refundAmount))),
        when(rounding != 0, pair(tr("Rounding"), fmtMoney(rounding), small())),
        when(note.movedToCredit != 0, pair(tr("Kept as credit for {name}", {{"name", name}}), fmtMoney(note.movedToCredit))),
        when(isOwed(note.total(settings) - note.moneyBack() - note.refundRounding),
             Text(tr("Deducted from the amount owed."), {.size = 8, .color = color::muted})),
    };
}

Document paper(const DocumentShop& shop, const CreditNote& note, const Job* job, const Customer* customer, ReceiptFormat format) {
    const Heading heading = headingOf(note, shop.settings.countryCode, !job);
    const Block body = Column{
        bold(heading.reference, 10),
        Space(4),
        fact(tr("Date"), fmtDate(note.date)),
        receiver(customer, shop.settings),
        when(job, fact(tr("Job no."), job ? job->number : QString())),
        fact(tr("Reason"), note.reason),
        rule(),
        lines(note, heading.sign),
        rule(),
        totals(note.totals(), lineRoundingOf(note.lines, note.totals(), shop.settings.currencyDecimals), heading.sign),
        rule(),
        settlement(note, customer, shop.settings),
    };
    return document(shop, {heading.kind, note.number, format}, body);
}

}  // namespace

FinishedDocument creditNotePaper(const AppStore& store, const CreditNote& note, const Job* job, const Sale* sale) {
    const DocumentShop shop = DocumentShop::of(store);
    const Customer* customer = store.customer(job ? job->customerId : sale->customerId);
    const ReceiptFormat format = job ? ReceiptFormat::a4 : shop.settings.receiptFormat;
    return {.pages = inDocumentLanguage(shop.settings, customer, [&] { return paper(shop, note, job, customer, format); }),
            .fileName = documentFileName(tr("Credit note").replace(' ', '_'), note.number),
            .paper = receiptPrintFormat(format)};
}
