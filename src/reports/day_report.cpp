#include <cmath>

#include "insights/business_report.h"
#include "models/cash_up.h"
#include "models/money.h"
#include "reports/counter_document.h"
#include "reports/job_documents.h"
#include "reports/papers.h"
#include "reports/sale_documents.h"
#include "store/app_store.h"
#include "util/numbers.h"

using namespace page;
using namespace counter;

namespace {

/// What came in, the largest amount first.
Block received(const CashUp& day, const AppSettings& settings) {
    if (day.byMethod.isEmpty()) return Text(tr("Nothing received."), small());
    Blocks rows;
    for (const auto& [method, amount] : byAmount(day.byMethod)) rows << pair(settings.methodLabel(method), fmtMoney(amount));
    return rows;
}

Block counted(const CashUp& day) {
    if (!day.countedCash) return Text(tr("Cash not counted."), small());
    const double difference = roundTo(*day.countedCash - day.expectedCash, Fmt::settings().currencyDecimals);
    const bool right = difference == 0;  // as it is shown: nobody is over by 0.00
    const QString title = right ? tr("Difference") : difference > 0 ? tr("Over{#money}") : tr("Short{#money}");
    return Column{
        pair(tr("Counted"), fmtMoney(*day.countedCash)),
        pair(title, fmtMoney(std::abs(difference)),
             {.size = kTextSize, .color = right ? color::green : color::red, .bold = true}),
    };
}

Document report(const DocumentShop& shop, const CashUp& day) {
    const Fmt::Scope formats(shop.settings);
    const Block body = Column{
        fact(tr("Day"), fmtDate(day.day)),
        fact(tr("Closed"), fmtDateTime(day.at)),
        when(!day.by.isEmpty(), fact(tr("By"), day.by)),
        rule(),
        bold(tr("Received{#money}")),
        received(day, shop.settings),
        pair(tr("Total"), fmtMoney(day.total()), {.size = 10, .bold = true}),
        pair(tr("Counter sales"), QString::number(day.salesCount), small()),
        pair(tr("Repair payments"), QString::number(day.paymentsCount), small()),
        rule(),
        bold(tr("Cash drawer")),
        pair(tr("Float{#money}"), fmtMoney(day.cashFloat)),
        pair(tr("Cash taken"), fmtMoney(day.expectedCash - day.cashFloat + day.paidOut)),
        when(isOwed(std::abs(day.paidOut)), pair(purchasesLabel(day.paidOut), fmtMoney(-day.paidOut))),
        pair(tr("Expected in drawer"), fmtMoney(day.expectedCash)),
        counted(day),
        when(!day.note.trimmed().isEmpty(), Column{rule(), Text(day.note, {.size = kTextSize})}),
        Column{Space(20), Rule(), Text(tr("Signature"), {.size = 7, .color = color::muted})}.together(),
    };
    return document(shop, {tr("Day report"), fmtDate(day.day), shop.settings.receiptFormat}, body);
}

}  // namespace

FinishedDocument dayReport(const AppStore& store, const CashUp& cashUp) {
    const DocumentShop shop = DocumentShop::of(store).asOf(cashUp.at);
    return {.pages = inDocumentLanguage(shop.settings, nullptr, [&] { return report(shop, cashUp); }),
            .fileName = documentFileName(tr("Day report"), cashUp.day.toIso().left(10)),
            .paper = receiptPrintFormat(shop.settings.receiptFormat)};
}
