#pragma once
#include "models/format.h"
#include "support/check_in_fixture.h"
#include "support/desk_fixture.h"
#include "support/sample_records.h"
#include "ui/billing/billing.h"
#include "ui/pages.h"
#include "ui/shared/common.h"

/// A Danish shop with half kroner as its smallest coin, and a phone of Anna's to bill.
class BillingTest : public DeskTest {
protected:
    BillingTest() {
        ui::setFriendlyError([](const std::exception_ptr& error) { return ui::friendlyError(error); });
        store->updateSettings([](AppSettings& s) {
            s.businessName = "Fixit";
            s.address = "Havnegade 12";
            s.city = "8000 Aarhus C";
            s.phone = "70 12 34 56";
            s.email = "hej@fixit.example";
            s.paymentInfo = "Reg. 1234, konto 12345678";
            useKroner(s);
            s.pricesIncludeTax = false;
            s.cashRounding = 0.5;
        });
        addAnna(*store);
        addAnnasPhone(*store, "Fairwind", "Pocket 5");
    }
    /// A job with one line; its price is without tax.
    QString addJob(double price, JobStatus status = JobStatus::ready) { return addRepair(*store, status, price); }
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
