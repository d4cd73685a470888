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
    QList<const Job*> find(const QString& typed);  ///< last changed first; all jobs for a blank text

private:
    RecordSearch<Job> m_jobs;
    CustomerSearch m_customers;
    RecordSearch<Device> m_devices;
    OwnerPlaces<Job, Customer> m_customerOf{&Job::customerId};
    OwnerPlaces<Job, Device> m_deviceOf{&Job::deviceId};
    SortedPlaces<Job, DateTime, std::greater<>> m_order{&Job::updatedAt};
};

}  // namespace ui
