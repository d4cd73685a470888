#include <QRegularExpression>
#include <QSet>

#include "l10n/l10n.h"
#include "models/money.h"
#include "models/record_lists.h"
#include "store/app_store.h"
#include "util/numbers.h"

namespace {

constexpr int kTellingDigits = 6;

QString nameKey(const QString& name) { return name.simplified().toLower(); }
QString mailKey(const QString& email) { return email.trimmed().toLower(); }

/// A customer's jobs: those in their name and those on their devices.
std::function<bool(const Job&)> belongsTo(const AppStore& store, const QString& customerId) {
    QSet<QString> deviceIds;
    for (const Device* device : store.devicesOf(customerId)) deviceIds << device->id;
    return [=](const Job& job) { return job.customerId == customerId || deviceIds.contains(job.deviceId); };
}

/// The books of the trade in used devices name who sold which.
bool tradedIn(const Records<UsedDevice>& used, const std::function<bool(const UsedDevice&)>& chosen) {
    return std::any_of(used.begin(), used.end(), chosen);
}

bool booksNeedAny(const Records<Job>& jobs, const std::function<bool(const Job&)>& chosen) {
    return std::any_of(jobs.begin(), jobs.end(), [&](const Job& job) { return job.keepForBooks() && chosen(job); });
}

}  // namespace

void AppStore::upsertCustomer(Customer customer) {
    // A dialog may have been open while a payment moved these.
    if (const Customer* stored = this->customer(customer.id)) {
        customer.credit = stored->credit;
        customer.points = stored->points;
        if (stored->anonymised && !customer.anonymised) throw ChangedMeanwhile();  // it would bring the name back
        customer.anonymised = stored->anonymised;
    }
    m_data.customers.put(customer);
    changed();
}

void AppStore::upsertDevice(const Device& device) {
    m_data.devices.put(device);
    changed();
}

void AppStore::addCustomers(const QList<Customer>& customers) {
    for (const Customer& customer : customers) m_data.customers.append(customer);
    changed();
}

void AppStore::undoImport(const QList<Customer>& imported) {
    QSet<QString> named;
    const auto note = [&](const auto& records) {
        for (const auto& record : records) named << record.customerId;
    };
    note(devices());
    note(jobs());
    note(sales());
    note(appointments());
    note(invoices());
    for (const UsedDevice& used : usedDevices()) named << used.sellerId;
    removeUnchanged(m_data.customers, imported, [&](const Customer& customer) { return !named.contains(customer.id); });
    changed();
}

bool AppStore::deleteCustomer(QString customerId) {
    const Customer* customer = this->customer(customerId);
    if (!customer || isOwed(customer->credit)) return false;
    const auto theirs = belongsTo(*this, customerId);
    const auto isCredited = [&](const Sale& sale) { return sale.customerId == customerId && !sale.creditNotes.isEmpty(); };
    const auto isSeller = [&](const UsedDevice& used) {
        const Device* device = this->device(used.deviceId);
        return used.sellerId == customerId || (device && device->customerId == customerId);
    };
    if (tradedIn(usedDevices(), isSeller)) return false;
    if (booksNeedAny(jobs(), theirs) || std::any_of(sales().begin(), sales().end(), isCredited)) return false;

    require(Permission::delete_);
    log(tr("Customer {name} deleted", {{"name", customer->name}}));
    removeJobs(theirs);
    m_data.devices.removeIf([&](const Device& device) { return device.customerId == customerId; });
    m_data.customers.remove(customerId);
    changed();
    return true;
}

void AppStore::anonymiseCustomer(const QString& customerId) {
    Customer* customer = m_data.customers.edit(customerId);
    if (!customer) return;
    require(Permission::delete_);
    const QStringList names{customer->name, customer->contactPerson};
    customer->name = tr("Deleted customer");
    for (QString Customer::*field :
         {&Customer::contactPerson, &Customer::email, &Customer::phone, &Customer::address, &Customer::notes})
        (customer->*field).clear();
    if (customer->kind == CustomerKind::private_) {
        customer->registrationNo.clear();
        customer->ean.clear();
    }
    customer->anonymised = true;
    forgetPerson(customerId, names);
    log(tr("Customer anonymised"));
    changed();
}

