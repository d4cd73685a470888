#include "models/format.h"
#include "models/money.h"
#include "models/record_lists.h"
#include "ui/customers/combined_invoice.h"
#include "ui/customers/device_dialog.h"
#include "ui/customers/record_page.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/row_of.h"
#include "ui/shared/staff_lock.h"
#include "ui/shared/tiles.h"

namespace ui {
namespace {

/// Asks before somebody goes. Gives whether what still names them forgets the name too, as people may demand.
class DeletionDialog : public ScreenWith<bool> {
public:
    DeletionDialog(Question question, bool isNamed) : m_question(std::move(question)), m_isNamed(isNamed) {}

protected:
    View build() override {
        const auto forget = [this] {
            return CheckBox{tr("Remove the name from receipts and the activity log too"), m_forgets, into(this, m_forgets)};
        };
        return DialogFrame{m_question.title,
                           Column{{Text{m_question.message, type::body, color::dim}, when(m_isNamed, forget)}, 12},
                           {TextButton{tr("Cancel"), [this] { close(); }},
                            Button{m_question.confirmLabel, [this] { finish(m_forgets); }, {}, m_question.destructive}}};
    }

private:
    const Question m_question;
    const bool m_isNamed;
    bool m_forgets = false;
};

class CustomerPage : public ShopScreen {
public:
    explicit CustomerPage(QString customerId) : m_customerId(std::move(customerId)) {}

protected:
    View build() override;

private:
    /// Who comes again is a new customer: nothing is added to what the books keep of an anonymised one.
    bool isForgotten() const { return store().customer(m_customerId)->anonymised; }
    View contact(const Customer& customer);
    View loyalty(const Customer& customer);
    View devices();
    View appointments();
    View jobs();
    View invoices();
    View sales();

    Flow remove();
    QList<const Job*> jobsToDelete() const;
    QString reasonToStay(const Customer& customer);
    Task<> anonymise(QString reason);
    int bookedVisits() const;
    QString openMatters(const Customer& customer) const;
    void redeemPoints();

