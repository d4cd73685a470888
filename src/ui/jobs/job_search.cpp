#include "ui/jobs/job_search.h"

#include "ui/shared/customers_and_devices.h"

namespace ui {

JobSearch::JobSearch(RecordSearch<Job>::Texts job, RecordSearch<Customer>::Texts customer)
    : m_jobs(std::move(job)),
      m_customers(std::move(customer)),
      m_devices([](const Device& device) { return QStringList{device.title(), device.assetTag} + searchedNumbers(device); },
                formerNumbers) {}

void JobSearch::follow(const ShopData& shop) {
    m_jobs.follow(shop.jobs);
    m_customers.follow(shop.customers);
    m_devices.follow(shop.devices);
    m_customerOf.follow(shop.jobs, shop.customers);
    m_deviceOf.follow(shop.jobs, shop.devices);
    m_order.of(shop.jobs);
}

QList<const Job*> JobSearch::find(const QString& typed) {
    m_jobs.lookFor(typed);
    m_customers.lookFor(typed);
    m_devices.lookFor(typed);
    const auto matches = [this](int place, Spelling spelling) {
        const int customer = m_customerOf[place], device = m_deviceOf[place];
        return allWords(m_jobs.words(), [&](int word) {
            return m_jobs.matches(place, word, spelling) || (customer >= 0 && m_customers.matches(customer, word, spelling)) ||
                   (device >= 0 && m_devices.matches(device, word, spelling));
        });
    };

    QList<const Job*> found;
    m_isNamed.assign(size_t(m_devices.records().size()), false);
    for (const int place : foundAt(m_order.of(m_jobs.records()), matches)) {
        found << &m_jobs.records().at(place);
        if (const int device = m_deviceOf[place]; device >= 0) m_isNamed[size_t(device)] = true;
    }
    return found;
}

}  // namespace ui
