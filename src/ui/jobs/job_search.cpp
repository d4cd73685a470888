#include "ui/jobs/job_search.h"

#include <numeric>

#include "models/format.h"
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

QList<const Job*> JobSearch::find(const QString& typed) const {
    const QString query = plainLetters(typed.trimmed());
    if (query.isEmpty()) return m_byUpdated;

    const bool isPhone = phoneMatches(query, query);  // with enough digits for one
    QSet<QString> customers, devices;
    for (int i = 0; i < m_customers.records().size(); ++i) {
        const Customer& customer = m_customers.records().at(i);
        if (m_customers.matches(i, query) || (isPhone && phoneMatches(customer.phone, query))) customers << customer.id;
    }
    for (int i = 0; i < m_devices.records().size(); ++i)
        if (m_devices.matches(i, query)) devices << m_devices.records().at(i).id;

    QList<const Job*> found;
    for (int i = 0; i < m_byUpdated.size(); ++i) {
        const Job* job = m_byUpdated[i];
        if (m_jobs.matches(m_places[i], query) || customers.contains(job->customerId) || devices.contains(job->deviceId))
            found << job;
    }
    return found;
}

}  // namespace ui
