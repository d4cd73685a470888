#pragma once
#include "support/desk_fixture.h"
#include "support/sample_records.h"
#include "ui/pages.h"

/// A shop with three customers and what they brought in.
class CustomersTest : public DeskTest {
protected:
    CustomersTest() {
        setNow(DateTime::local(2026, 1, 10, 11));
        store->updateSettings([](AppSettings& s) {
            useKroner(s);
            s.pricesIncludeTax = true;
            s.paymentInfo = "Reg. 1234, konto 12345678";
        });
        store->addCustomers({{.id = "clara",
                              .name = "clara Holm",
                              .phone = "+45 20 30 40 50",
                              .address = "Ålegade 3",
                              .createdAt = DateTime::local(2025, 3, 1)},
                             {.id = "fixit",
                              .kind = CustomerKind::business,
                              .name = "Fixit ApS",
                              .contactPerson = "Bo Lund",
                              .registrationNo = "DK 12 34 56 78",
                              .email = "Bo@fixit.example",
                              .address = "Havnegade 1"},
                             {.id = "anna", .name = "Anna Berg", .phone = "70 12 34 56", .notes = "Rings first"}});
        add("phone", "anna", DeviceType::phone, "Fairwind", "Pocket 5", 1);
        add("laptop", "fixit", DeviceType::laptop, "Nordlys", "Book 14", 2);
        add("camera", "nobody", DeviceType::camera, "Optia", "Z1", 3);
    }
    void add(const QString& id, const QString& owner, DeviceType type, const QString& brand, const QString& model, int day) {
        store->upsertDevice({.id = id,
                             .customerId = owner,
                             .type = type,
                             .brand = brand,
                             .model = model,
                             .os = DeviceOs::other,
                             .osVersion = "7.2",
                             .createdAt = DateTime::local(2026, 1, day)});
    }
    /// A job on the business's laptop; its price is with tax.
    QString addJob(double price = 0, const std::function<void(Job&)>& edit = {}) {
        const QString id = store->createJob("fixit", "laptop", "Does not start").id;
        if (price > 0) store->addLine(id, {.description = "Repair", .qty = 1, .unitPrice = price});
        if (price > 0) store->setStatus(id, JobStatus::ready);
        if (edit) store->editJob(id, edit);
        return id;
    }
};
