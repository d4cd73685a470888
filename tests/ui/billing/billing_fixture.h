#pragma once
#include "models/format.h"
#include "support/check_in_fixture.h"
#include "support/desk_fixture.h"
#include "ui/billing/billing.h"
#include "ui/pages.h"

/// A Danish shop with half kroner as its smallest coin, and a phone of Anna's to bill.
class BillingTest : public DeskTest {
protected:
    BillingTest() {
        store->updateSettings([](AppSettings& s) {
            s.businessName = "Fixit";
            s.address = "Havnegade 12";
            s.city = "8000 Aarhus C";
            s.phone = "70 12 34 56";
            s.email = "hej@fixit.example";
            s.countryCode = "DK";
            s.currency = "DKK";
            s.currencySymbol = "kr.";
            s.taxRate = 25;
            s.pricesIncludeTax = false;
            s.cashRounding = 0.5;
        });
        store->upsertCustomer({.id = "anna", .name = "Anna Berg", .email = "anna@example.com", .phone = "20 30 40 50"});
        store->upsertDevice(
            {.id = "phone", .customerId = "anna", .type = DeviceType::phone, .brand = "Fairwind", .model = "Pocket 5"});
    }
    /// A job with one line; its price is without tax.
    QString addJob(double price, JobStatus status = JobStatus::ready) {
        const QString id = store->createJob("anna", "phone", "Cracked screen").id;
        if (price > 0) store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = price});
        if (status != JobStatus::intake) store->setStatus(id, status);
        return id;
    }
    const Job& job(const QString& id) const { return *store->job(id); }
    double due(const QString& id) const { return job(id).balance(store->settings()); }

    /// Gives the job's quote as the repair form; `given` tells whether it was.
    ui::Task<> giveForm(QString id) { given = co_await ui::giveRepairForm(&desk, id); }

    Printer printer;
    bool given = false;
};

/// What a PC that joined a shop knows of its main computer.
struct Member : MemberClient {
    QString nextTempNumber() override { return QString("T-%1").arg(++numbers); }
    bool mainReachable() const override { return reachable; }
    int numbers = 0;
    bool reachable = false;
};

/// The job page's money tab alone.
class TabWindow : public ui::Screen {
public:
    explicit TabWindow(QString jobId) : m_jobId(std::move(jobId)) {}

protected:
    ui::View build() override { return ui::moneyTab(m_jobId); }

private:
    const QString m_jobId;
};
