#include "billing_fixture.h"
#include "models/money.h"
#include "reports/job_documents.h"
#include "support/pictures.h"
#include "ui/customers/combined_invoice.h"

using namespace ui;

namespace {

/// Twenty tablets that are billed together, collected one by one, and billed anew.
class School : public BillingTest {
protected:
    School() {
        store->upsertCustomer({.id = "school",
                               .kind = CustomerKind::business,
                               .name = "Skovskolen",
                               .registrationNo = "12345678",
                               .address = "Skovvej 1\n8000 Aarhus"});
        for (int i = 0; i < 20; ++i) {
            const QString tablet = QString("tablet %1").arg(i);
            store->upsertDevice({.id = tablet, .customerId = "school", .type = DeviceType::tablet, .model = tablet});
            jobs << store->createJob("school", tablet, "Cracked").id;
            store->addLine(jobs.last(), {.description = "Display", .qty = 1, .unitPrice = 80});
            store->setStatus(jobs.last(), JobStatus::ready);
        }
        showDesk();
    }
    const CombinedInvoice& invoice() const { return store->invoices().at(store->invoices().size() - 1); }

    QStringList jobs;
};

TEST_F(School, IsBilledOnceForTwentyTabletsAndAnewWhenItAsks) {
    start(showCombinedInvoiceDialog(&desk, "school"));
    EXPECT_TRUE(
        shows("An invoice for several jobs has no e-invoice (OIOUBL). If the customer needs one, bill each job by itself."));
    drive::pictures(desk, "school_invoice");
    click("Issue invoice");
    EXPECT_EQ(store->invoiceTotal(invoice()), 2000);
    EXPECT_EQ(printer.asked.size(), 1);

    start(showCollectPage(&desk, jobs[0]));
    EXPECT_FALSE(drive::isOn(desk, "Print the invoice")) << "it would come out twenty times";
    click("Back");
    for (const QString& id : jobs) store->handOver(id);

    // Only now the school tells its order number.
    passTime(std::chrono::hours(24));
    TabWindow tab(jobs[3]);
    drive::show(tab);
    drive::type(tab, "Customer's order number (optional)", "PO 7");
    drive::pictures(tab, "school_order_number");
    for (const QString& id : jobs) {
        const JobRecords billed = JobRecords::of(*store, job(id)).asBilled(invoice().number, invoice().date);
        ASSERT_EQ(billed.job.customerRef, "PO 7");
    }

    start([](QWidget* from, QString id) -> Task<> { co_await showCreditNoteSheet(from, {.jobId = id}); }(&desk, jobs[0]));
    EXPECT_TRUE(shows("This job's share"));
    EXPECT_FALSE(shows("Whole invoice"));
    EXPECT_TRUE(shows("Credit 100,00 kr."));
    drive::pictures(desk, "school_share");
    click("Cancel");

    // It wants another invoice after all, and one for all.
    EXPECT_EQ(combinedInvoiceOffer("school"), "");
    for (const QString& id : jobs)
        store->creditJob(id, {.quantities = {{0, 1}}, .reason = "Another order number", .settlement = Settlement::credit});
    EXPECT_EQ(combinedInvoiceOffer("school"), "One invoice for several jobs");
    start(showCombinedInvoiceDialog(&desk, "school"));
    click("Credited");
    click("Issue invoice");
    EXPECT_EQ(invoice().jobIds.size(), 20);
    EXPECT_EQ(store->invoiceBalance(invoice()), 2000);
}

}  // namespace
