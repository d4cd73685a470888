#pragma once
#include "models/customer_search.h"
#include "models/data_file.h"

namespace ui {

/// Finds jobs by their own texts, their device's and their customer's. The jobs that it gives stay
/// as they are until the next follow().
class JobSearch {
public:
    /// What is searched of a job and of its customer, beside the phone number.
    JobSearch(RecordSearch<Job>::Texts job, RecordSearch<Customer>::Texts customer);

    void follow(const ShopData& shop);             ///< takes over what changed
    QList<const Job*> find(const QString& typed);  ///< last changed first, below what is spelled so; all for a blank text
    /// Whether a job that was found last is of the device at this place of the shop's list.
    bool namesDevice(int place) const { return m_isNamed[size_t(place)]; }

private:
    RecordSearch<Job> m_jobs;
    CustomerSearch m_customers;
    RecordSearch<Device> m_devices;
    OwnerPlaces<Job, Customer> m_customerOf{&Job::customerId};
    OwnerPlaces<Job, Device> m_deviceOf{&Job::deviceId};
    std::vector<bool> m_isNamed;
    SortedPlaces<Job, DateTime, std::greater<>> m_order{&Job::updatedAt};
};

}  // namespace ui
