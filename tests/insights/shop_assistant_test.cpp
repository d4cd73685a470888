#include "insights/shop_assistant.h"

#include "messaging/http_client.h"
#include "support/busy_month.h"

namespace {

class ShopAssistant : public BusyMonth {
protected:
    QStringList lines() const { return shopSnapshot(*store).split('\n'); }
};

TEST_F(ShopAssistant, knowsTheShopsFigures) {
    const QString late = store->createJob("anna", "phone", "Wet", "Mia").id;
    store->addLine(late, {.description = "Labour", .qty = 1, .unitPrice = 60, .isPart = false});
    store->editJob(late, [](Job& job) { job.repairTitle = "Drying\n| cleaning"; });
    passTime(days(2));
    const QStringList lines = this->lines();
    const QString number = store->job(late)->number;
    for (const QString& line :
         {QString("Shop: Nordlys; country ; currency EUR; tax VAT 20% (prices include tax). Today 2026-03-27."),
          QString("Customers 1, devices 3, jobs 3, technicians: ."),
          QString("2026-03 | 207.53 | 254.42 | 46.89 | 384.78 | 224.00 | 4.80 | 3 | 1 | 2 | 2"), QString("OPEN JOBS (2)"),
          number + " | intake | 2 | Fairwind (phone) | Anna Berg | Mia | Drying | cleaning | 60.00 | 0.00 | no | ",
          QString("Mia | 1 | 119.80 | 0.0"), QString("Top repairs: Screen (2, 219.80)"),
          QString("Costs by category: stock 224.00"), QString("Top suppliers: Anna Berg 200.00; Parts Ltd 24.00"),
          QString("LOW STOCK: none"), QString("Stock value at cost: 0.00.")})
        EXPECT_TRUE(lines.contains(line)) << line.toStdString();
    const qsizetype months = lines.indexOf("MONTHLY FIGURES (amounts before tax unless stated)");
    EXPECT_TRUE(lines.value(months + 2).startsWith("2025-03 | "));
    EXPECT_EQ(lines.value(months + 15), "");
}

TEST_F(ShopAssistant, countsAnInvoiceForSeveralJobsOnce) {
    const auto unpaid = [this] { return lines().filter("UNPAID INVOICES").value(0).section(',', 0, 0); };
    EXPECT_EQ(unpaid(), "UNPAID INVOICES (0");
    QStringList jobs;
    for (const char* problem : {"Wet", "Cracked"}) {
        jobs << store->createJob("anna", "phone", problem).id;
        store->addLine(jobs.last(), {.description = "Labour", .qty = 1, .unitPrice = 60});
    }
    store->issueCombinedInvoice("anna", jobs);
    EXPECT_EQ(unpaid(), "UNPAID INVOICES (1");
}

TEST_F(ShopAssistant, hearsTheShopsFiguresAndTheConversation) {
    struct Service : HttpClient {
        Service() { setHttpClient(this); }
        ~Service() override { setHttpClient(nullptr); }
        QCoro::Task<HttpAnswer> send(HttpRequest request) override {
            asked = request.body;
            co_return HttpAnswer{200, R"({"content":[{"type":"text","text":"Two."}]})"};
        }
        QByteArray asked;
    } service;
    store->updateSettings([](AppSettings& shop) {
        shop.aiKey = "key";
        shop.businessName.clear();
        shop.language = "da";
    });
    EXPECT_EQ(await(askShop(*store, "And open jobs?", {{"How many customers?", "One."}})), "Two.");
    for (const char* part :
         {"used by the shop. Answer", "Answer in Danish, briefly", "DATA\\nShop: (no name); country",
          R"("messages":[{"role":"user","content":"How many customers?"},{"role":"assistant","content":"One."},)"
          R"({"role":"user","content":"And open jobs?"}])"})
        EXPECT_TRUE(service.asked.contains(part)) << part;
}

}  // namespace
