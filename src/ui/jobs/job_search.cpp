#include "ui/jobs/job_search.h"

#include "ui/shared/shop.h"

namespace ui {

JobSearch::JobSearch(RecordSearch<Job>::Texts job, RecordSearch<Customer>::Texts customer)
    : m_jobs(std::move(job)),
      m_customers(std::move(customer)),
      m_devices([](const Device& device) { return QStringList{device.title(), device.serial, device.assetTag}; }) {
    follow();
}

bool JobSearch::follow() {
    const bool people = m_customers.follow(store().customers()), things = m_devices.follow(store().devices());
    if (people) m_customerPlaces = placesById(m_customers.records());
    if (things) m_devicePlaces = placesById(m_devices.records());
    findOwners(people || things);
    if (!m_jobs.follow(store().jobs())) return people || things;

    const Records<Job>& jobs = m_jobs.records();
    std::vector<std::pair<DateTime, int>> order;
    order.reserve(size_t(jobs.size()));
    for (int i = 0; i < jobs.size(); ++i) order.emplace_back(jobs.at(i).updatedAt, i);
    std::ranges::stable_sort(order, std::greater<>(), [](const auto& entry) { return entry.first; });
    m_byUpdated.clear();
    m_places.clear();
    for (const auto& [at, place] : order) {
        m_byUpdated << &jobs.at(place);
        m_places << place;
    }
    return true;
}

/// Of jobs that changed since the last time, or of all.
void JobSearch::findOwners(bool moved) {
    const Records<Job>&jobs = store().jobs(), &before = m_jobs.records();
    m_owners.resize(size_t(jobs.size()));
    for (int i = 0; i < jobs.size(); ++i)
        if (const Job& job = jobs.at(i); moved || i >= before.size() || &job != &before.at(i))
            m_owners[size_t(i)] = {m_customerPlaces.value(job.customerId, -1), m_devicePlaces.value(job.deviceId, -1)};
}

QList<const Job*> JobSearch::find(const QString& typed) {
    m_jobs.lookFor(typed);
    if (m_jobs.words() == 0) return m_byUpdated;
    m_customers.lookFor(typed);
    m_devices.lookFor(typed);
    const auto occurs = [this](int place, int word) {
        const auto [customer, device] = m_owners[size_t(place)];
        return m_jobs.matches(place, word) || (customer >= 0 && m_customers.matches(customer, word)) ||
               (device >= 0 && m_devices.matches(device, word));
    };

    QList<const Job*> found;
    for (int i = 0; i < m_byUpdated.size(); ++i)
        if (allWords(m_jobs.words(), [&](int word) { return occurs(m_places[i], word); })) found << m_byUpdated[i];
    return found;
}

}  // namespace ui