void AppStore::forgetPerson(const QString& customerId, const QStringList& names) {
    const Customer* customer = this->customer(customerId);
    if (!customer) return;
    const auto theirs = belongsTo(*this, customerId);
    QSet<QString> jobIds;
    for (const Job* stored : recordsWhere(jobs(), theirs)) {
        jobIds << stored->id;
        Job& job = *m_data.jobs.edit(stored->id);
        job.photos.clear();
        for (QString Job::*field :
             {&Job::intakeSignature, &Job::collectionSignature, &Job::unlockCode, &Job::unlockPattern, &Job::returnAddress})
            (job.*field).clear();
    }
    // Handled long ago, maybe for a job that was deleted since; who waits at the counter may be somebody else.
    const auto isTheirs = [&](const SelfCheckIn& checkIn) {
        return jobIds.contains(checkIn.jobId) || (!checkIn.isWaiting() && names.contains(checkIn.name));
    };
    for (const SelfCheckIn* stored : recordsWhere(selfCheckIns(), isTheirs)) {
        SelfCheckIn& checkIn = *m_data.selfCheckIns.edit(stored->id);
        checkIn.name = customer->name;
        checkIn.phone.clear();
        checkIn.email.clear();
    }
    for (const QString& name : names) forgetName(name, customer->name);
}

/// In the texts of the log and of booked visits. A customer may have the name of somebody who works here.
void AppStore::forgetName(const QString& name, const QString& substitute) {
    if (name.trimmed().isEmpty() || settings().technicians.contains(name.simplified())) return;
    const QString words = QRegularExpression::escape(name.simplified()).replace("\\ ", "\\s+");
    const QRegularExpression written("(?<!\\w)" + words + "(?!\\w)",
                                     QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    for (int i = 0; i < activity().size(); ++i)
        if (activity().at(i).text.contains(written)) m_data.activity.editAt(i).text.replace(written, substitute);
    for (int i = 0; i < appointments().size(); ++i)
        if (appointments().at(i).reason.contains(written)) m_data.appointments.editAt(i).reason.replace(written, substitute);
}

bool AppStore::deleteDevice(const QString& deviceId) {
    const Device* device = this->device(deviceId);
    const auto onIt = [=](const Job& job) { return job.deviceId == deviceId; };
    const auto isIt = [&](const UsedDevice& used) { return used.deviceId == deviceId; };
    if (!device || booksNeedAny(jobs(), onIt) || tradedIn(usedDevices(), isIt)) return false;
    require(Permission::delete_);
    log(tr("Device {name} deleted", {{"name", device->title()}}));
    removeJobs(onIt);
    m_data.devices.remove(deviceId);
    changed();
    return true;
}

QList<const Customer*> AppStore::customersSorted() const {
    return sortedBy(allOf(customers()), [](const Customer& customer) { return customer.name.toLower(); });
}

QList<const Device*> AppStore::devicesOf(const QString& customerId) const {
    return newestFirst(m_devicesByCustomer.of(customerId, devices()), &Device::createdAt);
}

QList<const Job*> AppStore::jobsOfCustomer(const QString& customerId) const {
    return newestFirst(m_jobsByCustomer.of(customerId, jobs()), &Job::createdAt);
}

QList<const Job*> AppStore::jobsOfDevice(const QString& deviceId) const {
    return newestFirst(m_jobsByDevice.of(deviceId, jobs()), &Job::createdAt);
}

QList<const Customer*> AppStore::similarCustomers(const Customer& customer) const {
    const QString mail = mailKey(customer.email), phone = phoneKey(customer.phone), name = nameKey(customer.name);
    return recordsWhere(customers(), [&](const Customer& other) {
        if (other.id == customer.id) return false;
        return (!mail.isEmpty() && mailKey(other.email) == mail) ||
               (phone.size() >= kTellingDigits && phoneKey(other.phone) == phone) ||
               (!name.isEmpty() && nameKey(other.name) == name);
    });
}

QString AppStore::phoneKey(const QString& phone) { return digitsOf(phone).right(8); }
