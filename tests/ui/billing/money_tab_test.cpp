#include "billing_fixture.h"
#include "reports/report_service.h"
#include "ui/pages.h"

using namespace ui;

namespace {

class MoneyTab : public BillingTest {
protected:
    MoneyTab() { showDesk({1280, 1000}); }
    /// The same sums stand on the screen and in the books.
    void expectMoney(const QString& id, double total, double credited, double paid, double left) {
        const auto figure = [&](const char* name, double amount) { return shows(QString(name) + ' ' + fmtMoney(amount)); };
        EXPECT_TRUE(figure("Total", total)) << total;
        EXPECT_EQ(figure("Credited", credited), credited > 0) << credited;
        EXPECT_TRUE(figure("Paid", paid)) << paid;
        EXPECT_TRUE(figure("Due", left)) << left;
        const Job& now = job(id);
        EXPECT_EQ(fmtMoney(now.totals(store->settings()).gross), fmtMoney(total));
        EXPECT_EQ(fmtMoney(now.creditedOnCurrentInvoice()), fmtMoney(credited));
        EXPECT_EQ(fmtMoney(now.paid() - now.refunded() - now.movedToCredit()), fmtMoney(paid));
        EXPECT_EQ(fmtMoney(now.balance(store->settings())), fmtMoney(left));
    }
};

TEST_F(MoneyTab, aJobFromCheckInToItsCreditNote) {
    const auto flow = startNewJob(&desk, "anna", "phone");
    drive::settle();
    type("In the customer's words", "Cracked screen");
    click("Save without signature");
    ASSERT_TRUE(drive::waitUntil([&] { return !store->jobs().isEmpty() && shows("Money"); }));
    const QString id = store->jobs().begin()->id;
    store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = 85.98});  // 107.475 with tax
    click("Money");
    expectMoney(id, 107.48, 0, 0, 107.48);

    click("Issue invoice");
    click("Issue invoice");  // the answer
    ASSERT_FALSE(job(id).invoiceNumber.isEmpty());
    expectMoney(id, 107.48, 0, 0, 107.48);

    click("Record payment");
    type("Amount (DKK)", "50");
    click("Cash");
    click("Save");
    expectMoney(id, 107.48, 0, 50, 57.48);

    click("Collect");
    click("Card");
    click("Paid 57,48 kr.: hand over");
    ASSERT_TRUE(drive::waitUntil([&] { return shows("Credit note"); }));
    expectMoney(id, 107.48, 0, 107.48, 0);
    EXPECT_EQ(job(id).payState(store->settings()), PayState::paid);

    store->creditJob(id, {.amount = 7.48, .reason = "Late", .settlement = Settlement::refund, .refundMethod = "Card"});
    drive::settle();
    expectMoney(id, 107.48, 7.48, 100, 0);
    drive::grab(desk, "money_credited");
}

TEST_F(MoneyTab, offersWhatTheJobAllows) {
    const QString empty = addJob(0, JobStatus::diagnosing), quoted = addJob(80, JobStatus::awaitingApproval),
                  cancelled = addJob(80, JobStatus::cancelled), first = addJob(80), second = addJob(20);
    store->issueCombinedInvoice("anna", {first, second});
    const struct {
        QString id;
        QStringList offered, disabled, absent;
    } cases[] = {
        {empty, {"Customer said yes"}, {"Mark as sent", "Give as 30-day quote", "Issue invoice"}, {"Customer said no"}},
        {quoted, {"Customer said no", "Issue invoice", "Mark as sent", "Collect"}, {}, {"Credit note"}},
        {cancelled, {}, {"Issue invoice", "Collect"}, {"Customer said yes"}},
        {first,
         {"Credit note", "Send payment reminder",
          "Billed on combined invoice " + job(first).invoiceNumber + " with 2 jobs: 125,00 kr., 125,00 kr. due."},
         {},
         {"Issue invoice", "Use credit"}},
    };
    for (const auto& c : cases) {
        TabWindow tab(c.id);
        drive::show(tab);
        for (const QString& name : c.offered)
            EXPECT_TRUE(drive::find(tab, name) && drive::find(tab, name)->isEnabled()) << name.toStdString();
        for (const QString& name : c.disabled)
            EXPECT_TRUE(drive::find(tab, name) && !drive::find(tab, name)->isEnabled()) << name.toStdString();
        for (const QString& name : c.absent) EXPECT_FALSE(drive::find(tab, name)) << name.toStdString();
    }

    TabWindow shared(second);
    drive::show(shared);
    drive::click(shared, "Preview / print");
    EXPECT_EQ(printer.asked, QStringList{"Invoice_" + job(first).invoiceNumber + ".pdf"});

    // Once credited in full, the job has left the shared invoice.
    store->creditJob(first, {.quantities = {{0, 1}}, .reason = "Wrong"});
    TabWindow tab(first);
    drive::show(tab);
    EXPECT_TRUE(drive::find(tab, "Issue invoice")->isEnabled());
}

