#include "insights/business_report.h"
#include "l10n/l10n.h"
#include "store/app_store.h"
#include "store/takings.h"
#include "util/numbers.h"

namespace {

void addTo(QList<TaxLine>& lines, const Totals& totals, int sign = 1, const QString& sharedInvoice = {}) {
    const auto isSameRate = [&](const TaxLine& line) { return std::abs(line.rate - totals.rate) < 0.0005; };
    auto line = std::ranges::find_if(lines, isSameRate);
    if (line == lines.end()) line = lines.insert(line, TaxLine{.rate = roundTo(totals.rate, 3)});
    line->net += sign * totals.net;
    line->tax += sign * totals.tax;
    line->gross += sign * totals.gross;
    if (!sharedInvoice.isEmpty())
        line->sharedInvoices << sharedInvoice;
    else if (sign > 0)
        ++line->ownDocuments;
}

/// Takes every record of the time once and puts it into the reports of the moments at which it counts.
class ReportBuilder {
public:
    ReportBuilder(const AppStore& store, const QList<Period>& periods) : m_store(store) {
        for (const Period& period : periods) {
            BusinessReport report;
            report.from = period.from;
            report.to = period.to;
            m_reports << report;
        }
        m_latest = m_reports.data();
        for (const UsedDevice& device : store.usedDevices())
            if (!device.inStock()) m_usedSold.insert(device.saleId, &device);
    }

    QList<BusinessReport> build() {
        m_store.require(Permission::reports);
        const DateTime from = m_reports.first().from, to = m_reports.last().to;
        MoneyMoves money(m_store, from, to);
        const auto receive = [this](const MoneyMove& move) {
            if (BusinessReport* report = at(move.at)) report->receivedByMethod[move.method] += move.amount;
        };
        for (const Job* job : m_store.jobsIn(from, to)) {
            addWork(*job);
            addCredits(*job);
            money.payments(*job, receive);
            money.refunds(*job, receive);
        }
        for (const Sale* sale : m_store.salesIn(from, to)) {
            addSale(*sale);
            addCredits(*sale);
            money.sale(*sale, receive);
            money.refunds(*sale, receive);
            money.voiding(*sale, receive);
        }
        for (const GiftCard& card : m_store.giftCards()) money.giftCard(card, receive);
        for (const Purchase& purchase : m_store.purchases()) addPurchase(purchase);
        for (BusinessReport& report : m_reports) finish(report);
        return m_reports;
    }

private:
    /// In whole cents, so that sums of documents add up however they are split.
    Totals inCents(const Totals& totals) const { return totals.rounded(m_store.settings().currencyDecimals); }
    Totals totalsOf(const Job& job) const { return inCents(job.totals(m_store.settings())); }
    template <class Document>
    Totals totalsOf(const Document& document) const {
        return inCents(document.totals());
    }

    /// Splits the net of a document, in whole cents: whatever is added up comes to the sum of the documents.
    template <class Lines>
    void addLines(BusinessReport& report, const Lines& lines, const Totals& document, int sign = 1) const {
        double left = document.net;
        for (const auto& line : lines) {
            const Totals exact = Totals::of(document.inclusive, line.qty * line.unitPrice, document.rate);
            const double part = &line == &lines.last() ? left : m_store.payable(exact.net), net = sign * part;
            left -= part;
            (line.isPart ? report.partsNet : report.labourNet) += net;
            if (line.isPart) report.partsCost += sign * line.qty * line.unitCost;
            if (!line.itemId.isEmpty())
                report.items.addById(line.itemId, line.description, sign * line.qty, net);
            else if (line.isPart)
                report.items.add(line.description, sign * line.qty, net);
        }
    }

    /// The report in which this moment lies. Records come in about the order of their dates, so it is mostly the last one.
    BusinessReport* at(std::optional<DateTime> moment) {
        if (!moment) return nullptr;
        const auto holds = [&](const BusinessReport& report) { return *moment >= report.from && *moment < report.to; };
        if (!holds(*m_latest)) {
            const auto found = std::ranges::find_if(m_reports, holds);
            if (found == m_reports.end()) return nullptr;
            m_latest = &*found;
        }
        return m_latest;
    }

    void addWork(const Job& job) {
        if (BusinessReport* report = at(job.createdAt)) ++report->jobsCreated;
        if (BusinessReport* report = at(job.cancelledAt)) ++report->jobsCancelled;

        BusinessReport* collected = job.status == JobStatus::collected ? at(job.completedAt) : nullptr;
        BusinessReport* sold = at(soldAt(job));
        if (!collected && !sold) return;
        const Totals totals = totalsOf(job);
        if (collected) addCollected(*collected, job, totals);
        if (sold) addSale(*sold, job, totals);
    }

    void addCollected(BusinessReport& report, const Job& job, const Totals& totals) {
        const auto minutes = std::chrono::duration_cast<std::chrono::minutes>(*job.completedAt - job.createdAt).count();
        const double days = double(minutes) / (24 * 60);
        ++report.jobsCollected;
        report.turnaroundDays << days;
        TechStat& stat = statOf(report, job.technician);
        ++stat.jobs;
        stat.net += totals.net;
        stat.days += days;
    }

    static TechStat& statOf(BusinessReport& report, const QString& technician) {
        QList<TechStat>& stats = report.techStats;
        // Names seldom have blanks around them.
        auto stat = std::ranges::find(stats, technician, &TechStat::name);
        if (stat != stats.end()) return *stat;
        const QString trimmed = technician.trimmed(), name = trimmed.isEmpty() ? tr("Unassigned") : trimmed;
        stat = std::ranges::find(stats, name, &TechStat::name);
        return stat != stats.end() ? *stat : stats.emplaceBack(TechStat{.name = name});
    }