    const QString m_customerId;
};

// ---- what it shows ---------------------------------------------------------------------------

View CustomerPage::build() {
    const Customer* customer = store().customer(m_customerId);
    if (!customer) return deletedRecordPage(tr("This customer was deleted."));
    const auto unlessForgotten = [&](Action action) { return isForgotten() ? Action() : action; };
    return recordPage(this, {.title = customer->name,
                             .onEdit = unlessForgotten([this] { return showCustomerDialog(this, m_customerId); }),
                             .onDelete = [this] { remove(); },
                             .onCheckIn = unlessForgotten([this] { return startNewJob(this, m_customerId); }),
                             .left = {contact(*customer)},
                             .right = {devices(), appointments(), jobs(), invoices(), sales()}});
}

View CustomerPage::contact(const Customer& customer) {
    const AppSettings& settings = store().settings();
    const QList<const Job*> jobs = store().jobsOfCustomer(m_customerId);
    double worth = 0;
    for (const Job* job : jobs) worth += job->total(settings);
    const QString worthText = tr("{amount} incl. {tax}", {{"amount", fmtMoney(worth)}, {"tax", settings.taxLabel()}});

    const View name =
        Row{{IconBadge{iconOf(customer.kind), color::accentSoft, 48},
             Column{{Text{customer.name, type::section.sized(18).bold()}, Pill{label(customer.kind), color::dim}}, 6}.expand()},
            14};
    const bool isOverdrawn = isOwed(-customer.credit);
    const auto credit = [&] {
        return Pill{tr("Credit: {amount}", {{"amount", fmtMoney(customer.credit)}}), isOverdrawn ? color::error : color::good};
    };
    return Panel{Column{{name, Wrap{{when(isOwed(customer.credit) || isOverdrawn, credit), loyalty(customer)}},
                         Column{{InfoRow{tr("Contact"), customer.contactPerson},
                                 InfoRow{settings.registrationTitle(customer.registrationNo), customer.registrationNo},
                                 InfoRow{tr("Phone"), customer.phone}, InfoRow{tr("Email"), customer.email},
                                 InfoRow{tr("Address"), customer.address}, InfoRow{tr("Notes"), customer.notes},
                                 InfoRow{tr("Customer since"), fmtDate(customer.createdAt)},
                                 InfoRow{tr("Jobs"), QString::number(jobs.size()) + " · " + worthText}},
                                0}},
                        12}};
}

View CustomerPage::loyalty(const Customer& customer) {
    const AppSettings& settings = store().settings();
    if (!(settings.givesPoints() && customer.points >= 1)) return {};
    return Views{Pill{trn(std::floor(customer.points), "1 point", "{n} points"), color::accentSoft},
                 TextButton{tr("Turn into credit"), [this] { redeemPoints(); }}};
}

View CustomerPage::devices() {
    const auto tile = rowOf(&AppStore::devices, [](const Device& device) { return DeviceTile{device}; });
    const auto add = [this] {
        return TextButton{tr("Register"), [this] { return showNewDeviceDialog(this, m_customerId); }, "add"};
    };
    return tilesPanel(SectionTitle{tr("Devices"), when(!isForgotten(), add)}, store().devicesOf(m_customerId), tile,
                      EmptyState{"devices", tr("No devices"), tr("Register the first device for this customer.")});
}

View CustomerPage::appointments() {
    Views visits;
    for (const Appointment* visit : store().upcomingAppointments(DateTime::now()))
        if (visit->customerId == m_customerId) visits.push_back(appointmentRow(this, *visit, false, true));
    const auto book = [this] {
        return TextButton{tr("Book"), [this] { return showAppointmentDialog(this, m_customerId); }, "event"};
    };
    const View none = when(visits.empty(), [] { return Text{tr("No appointments booked."), type::body, color::dim}; });
    const View title = SectionTitle{tr("Appointments"), when(!isForgotten(), book)}.pad(0, 0, 10, 0);
    return Panel{Column{{title, none, View(std::move(visits))}, 4}, {18, 18, 8, 18}};
}

View CustomerPage::jobs() {
    const QString offer = combinedInvoiceOffer(m_customerId);
    const auto bill = [&] {
        return TextButton{offer, [this] { return showCombinedInvoiceDialog(this, m_customerId); }, "receipt_long"};
    };
    const auto tile = rowOf(&AppStore::jobs, [](const Job& job) { return JobTile{job}; });
    return tilesPanel(SectionTitle{tr("Job history"), when(!offer.isEmpty(), bill)}, store().jobsOfCustomer(m_customerId), tile,
                      EmptyState{"history", tr("No jobs yet"), tr("Jobs appear here once created.")});
}

View CustomerPage::invoices() {
    const QList<const CombinedInvoice*> invoices = store().invoicesOfCustomer(m_customerId);
    if (invoices.isEmpty()) return {};
    const auto row = [this](const CombinedInvoice* invoice) { return combinedInvoiceRow(this, *invoice); };
    return Panel{Column{{SectionTitle{tr("Combined invoices")}, each(invoices, row)}, 0}};
}

/// Where their store credit went, among others.
View CustomerPage::sales() {
    const QList<const Sale*> sales = store().salesOfCustomer(m_customerId);
    const auto row = rowOf(&AppStore::sales, [this](const Sale& sale) { return View(saleRow(this, sale)).pad(0, 6, 0, 6); });
    return when(!sales.isEmpty(), [&] { return tilesPanel(SectionTitle{tr("Counter sales")}, sales, row, {}); });
}

// ---- what it does ----------------------------------------------------------------------------

void CustomerPage::redeemPoints() {
    const double amount = store().redeemPoints(m_customerId);
    if (amount > 0) snack(this, tr("{amount} added as credit", {{"amount", fmtMoney(amount)}}));
}

Flow CustomerPage::remove() {
    const Customer* customer = store().customer(m_customerId);
    if (!customer || !allowed(this, Permission::delete_)) co_return;
    if (const QString reason = reasonToStay(*customer); !reason.isEmpty()) {
        co_await anonymise(reason);
        co_return;
    }
    const QList<const Job*> jobs = jobsToDelete();
    const qsizetype devices = store().devicesOf(m_customerId).size();
    const TextValues lost{{"devices", trn(double(devices), "1 device", "{n} devices")},
                          {"jobs", trn(double(jobs.size()), "1 job", "{n} jobs")}};
    const int visits = bookedVisits();
    const QString also = devices || !jobs.isEmpty() ? tr("This also deletes {devices} and {jobs}. This cannot be undone.", lost)
                                                    : tr("This cannot be undone.");
    const Question question{
        .title = tr("Delete {name}?", {{"name", customer->name}}),
        .message = visits ? trn(visits, "1 booked visit is cancelled.", "{n} booked visits are cancelled.") + ' ' + also : also,
        .confirmLabel = tr("Delete"),
        .destructive = true};
    const std::optional<bool> forgets = co_await showDialog<DeletionDialog>(this, question, !customer->anonymised);
    if (!forgets) co_return;
    if (jobsToDelete().size() > jobs.size()) throw ChangedMeanwhile();  // nobody agreed to lose those
    if (store().deleteCustomer(m_customerId, *forgets))
        close();
    else if (const Customer* kept = store().customer(m_customerId))
        co_await anonymise(reasonToStay(*kept));  // something has come that the books need
}

/// Also those for which somebody else brought a device that is this customer's now.
QList<const Job*> CustomerPage::jobsToDelete() const {
    QList<const Job*> jobs = store().jobsOfCustomer(m_customerId);
    for (const Device* device : store().devicesOf(m_customerId))
        for (const Job* job : store().jobsOfDevice(device->id))
            if (job->customerId != m_customerId) jobs << job;
    return jobs;
}

int CustomerPage::bookedVisits() const {
    const auto isTheirs = [this](const Appointment* visit) { return visit->customerId == m_customerId; };
    return int(std::ranges::count_if(store().upcomingAppointments(DateTime::now()), isTheirs));
}

/// What nobody can settle any more once the name is gone; empty: nothing.
QString CustomerPage::openMatters(const Customer& customer) const {
    int jobs = 0;
    double owed = 0, back = customer.credit;
    for (const Job* job : store().jobsOfCustomer(customer.id)) {
        jobs += ::isOpen(job->status);
        if (store().isUnpaid(*job)) owed += store().balance(*job);
        back += store().owedBack(*job);
    }
    const int visits = bookedVisits();
    QStringList matters;
    if (jobs) matters << trn(jobs, "1 open job", "{n} open jobs");
    if (visits) matters << trn(visits, "1 booked visit", "{n} booked visits");
    if (isOwed(owed)) matters << tr("{amount} to pay", {{"amount", fmtMoney(owed)}});
    if (isOwed(back)) matters << tr("{amount} to give back", {{"amount", fmtMoney(back)}});
    return matters.join(", ");
}

/// What the books need of the customer, though not who it was; empty: nothing.
QString CustomerPage::reasonToStay(const Customer& customer) {
    if (std::ranges::any_of(jobsToDelete(), &Job::keepForBooks))
        return tr(
            "{name} has invoiced or paid jobs, which must stay for the books. Anonymise the customer instead: name and "
            "contact details are removed, the jobs stay.",
            {{"name", customer.name}});
    const auto isRefunded = [&](const Sale& sale) { return sale.customerId == customer.id && !sale.creditNotes.isEmpty(); };
    if (isOwed(customer.credit) || std::ranges::any_of(store().sales(), isRefunded))
        return tr("This customer has credit or refunds and stays for the books.");
    const auto& bought = store().usedDevices();
    const auto isTheirs = [&](const UsedDevice& used) {
        const Device* device = store().device(used.deviceId);
        return used.sellerId == customer.id || (device && device->customerId == customer.id);
    };
    const auto trade = std::ranges::find_if(bought, isTheirs);
    if (trade == bought.end()) return {};
    const Device* device = store().device((*trade).deviceId);
    const TextValues values{{"name", customer.name},
                            {"date", fmtDate((*trade).boughtAt)},
                            {"device", device ? device->title() : tr("Unknown device")}};
    if ((*trade).sellerId == customer.id)
        return tr(
            "{name} sold the shop a used device ({device}, {date}), which must stay for the books. Anonymise the customer "
            "instead: name and contact details are removed, the purchase stays.",
            values);
    return tr(
        "{name} has a device that the shop once bought ({device}, {date}), which must stay for the books. Anonymise the "
        "customer instead: name and contact details are removed, the device stays.",
        values);
}

Task<> CustomerPage::anonymise(QString reason) {
    const Customer& customer = *store().customer(m_customerId);
    if (customer.anonymised) co_return snack(this, tr("This customer is already anonymised and stays for the books."));
    const QString open = openMatters(customer);
    const Question question{.title = tr("Keep for the books?"),
                            .message = open.isEmpty() ? reason : reason + "\n\n" + tr("Still open: {list}.", {{"list", open}}),
                            .confirmLabel = tr("Anonymise"),
                            .destructive = true};
    if (co_await confirm(this, question)) store().anonymiseCustomer(m_customerId);
}

}  // namespace

Task<> openCustomer(Caller from, QString customerId) { co_await pushPage<CustomerPage>(from, customerId); }

}  // namespace ui
