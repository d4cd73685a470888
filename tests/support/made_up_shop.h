#pragma once
#include <random>

#include "models/checklists.h"
#include "models/data_file.h"

using std::chrono::days;

/// How many records a made-up shop has. The defaults give a data file of about 100 MB.
struct ShopSize {
    int jobs = 20'000, customers = 8'000, devices = 10'000, sales = 15'000;
    int years = 5;
    bool thorough = false;  ///< each job has an answered checklist, three photos and both signatures

    /// Of a busy shop, with 60 jobs a day.
    static ShopSize after(int years) {
        const int days = 365 * years;
        return {.jobs = 60 * days,
                .customers = 20 * days,
                .devices = 30 * days,
                .sales = 40 * days,
                .years = years,
                .thorough = true};
    }
};

/// A shop with years of believable work behind it, the same on every run. Ids are
/// "job0", "customer0", "device0", "item0" and so on.
class MadeUpShop {
public:
    explicit MadeUpShop(ShopSize size = {}) : m_size(size) {}

    ShopData build() {
        ShopData shop;
        shop.settings.businessName = "Made Up Repairs";
        shop.settings.technicians = m_people;
        shop.settings.setupDone = true;
        for (int i = 0; i < m_items.size(); ++i) shop.items.append(item(i));
        for (int i = 0; i < m_size.customers; ++i) shop.customers.append(customer(i));
        for (int i = 0; i < m_size.devices; ++i) shop.devices.append(device(i));
        for (int i = 0; i < m_size.jobs; ++i) shop.jobs.append(job(i));
        for (int i = 0; i < m_size.sales; ++i) shop.sales.append(sale(i));
        return shop;
    }

private:
    int below(int n) { return int(m_random() % unsigned(n)); }
    bool oneIn(int n) { return below(n) == 0; }
    const QString& oneOf(const QStringList& texts) { return texts[below(int(texts.size()))]; }
    QString idOf(const char* kind, int count) { return kind + QString::number(below(std::max(count, 1))); }
    static DeviceType typeOf(int device) { return DeviceType(device % 4); }
    /// The i-th of n moments spread over the shop's years.
    DateTime moment(int i, int n) const {
        const DateTime::Duration open = days(365 * m_size.years);
        return m_opened + open / std::max(n, 1) * i + std::chrono::milliseconds(i % 997);
    }

    PriceItem item(int i) {
        return {
            .id = "item" + QString::number(i), .name = m_items[i], .price = 20.0 + i * 15, .cost = 8.0 + i * 6, .stock = i * 3};
    }
    Customer customer(int i) {
        const QString first = oneOf(m_firstNames), last = oneOf(m_lastNames);
        return {.id = "customer" + QString::number(i),
                .kind = oneIn(8) ? CustomerKind::business : CustomerKind::private_,
                .name = first + ' ' + last,
                .email = first.toLower() + QString::number(i) + "@example.com",
                .phone = "+45 " + QString::number(10'000'000 + below(89'999'999)),
                .address = last + "vej " + QString::number(1 + below(200)) + "\n2200 København N",
                .createdAt = moment(i, m_size.customers)};
    }
    Device device(int i) {
        return {.id = "device" + QString::number(i),
                .customerId = idOf("customer", m_size.customers),
                .type = typeOf(i),
                .brand = oneOf(m_brands),
                .model = oneOf(m_models) + ' ' + QString::number(below(16)),
                .serial = QString::number(350'000'000'000'000 + m_random()),
                .createdAt = moment(i, m_size.devices)};
    }
    LineItem line() {
        const int i = below(int(m_items.size()));
        return {.description = m_items[i],
                .qty = 1,
                .unitPrice = 20.0 + i * 15,
                .isPart = i % 3 != 0,
                .itemId = "item" + QString::number(i),
                .unitCost = 8.0 + i * 6};
    }