    void addInvoice(BusinessReport& report, const Totals& totals, const QString& sharedNumber = {}) {
        addTo(report.taxLines, totals, 1, sharedNumber);
        report.repairsGross += totals.gross;
        if (!sharedNumber.isEmpty()) report.sharedInvoices << sharedNumber;
    }

    void addSale(BusinessReport& report, const Job& job, const Totals& totals) {
        const bool isShared = !job.combinedInvoiceId.isEmpty();
        addInvoice(report, totals, isShared ? job.invoiceNumber : QString());
        if (!isShared && !job.invoiceNumber.isEmpty()) ++report.ownInvoices;
        addLines(report, job.lineItems, totals);
        report.repairs.add(repairNameOf(job), 1, totals.net);
    }

    void addCredits(const Job& job) {
        for (const CreditNote& note : job.creditNotes)
            if (BusinessReport* report = at(note.date)) {
                const Totals totals = totalsOf(note);
                addTo(report->taxLines, totals, -1);
                report->repairsGross -= totals.gross;
                addLines(*report, note.lines, totals, -1);
            }
        for (const CreditedInvoice& invoice : job.creditedInvoices) {
            BusinessReport* report = at(invoice.date);
            if (!report) continue;
            const Job billed = job.asBilledOn(invoice, m_store.settings());
            const Totals totals = totalsOf(billed);
            addLines(*report, billed.lineItems, totals);
            addInvoice(*report, totals, invoice.number);
        }
    }

    void addSale(const Sale& sale) {
        BusinessReport *made = at(sale.at), *voided = at(sale.voidedAt);
        if (made == voided) return;
        if (made) {
            made->receiptCount += !sale.marginScheme;
            addSale(*made, sale, 1);
        }
        if (voided) {
            voided->earlierRefundCount += !sale.marginScheme;
            addSale(*voided, sale, -1);
        }
    }

    void addSale(BusinessReport& report, const Sale& sale, int sign) {
        const Totals totals = totalsOf(sale);
        if (sale.marginScheme) {
            report.marginSchemeVat += sign * marginVat(sale, 0);
            report.marginSales += sign * totals.gross;
            report.marginSaleCount += sign;
        } else {
            addTo(report.taxLines, totals, sign);
            report.counterGross += sign * totals.gross;
        }
        addLines(report, sale.lines, totals, sign);
    }

    void addCredits(const Sale& sale) {
        double credited = 0;
        for (const CreditNote& note : sale.creditNotes) {
            const Totals totals = totalsOf(note);
            const double before = std::exchange(credited, credited + totals.gross);
            BusinessReport* report = at(note.date);
            if (!report) continue;
            if (sale.marginScheme) {
                report->marginSales -= totals.gross;
                report->marginSchemeVat -= marginVat(sale, before) - marginVat(sale, credited);
            } else {
                addTo(report->taxLines, totals, -1);
                report->counterGross -= totals.gross;
            }
            addLines(*report, note.lines, totals, -1);
        }
    }

    /// What is taken off the price comes off the margin, not only a part of it.
    double marginVat(const Sale& sale, double credited) const {
        const UsedDevice* sold = m_usedSold.value(sale.id);
        if (!sold) return 0;
        UsedDevice cheaper = *sold;
        cheaper.soldPrice -= credited;
        return m_store.marginVat(cheaper);
    }

    void addPurchase(const Purchase& purchase) {
        BusinessReport* report = at(purchase.date);
        if (!report) return;
        const Totals local = inCents(purchase.local());
        addTo(report->purchaseTaxLines, local);
        ++report->purchaseCount;
        auto& costs = report->costsByCategory;
        auto cost = std::ranges::find(costs, purchase.category, &std::pair<ExpenseCategory, double>::first);
        if (cost == costs.end()) cost = costs.insert(cost, {purchase.category, 0.0});
        cost->second += local.net;
    }

    void finish(BusinessReport& report) const {
        QList<double*> sums{&report.repairsGross, &report.counterGross, &report.marginSales, &report.marginSchemeVat,
                            &report.partsNet,     &report.partsCost,    &report.labourNet};
        for (QList<TaxLine>* lines : {&report.taxLines, &report.purchaseTaxLines})
            for (TaxLine& line : *lines) sums << &line.net << &line.tax << &line.gross;
        for (auto& [category, cost] : report.costsByCategory) sums << &cost;
        for (const QString& method : report.receivedByMethod.keys()) sums << &report.receivedByMethod[method];
        for (double* sum : sums) *sum = m_store.payable(*sum);
    }

    const AppStore& m_store;
    QList<BusinessReport> m_reports;               // one after the other
    BusinessReport* m_latest;                      // asked for
    QHash<QString, const UsedDevice*> m_usedSold;  // by sale
};

}  // namespace

BusinessReport BusinessReport::build(const AppStore& store, DateTime from, DateTime to) {
    return ReportBuilder(store, {{from, to}}).build().first();
}

QList<BusinessReport> BusinessReport::monthly(const AppStore& store, DateTime date, int n) {
    const int year = date.year(), month = date.month();
    QList<Period> months;
    for (int ago = n - 1; ago >= 0; --ago)
        months << Period{DateTime::local(year, month - ago), DateTime::local(year, month - ago + 1)};
    return months.isEmpty() ? QList<BusinessReport>() : ReportBuilder(store, months).build();
}
