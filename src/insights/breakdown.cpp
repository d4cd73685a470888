#include "insights/breakdown.h"

#include "l10n/l10n.h"
#include "store/app_store.h"
#include "store/takings.h"

namespace {

QString labelOf(const AppStore& store, const Job& job, BreakdownBy by) {
    const Customer* customer = store.customer(job.customerId);
    switch (by) {
        case BreakdownBy::deviceType: {
            const Device* device = store.device(job.deviceId);
            return label(device ? device->type : DeviceType::other);
        }
        case BreakdownBy::technician:
            return job.technician.trimmed().isEmpty() ? tr("Unassigned") : job.technician;
        case BreakdownBy::repair:
            return trLabel(repairNameOf(job));
        case BreakdownBy::customerKind:
            return label(customer ? customer->kind : CustomerKind::private_);
        case BreakdownBy::customer:
            return customer ? customer->name : tr("Unknown customer");
        case BreakdownBy::paymentMethod:
        case BreakdownBy::expenseCategory:
        case BreakdownBy::supplier:
            break;
    }
    return {};
}

}  // namespace

QList<RankedRow> breakdown(const AppStore& store, DateTime from, DateTime to, BreakdownBy by, Measure sortBy) {
    const auto isIn = [&](std::optional<DateTime> at) { return at && *at >= from && *at < to; };
    Ranking rows;
    const auto add = [&](const QString& written, double amount, int count = 1) {
        const QString name = written.trimmed(), label = name.isEmpty() ? tr("Other") : name;
        rows.add(label.toLower(), label, count, amount);
    };

    if (by == BreakdownBy::paymentMethod) {
        eachMoneyMove(store, from, to, [&](const MoneyMove& move) {
            add(store.settings().methodName(move.method), move.amount, move.isIncome());
        });
    } else if (by == BreakdownBy::expenseCategory || by == BreakdownBy::supplier) {
        for (const Purchase& purchase : store.purchases())
            if (isIn(purchase.date))
                add(by == BreakdownBy::supplier ? purchase.supplier : label(purchase.category),
                    asPrinted(store, purchase.local()).net);
    } else {
        for (const Job& job : store.jobs())
            if (isIn(soldAt(job))) add(labelOf(store, job, by), asPrinted(store, job.totals(store.settings())).net);
    }
    return rows.sorted(sortBy);
}
