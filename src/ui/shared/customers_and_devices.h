#pragma once
#include "models/customer_search.h"
#include "models/job.h"
#include "ui/kit/kit.h"
#include "ui/shared/kept.h"

/// How screens show, find and suggest customers and devices.
namespace ui {

// Names of icons.
QString iconOf(CustomerKind kind);
QString iconOf(DeviceType type);

/// Private or business.
View kindChoice(CustomerKind kind, Handler<CustomerKind> onChanged);

/// What stands in place of a customer where a job has none.
QString nobodyOf(const Job& job);
/// Phone and e-mail, what there is of them.
QString contactLine(const Customer& customer);
/// A customer among others to choose from.
View customerRow(const Customer& customer, View trailing, Action onClick = {});
/// Finds customers at every keystroke, for a form that asks for one. Who was anonymised is a new customer the next time.
class CustomerFinder {
public:
    /// The first ones by name whose name, e-mail, contact person or phone holds the query; none for a blank one.
    QList<const Customer*> find(const QString& query, int limit = 6, Spelling spelling = Spelling::Any);
    /// The same, but for a blank query the first of all.
    QList<const Customer*> findOrList(const QString& query, int limit, Spelling spelling = Spelling::Any);
    static auto readAhead(std::shared_ptr<const ShopData> shop) { return Kept<Index>::readAhead(shop); }

private:
    struct Index : CustomerSearch {
        Index() : CustomerSearch([](const Customer& who) { return QStringList{who.name, who.email, who.contactPerson}; }) {}
        void follow(const ShopData& shop) { CustomerSearch::follow(shop.customers); }
    };
    const Kept<Index> m_search;
};

/// The device's numbers for a search. Many a one was typed in groups, and is scanned without them.
QStringList searchedNumbers(const Device& device);
/// Invoices go on saying them. Many a one was corrected because it is another device's.
QStringList formerNumbers(const Device& device);

/// Finds devices by what they are, their numbers and their owner.
class DeviceSearch {
public:
    void follow(const ShopData& shop);
    /// Their places in the shop's list: newest first, below what is spelled so; all for a blank text.
    std::vector<int> find(const QString& typed);

private:
    RecordSearch<Device> m_devices{
        [](const Device& device) {
            return QStringList{device.brand, device.model, device.assetTag, device.osVersion} + searchedNumbers(device);
        },
        formerNumbers};
    RecordSearch<Customer> m_owners{[](const Customer& customer) { return QStringList{customer.name}; }};
    OwnerPlaces<Device, Customer> m_ownerOf{&Device::customerId};
    SortedPlaces<Device, DateTime, std::greater<>> m_newestFirst{&Device::createdAt};
};

/// Whether the shop has one of them for sale.
bool isAnyForSale(const QList<const Device*>& devices);
/// How a device is named in a list: where another one there has its title, the end of its serial number tells which it is.
QString titleAmong(const Device& device, const QList<const Device*>& listed);

/// Asks for one of the shop's customers, or a new one; gives the id.
Task<std::optional<QString>> pickCustomer(Caller from, QString title = {});
/// Where the parcel with a job's device goes.
Task<> changeReturnAddress(Caller from, QString jobId);
/// Offers the customer's address where it changed since the check-in. Only its sender knows whether the parcel goes there.
View newReturnAddress(const Job& job);

}  // namespace ui
