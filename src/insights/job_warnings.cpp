#include "insights/job_warnings.h"

#include "insights/message_templates.h"
#include "l10n/l10n.h"
#include "models/format.h"
#include "models/money.h"
#include "store/app_store.h"
#include "util/numbers.h"
#include "util/sum.h"

namespace {

void warnOfWarranty(QList<JobWarning>& warnings, const Job& job, const AppStore& store) {
    const Job* earlier = store.job(job.warrantyOfJobId);
    if (!earlier || !isOpen(job.status)) return;
    const auto end = store.warrantyEnd(*earlier);
    const QString text = end ? tr("Possible warranty return: {job} was collected {date}, warranty until {until}.",
                                  {{"job", earlier->number}, {"date", fmtDate(*earlier->completedAt)}, {"until", fmtDate(*end)}})
                             : tr("Possible warranty return: this device was repaired on {job}.", {{"job", earlier->number}});
    warnings << JobWarning{WarningKind::warrantyReturn, text, earlier->id};
}

double netPrice(const LineItem& line, const Job& job, const AppSettings& settings) {
    const Totals totals = job.totals(settings);
    return Totals::of(totals.inclusive, line.unitPrice, totals.rate).net;
}

void warnOfPricesBelowCost(QList<JobWarning>& warnings, const Job& job, const AppSettings& settings) {
    for (const LineItem& line : job.lineItems)
        if (isBelowCost(line, job, settings))
            warnings << JobWarning{WarningKind::belowCost, tr("{item} is priced below cost: {price} before {tax}, cost {cost}.",
                                                              {{"item", line.description},
                                                               {"price", fmtMoney(netPrice(line, job, settings))},
                                                               {"tax", settings.taxLabel()},
                                                               {"cost", fmtMoney(line.unitCost)}})};
}

void warnOfMargin(QList<JobWarning>& warnings, const Job& job, const AppSettings& settings) {
    const Margin margin = marginOf(job, settings);
    if (!margin.isTooLow) return;
    warnings << JobWarning{WarningKind::lowMargin,
                           tr("Margin is {percent}%, below your minimum of {min}%.",
                              {{"percent", roundHalfAway(*margin.percent)}, {"min", fmtNum(settings.minMarginPercent)}})};
}

}  // namespace

bool isBelowCost(const LineItem& line, const Job& job, const AppSettings& settings) {
    return line.unitCost > 0 && isOwed(line.unitCost - netPrice(line, job, settings));
}

Margin marginOf(const Job& job, const AppSettings& settings) {
    const double cost = sumOf(job.lineItems, [](const LineItem& line) { return line.qty * line.unitCost; });
    const double net = job.totals(settings).net, amount = net - cost, least = settings.minMarginPercent / 100 * net;
    if (net <= 0) return {cost, amount};
    return {cost, amount, amount / net * 100, settings.minMarginPercent > 0 && cost > 0 && isOwed(least - amount)};
}

QList<JobWarning> jobWarnings(const Job& job, const AppStore& store) {
    const AppSettings& settings = store.settings();
    QList<JobWarning> warnings;
    if (const auto message = untold(job, store)) warnings << JobWarning{WarningKind::untold, untoldText(*message)};
    warnOfWarranty(warnings, job, store);
    warnOfPricesBelowCost(warnings, job, settings);
    warnOfMargin(warnings, job, settings);
    if (const auto deposit = depositFor(job, settings); deposit && *deposit > 0)
        warnings << JobWarning{WarningKind::deposit,
                               tr("Ask for a deposit of {amount} before ordering parts (jobs from {limit}).",
                                  {{"amount", fmtMoney(*deposit)}, {"limit", fmtMoney(settings.depositAbove)}})};
    return warnings;
}

QString dearerText(const Job& job, const AppSettings& settings) {
    return tr("The customer said yes to {agreed}. Now it is {amount}.",
              {{"agreed", fmtMoney(job.approvedTotal.value_or(0))}, {"amount", fmtMoney(job.total(settings))}});
}

QString changedQuoteText(const Job& job, const AppSettings& settings) {
    const double sent = job.quotedTotal(settings), now = job.total(settings);
    if (sameMoney(sent, now)) return {};
    return tr("The quote that was sent says {sent}. Now it is {amount}.", {{"sent", fmtMoney(sent)}, {"amount", fmtMoney(now)}});
}

std::optional<double> depositFor(const Job& job, const AppSettings& settings) {
    const bool asked = settings.depositAbove > 0 && settings.depositPercent > 0;
    if (!asked || job.status >= JobStatus::ready || !job.invoiceNumber.isEmpty() || isOwed(job.paid())) return {};
    const double gross = job.totals(settings).gross;
    if (isOwed(settings.depositAbove - gross)) return {};
    return roundTo(gross * settings.depositPercent / 100, 0);
}
