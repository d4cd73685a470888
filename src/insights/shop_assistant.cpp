#include "insights/shop_assistant.h"

#include <QStringList>

#include "insights/attention.h"
#include "insights/breakdown.h"
#include "insights/monthly_reports.h"
#include "l10n/l10n.h"
#include "messaging/ai_client.h"
#include "models/format.h"
#include "models/record_lists.h"
#include "store/app_store.h"
#include "util/numbers.h"

// The assistant reads these texts, people never do: they are not translated.

namespace {

constexpr int kMonths = 13;
constexpr int kMostJobs = 80;
constexpr int kMostSuppliers = 10;
constexpr int kAnswerTokens = 1200;

QString money(double amount) { return fixedText(amount, 2); }
QString whole(double count) { return fixedText(count, 0); }
QString day(std::optional<DateTime> moment) { return moment ? moment->toIso().left(10) : QString(); }
QString yesNo(bool is) { return is ? "yes" : "no"; }
QString orElse(const QString& text, const QString& fallback) { return text.isEmpty() ? fallback : text; }

/// One line of a table; what was typed must not break it.
QString cells(QStringList values) {
    for (QString& value : values) value = value.simplified();
    return values.join(" | ");
}

/// "name (detail); name (detail)".
template <class Items, class Text>
QString list(const Items& items, Text textOf) {
    QStringList texts;
    for (const auto& item : items) texts << textOf(item);
    return texts.join("; ");
}

class Snapshot {
public:
    explicit Snapshot(const AppStore& store) : m_store(store), m_settings(store.settings()) {}

    QString text() const {
        return QStringList{about(), months(), openJobs(), unpaidInvoices(), thisYear(), stock(), {}}.join('\n');
    }

private:
    QString about() const {
        const AppSettings& s = m_settings;
        return "Shop: " + orElse(s.businessName, "(no name)") + "; country " + orElse(s.countryName, s.countryCode) +
               "; currency " + s.currency + "; tax " + s.taxName + ' ' + fmtNum(s.taxRate) + "% (prices " +
               (s.pricesIncludeTax ? "include" : "exclude") + " tax). Today " + day(m_now) + ".\nCustomers " +
               QString::number(m_store.customers().size()) + ", devices " + QString::number(m_store.devices().size()) +
               ", jobs " + QString::number(m_store.jobs().size()) + ", technicians: " + s.technicians.join(", ") + ".\n";
    }

    QString months() const {
        QStringList rows{"MONTHLY FIGURES (amounts before tax unless stated)",
                         "month | sales | sales incl. tax | tax on sales | money received | purchases | tax on purchases | "
                         "jobs created | jobs collected | invoices | counter sales"};
        for (const BusinessReport& month : MonthlyReports().of(m_store, m_now, kMonths))
            rows << cells({day(month.from).left(7), money(month.net()), money(month.gross()), money(month.tax()),
                           money(month.received()), money(month.purchasesNet()), money(month.purchaseTax()),
                           QString::number(month.jobsCreated), QString::number(month.jobsCollected),
                           QString::number(month.invoiceCount()), QString::number(month.receiptCount)});
        return rows.join('\n') + '\n';
    }

    QString openJobs() const {
        const auto isOpenJob = [](const Job& job) { return isOpen(job.status); };
        const QList<const Job*> jobs = sortedBy(recordsWhere(m_store.jobs(), isOpenJob), &Job::createdAt);
        QStringList rows{
            "OPEN JOBS (" + QString::number(jobs.size()) + ")",
            "job | status | days open | device | customer | technician | repair | total incl. tax | paid | approved | "
            "quote sent"};
        for (const Job* job : jobs.mid(0, kMostJobs))
            rows << cells({job->number, nameOf(job->status), QString::number(daysBetween(job->createdAt, m_now)),
                           deviceName(*job), customerName(*job), job->technician, job->repairTitle,
                           money(job->totals(m_settings).gross), money(job->paid()), yesNo(job->approved),
                           day(job->quoteSentAt)});
        return rows.join('\n') + '\n';
    }