TEST_F(MoneyTab, aDanishBusinessGetsEInvoices) {
    const QString id = addJob(80), alone = addJob(50), shared = addJob(20), sharedToo = addJob(20);
    const auto savedAs = [](const QString& name) { return QFileInfo(ReportService::reportsDir() + '/' + name).size() > 0; };
    const auto offered = [](const QString& jobId) {
        TabWindow tab(jobId);
        drive::show(tab);
        drive::click(tab, "More documents");
        return drive::shows(tab, "E-invoice (OIOUBL)");
    };
    store->updateSettings([](AppSettings& s) { s.registrationNo = "12345678"; });
    store->issueInvoice(id);
    EXPECT_FALSE(offered(id)) << "to a private customer";
    Customer company = *store->customer("anna");
    company.kind = CustomerKind::business;
    store->upsertCustomer(company);
    store->issueCombinedInvoice("anna", {shared, sharedToo});
    EXPECT_FALSE(offered(alone)) << "before the invoice is issued";
    EXPECT_FALSE(offered(shared)) << "each job would write the same file";

    TabWindow tab(id);
    drive::show(tab, {1280, 1000});
    drive::click(tab, "More documents");
    drive::click(tab, "E-invoice (OIOUBL)");
    EXPECT_TRUE(drive::shows(tab, "Add the customer's EAN number (13 digits) or CVR number."));
    drive::grab(tab, "e_invoice_problems");
    drive::click(tab, "Close");
    company.registrationNo = "87654321";
    store->upsertCustomer(company);
    store->creditJob(id, {.amount = 10, .reason = "Late"});
    drive::settle();
    for (const auto& [button, file] : {std::pair<QString, QString>{"E-invoice (OIOUBL)", "Invoice_" + job(id).invoiceNumber},
                                       {"E-credit note (OIOUBL)", "Credit_note_" + job(id).creditNotes[0].number}}) {
        drive::click(tab, button);
        EXPECT_TRUE(drive::waitUntil([&] { return savedAs(file + ".xml"); })) << file.toStdString();
        EXPECT_TRUE(drive::waitUntil(
            [&] { return drive::shows(tab, "Saved " + file + ".xml. Send it through your NemHandel or e-invoicing service."); }));
    }
    drive::grab(tab, "e_invoice");

    // A temporary number goes on no document.
    Member member;
    store->setMemberClient(&member);
    store->editJob(id, [](Job& job) { job.invoiceNumber = "T-7"; });
    drive::click(tab, "E-invoice (OIOUBL)");
    EXPECT_TRUE(drive::shows(tab, "Paid · receipt on its way"));
    EXPECT_FALSE(savedAs("Invoice_T-7.xml"));
    store->setMemberClient(nullptr);
}

TEST_F(MoneyTab, aPaymentIsRemovedAfterAQuestion) {
    const QString id = addJob(80);
    store->addPayment(id, {.amount = 30, .method = "Card"});
    TabWindow tab(id);
    drive::show(tab);
    drive::click(tab, "Remove payment");
    EXPECT_TRUE(drive::shows(tab, "30,00 kr. on " + fmtDate(DateTime::now()) + " will be removed."));
    drive::click(tab, "Remove");
    EXPECT_EQ(due(id), 100);

    store->updateSettings([](AppSettings& s) {
        s.staffLock = true;
        s.staff["Mia"] = {.pinHash = "hash", .owner = true};
    });
    store->addPayment(id, {.amount = 30, .method = "Card"});
    drive::settle();
    drive::click(tab, "Remove payment");
    EXPECT_FALSE(drive::shows(tab, "Remove payment?"));
}

}  // namespace
