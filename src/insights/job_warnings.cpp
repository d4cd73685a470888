#include "insights/job_warnings.h"

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/money.h"
#include "store/app_store.h"
#include "util/numbers.h"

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

void warnOfPricesBelowCost(QList<JobWarning>& warnings, const Job& job, const AppSettings& settings) {
    const Totals totals = job.totals(settings);
    for (const LineItem& line : job.lineItems) {
        const double price = Totals::of(totals.inclusive, line.unitPrice, totals.rate).net;
        if (line.unitCost <= 0 || price >= line.unitCost - MoneyTolerance) continue;
        warnings << JobWarning{WarningKind::belowCost, tr("{item} is priced below cost: {price} before {tax}, cost {cost}.",
                                                          {{"item", line.description},
                                                           {"price", fmtMoney(price)},
                                                           {"tax", settings.taxLabel()},
                                                           {"cost", fmtMoney(line.unitCost)}})};
    }
}

void warnOfMargin(QList<JobWarning>& warnings, const Job& job, const AppSettings& settings) {
    double cost = 0;
    for (const LineItem& line : job.lineItems) cost += line.qty * line.unitCost;
    const double net = job.totals(settings).net;
    if (settings.minMarginPercent <= 0 || cost <= 0 || net <= 0) return;
    const double margin = (net - cost) / net * 100;
    if (!isOwed(settings.minMarginPercent / 100 * net - (net - cost))) return;
    warnings << JobWarning{WarningKind::lowMargin,
                           tr("Margin is {percent}%, below your minimum of {min}%.",
                              {{"percent", roundHalfAway(margin)}, {"min", fmtNum(settings.minMarginPercent)}})};
}

}  // namespace

QList<JobWarning> jobWarnings(const Job& job, const AppStore& store) {
    const AppSettings& settings = store.settings();
    QList<JobWarning> warnings;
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

std::optional<double> depositFor(const Job& job, const AppSettings& settings) {
    const bool asked = settings.depositAbove > 0 && settings.depositPercent > 0;
    if (!asked || job.status >= JobStatus::ready || !job.invoiceNumber.isEmpty() || isOwed(job.paid())) return {};
    const double gross = job.totals(settings).gross;
    if (isOwed(settings.depositAbove - gross)) return {};
    return roundTo(gross * settings.depositPercent / 100, 0);
}