    QString unpaidInvoices() const {
        const QList<const Job*> jobs = m_store.jobsWithUnpaidInvoice();
        QStringList rows{"UNPAID INVOICES (" + QString::number(::unpaidInvoices(m_store).size()) + ", total " +
                             money(m_store.outstanding()) + ")",
                         "invoice | job | customer | invoice date | due date | total | balance | overdue"};
        for (const Job* job : jobs.mid(0, kMostJobs))
            rows << cells({job->invoiceNumber, job->number, customerName(*job), day(job->invoiceDate), day(job->dueDate()),
                           money(job->totals(m_settings).gross), money(m_store.balance(*job)),
                           yesNo(m_store.isOverdue(*job, m_now))});
        return rows.join('\n') + '\n';
    }

    QString thisYear() const {
        const auto [from, to] = periodOf(ReportPeriod::thisYear, m_now);
        const BusinessReport report = BusinessReport::build(m_store, from, to);
        const auto average = [](std::optional<double> days, const char* none) { return days ? fixedText(*days, 1) : none; };
        const auto ranked = [](const RankedRow& row) {
            return row.label + " (" + whole(row.count) + ", " + money(row.total) + ")";
        };
        const auto cost = [](const auto& entry) { return nameOf(entry.first) + ' ' + money(entry.second); };
        const auto supplier = [](const RankedRow& row) { return row.label + ' ' + money(row.total); };

        QStringList rows{"THIS YEAR: technicians (collected jobs) name | jobs | sales | average days"};
        for (const TechStat& person : report.technicians())
            rows << cells({person.name, QString::number(person.jobs), money(person.net), average(person.averageDays(), "")});
        rows << "Top repairs: " + list(report.repairs.top(), ranked)
             << "Top parts and products: " + list(report.items.top(), ranked)
             << "Margin on parts: sold " + money(report.partsNet) + ", cost " + money(report.partsCost) +
                    ". Average turnaround " + average(report.avgTurnaroundDays(), "-") + " days."
             << "Costs by category: " + list(report.costsByCategory, cost)
             << "Top suppliers: " + list(breakdown(m_store, from, to, BreakdownBy::supplier).mid(0, kMostSuppliers), supplier);
        return rows.join('\n') + '\n';
    }

    QString stock() const {
        const auto low = [](const PriceItem* item) {
            return item->name + " (" + QString::number(item->stock) + ", warn at " + QString::number(item->minStock) + ")";
        };
        double value = 0;
        for (const PriceItem& item : m_store.items())
            if (item.stocked() && item.stock > 0) value += item.stock * item.cost;
        return "LOW STOCK: " + orElse(list(recordsWhere(m_store.items(), &PriceItem::lowStock), low), "none") +
               "\nStock value at cost: " + money(value) + ".";
    }

    QString customerName(const Job& job) const {
        const Customer* customer = m_store.customer(job.customerId);
        return customer ? customer->name : QString();
    }
    QString deviceName(const Job& job) const {
        const Device* device = m_store.device(job.deviceId);
        return device ? device->title() + " (" + nameOf(device->type) + ")" : QString();
    }

    const AppStore& m_store;
    const AppSettings& m_settings;
    const DateTime m_now = DateTime::now();
};

}  // namespace

QString shopSnapshot(const AppStore& store) { return Snapshot(store).text(); }

QCoro::Task<QString> askShop(const AppStore& store, QString question, QList<Exchange> history) {
    const AppSettings& settings = store.settings();
    const QString system =
        "You are the assistant inside the repair-shop app Tinkerloft, used by " + orElse(settings.businessName, "the shop") +
        ". Answer questions about the shop using only the data below. If the data cannot answer a question, say so briefly "
        "and say where in the app to look (Jobs, Customers, Reports, Purchases, Price list, Counter). Amounts are in " +
        settings.currency + ". Answer in " + languageOf(settings.appLanguage()).englishName +
        ", briefly, in plain text; short lists are fine, no tables or markdown headings.\n\nDATA\n" + shopSnapshot(store);

    const auto turn = [](AiTurn::Speaker speaker, const QString& text) {
        return AiTurn{speaker, boost::json::string(text.toStdString())};
    };
    QList<AiTurn> turns;
    for (const auto& [asked, answered] : history) turns << turn(AiTurn::user, asked) << turn(AiTurn::assistant, answered);
    turns << turn(AiTurn::user, question);
    return aiRequest(settings, kAnswerTokens, turns, system);
}