    Job job(int i) {
        const DateTime at = moment(i, m_size.jobs);
        const bool closed = i < m_size.jobs - std::min(m_size.jobs * 3 / 100, 300);
        const int device = below(std::max(m_size.devices, 1));
        Job job{.id = "job" + QString::number(i),
                .number = QString("TL-%1-%2").arg(at.year()).arg(i, 4, 10, QChar('0')),
                .customerId = idOf("customer", m_size.customers),
                .deviceId = "device" + QString::number(device),
                .technician = oneOf(m_people),
                .status = closed ? JobStatus::collected : JobStatus(below(6)),
                .problem = oneOf(m_problems),
                .findings = oneOf(m_findings),
                .repairTitle = oneOf(m_items),
                .approved = true,
                .createdAt = at,
                .updatedAt = at + days(3)};
        job.promisedAt = at + days(2);
        job.intakeTerms = AppSettings::defaultIntakeTerms().mid(0, 1);
        job.lineItems = {line(), line()};
        if (closed) {
            job.invoiceNumber = QString("INV-%1-%2").arg(at.year()).arg(i, 4, 10, QChar('0'));
            job.invoiceDate = job.completedAt = at + days(3);
            job.payments = {{.id = "payment" + QString::number(i),
                             .at = at + days(3),
                             .amount = job.lineSum(),
                             .method = oneOf(AppSettings::defaultPaymentMethods())}};
        }
        for (const char* text : {"Checked in", "Quote approved", "Ready to collect"})
            job.notes << NoteEntry{.at = at + days(job.notes.size()), .author = job.technician, .text = text, .system = true};
        job.checks = checklistFor(typeOf(device));
        if (m_size.thorough)
            document(job);
        else if (oneIn(4))
            for (CheckResult& check : job.checks) check.status = CheckStatus(below(4));
        return job;
    }
    void document(Job& job) {
        for (CheckResult& check : job.checks) {  // a fault or two, all else is fine
            check.status = oneIn(int(job.checks.size())) ? CheckStatus(1 + below(3)) : CheckStatus::pass;
            if (check.label.contains("record") && oneIn(2)) check.detail = QString::number(80 + below(20)) + " %";
        }
        for (const char* caption : {"Front", "Back", ""})
            job.photos << JobPhoto{.file = mediaName(job.id, "jpg"), .caption = caption, .at = job.createdAt};
        job.intakeSignature = mediaName(job.id + "_sig", "png");
        job.intakeSignedAt = job.createdAt;
        if (!job.completedAt) return;
        job.collectionSignature = mediaName(job.id + "_sig", "png");
        job.collectionSignedAt = job.completedAt;
    }
    /// As long as the store's own.
    QString mediaName(const QString& kind, const char* extension) {
        return QString("%1_%2%3.%4").arg(kind).arg(100'000'000 + below(899'999'999)).arg(100'000'000 + m_media++).arg(extension);
    }

    Sale sale(int i) {
        const DateTime at = moment(i, m_size.sales);
        return {.id = "sale" + QString::number(i),
                .number = QString("R-%1-%2").arg(at.year()).arg(i, 5, 10, QChar('0')),
                .at = at,
                .lines = {line()},
                .method = oneOf(AppSettings::defaultPaymentMethods()),
                .seller = oneOf(m_people),
                .taxRate = 25};
    }

    const ShopSize m_size;
    std::minstd_rand m_random{1};
    int m_media = 0;  ///< files that were named
    const DateTime m_opened = DateTime::local(2021, 1, 4, 9);
    const QStringList m_people{"Mia", "Jonas", "Sofie"};
    const QStringList m_firstNames{"Anna", "Bo", "Clara", "Emil", "Freja", "Jens", "Karen", "Øjvind"};
    const QStringList m_lastNames{"Holm", "Lund", "Berg", "Skov", "Møller", "Kær", "Dahl"};
    const QStringList m_brands{"Apple", "Samsung", "Lenovo", "HP", "Sony"};
    const QStringList m_models{"Pro", "Air", "Plus", "Note", "Book"};
    const QStringList m_items{"Display",  "Battery",  "Diagnosis",  "Charging port",
                              "SSD 1 TB", "Cleaning", "Back glass", "Keyboard"};
    const QStringList m_problems{"Screen is cracked after a fall, touch works in places", "Doesn't charge",
                                 "Gets hot and shuts down during games", "Coffee was spilled on the keyboard"};
    const QStringList m_findings{"", "Port is worn, replaced and tested", "Board shows corrosion around the charging chip"};
};
