#pragma once
#include "models/customer_search.h"
#include "models/job.h"

namespace ui {

/// Finds jobs by their own texts, their device's and their customer's. The jobs that it gives stay
/// as they are until the next follow().
class JobSearch {
public:
    /// What is searched of a job and of its customer, beside the phone number.
    JobSearch(RecordSearch<Job>::Texts job, RecordSearch<Customer>::Texts customer);

    /// Takes over what changed in the shop; false when nothing did.
    bool follow();
    const QList<const Job*>& all() const { return m_byUpdated; }  ///< last changed first
    QList<const Job*> find(const QString& typed);                 ///< in the same order; all of them for a blank text

private:
    /// Where a job's customer and device stand in the shop's lists; -1: nowhere.
    struct Owners {
        int customer, device;
    };
    void findOwners(bool moved);

    RecordSearch<Job> m_jobs;
    CustomerSearch m_customers;
    RecordSearch<Device> m_devices;
    QHash<QString, int> m_customerPlaces, m_devicePlaces;
    std::vector<Owners> m_owners;  ///< by the job's place
    QList<const Job*> m_byUpdated;
    QList<int> m_places;  ///< of these jobs in the shop's list
};

}  // namespace ui
