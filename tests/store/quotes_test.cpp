#include "l10n/l10n.h"
#include "support/store_fixture.h"

namespace {

class StoreQuotes : public StoreTest {
protected:
    QString newJob() { return store->createJob({}, {}, "Broken").id; }
    const Job& job(const QString& id) const { return *store->job(id); }
    void addLine(const QString& id, double price, double cost = 0) {
        store->addLine(id, {.description = "Screen", .qty = 1, .unitPrice = price, .unitCost = cost});
    }
};

TEST_F(StoreQuotes, ShopPricesGoOnTheJobInItsOwnTaxMode) {
    const struct {
        bool shopIncludes;
        std::optional<bool> jobIncludes;
        double price, onJob;
    } cases[] = {{true, false, 125, 100}, {false, true, 100, 125}, {true, {}, 33.333, 33.33}, {false, false, 10.005, 10.01}};
    for (const auto& c : cases) {
        store->updateSettings([&](AppSettings& settings) {
            settings.taxRate = 25;
            settings.pricesIncludeTax = c.shopIncludes;
        });
        Job job;
        job.pricesIncludeTax = c.jobIncludes;
        EXPECT_EQ(store->priceForJob(job, c.price), c.onJob);
    }

    const PriceItem item{.price = 100};
    store->upsertItem(item);
    EXPECT_TRUE(store->isDiscount({}, {.unitPrice = 99.99, .itemId = item.id}));
    EXPECT_FALSE(store->isDiscount({}, {.unitPrice = 99.997, .itemId = item.id}));
}

TEST_F(StoreQuotes, AQuoteIsSentAndAnswered) {
    const QString id = newJob();
    addLine(id, 100);
    store->markQuoteSent(id);
    EXPECT_EQ(job(id).status, JobStatus::awaitingApproval);
    store->approveQuote(id);
    EXPECT_EQ(job(id).status, JobStatus::repairing);
    EXPECT_TRUE(job(id).approved);
    store->markQuoteSent(id);
    EXPECT_EQ(job(id).status, JobStatus::repairing);

    store->approveQuote(id);
    store->issueInvoice(id);
    store->declineQuote(id, true);
    EXPECT_TRUE(job(id).approved);
    EXPECT_EQ(job(id).lineItems.size(), 1);
}

TEST_F(StoreQuotes, AYesCountsForTheSumThatWasSent) {
    const QString id = newJob();
    addLine(id, 499);
    store->markQuoteSent(id);
    addLine(id, 149);
    EXPECT_FALSE(job(id).isQuoteCurrent());
    store->approveQuote(id);
    EXPECT_EQ(job(id).approvedTotal, 499);
    EXPECT_TRUE(job(id).isDearer(store->settings()));
    store->approveQuote(id, 648);  // they were asked about that
    EXPECT_FALSE(job(id).isDearer(store->settings()));

    addLine(id, 50);
    store->markQuoteSent(id);
    const LineItem unwanted = job(id).lineItems.last();
    store->removeLine(id, unwanted);
    store->approveQuote(id);
    store->addLine(id, unwanted);
    EXPECT_TRUE(job(id).isDearer(store->settings())) << "that was taken off before they said yes";
}

TEST_F(StoreQuotes, NobodyIsAskedAboutWhatIsBilled) {
    const QString id = newJob();
    addLine(id, 100);
    store->markQuoteSent(id);
    EXPECT_TRUE(job(id).awaitsAnswer());
    store->issueInvoice(id);
    EXPECT_FALSE(job(id).awaitsAnswer());
    EXPECT_FALSE(job(id).quoteExpired(store->settings(), DateTime::now() + days(99)));
    store->creditJob(id, {.quantities = {{0, 1}}, .reason = "Wrong"});
    EXPECT_TRUE(job(id).awaitsAnswer());
}

TEST_F(StoreQuotes, AnotherQuoteNeedsAnotherYes) {
    const QString id = newJob();
    addLine(id, 50);
    store->markQuoteSent(id);
    store->approveQuote(id);
    store->markQuoteSent(id);
    EXPECT_TRUE(job(id).approved) << "they said yes while the mail was under way";
    store->setStatus(id, JobStatus::diagnosing);
    EXPECT_TRUE(job(id).approved);
    addLine(id, 300);
    store->markQuoteSent(id);
    EXPECT_FALSE(job(id).approved);
    passTime(days(16));
    EXPECT_TRUE(job(id).quoteExpired(store->settings()));
    store->markQuoteSent(id);
    EXPECT_FALSE(job(id).quoteExpired(store->settings()));

    store->approveQuote(id);
    store->setStatus(id, JobStatus::awaitingApproval);  // by hand
    EXPECT_FALSE(job(id).approved);
}

TEST_F(StoreQuotes, AQuoteThatGoesOutTooLateChangesNoFinishedRepair) {
    const QString id = newJob();
    addLine(id, 250);
    store->declineQuote(id, false);
    addLine(id, 50);
    for (const JobStatus status : {JobStatus::repairing, JobStatus::ready}) store->setStatus(id, status);
    store->markQuoteSent(id);
    EXPECT_FALSE(job(id).isRefused()) << "the cheaper repair has its warranty";
}

TEST_F(StoreQuotes, ARefusedRepairByPostCostsItsReturnAndHasNoWarranty) {
    store->updateSettings([](AppSettings& settings) { settings.returnShippingFee = 8; });
    const Device phone;
    store->upsertDevice(phone);
    const QString id = store->createJob({}, phone.id, "Broken").id;
    store->markByPost(id, {}, {});
    EXPECT_FALSE(job(id).hasQuote());
    addLine(id, 100);
    EXPECT_TRUE(job(id).hasQuote());
    store->markQuoteSent(id);
    store->declineQuote(id, false);
    EXPECT_EQ(job(id).lineSum(), 8);
    EXPECT_EQ(job(id).declinedLines.size(), 1);
    EXPECT_FALSE(job(id).quoteSentAt);
    store->handOver(id);
    EXPECT_EQ(store->warrantyJobFor(phone.id), nullptr);
}

TEST_F(StoreQuotes, ADeclinedQuoteCanBeMadeAgainWithoutTheFeeForTheNo) {
    store->updateSettings([](AppSettings& settings) { settings.diagnosisFee = 30; });
    const QString id = newJob();
    addLine(id, 100);
    const QList<LineItem> quoted = job(id).lineItems;
    store->declineQuote(id, true);
    store->reopenQuote(id);
    EXPECT_EQ(job(id).lineItems, quoted);
    EXPECT_TRUE(job(id).awaitsAnswer() && !job(id).quoteSentAt);  // nobody has sent it yet
    store->reopenQuote(id);
    EXPECT_EQ(job(id).lineItems, quoted);
}

TEST_F(StoreQuotes, ADepositOfACancelledJobIsKeptAsAFee) {
    store->upsertItem({.id = "screen", .name = "Screen", .price = 100, .stock = 5});
    struct Case {
        bool taxIncluded;
        JobStatus cancelledAt;
        int stock;
    };
    for (const Case& c : {Case{true, JobStatus::repairing, 5}, {false, JobStatus::repairing, 5}, {true, JobStatus::ready, 4}}) {
        store->updateSettings([&](AppSettings& s) { s.pricesIncludeTax = c.taxIncluded; });
        const QString id = newJob();
        store->addItemToJob(id, "screen");
        store->setStatus(id, c.cancelledAt);
        store->addPayment(id, paying(50, "Card"));
        store->setStatus(id, JobStatus::cancelled);
        store->keepAsFee(id, 30);
        EXPECT_EQ(job(id).lineItems.last().description, "Agreed fee");
        EXPECT_EQ(job(id).total(store->settings()), 30);
        EXPECT_EQ(job(id).owedBack(store->settings()), 20) << "the rest still goes back";
        EXPECT_FALSE(job(id).invoiceNumber.isEmpty());
        EXPECT_EQ(job(id).status, JobStatus::ready) << "the device is still here";
        EXPECT_EQ(store->item("screen")->stock, c.stock);
        EXPECT_THROW(store->keepAsFee(id, 20), ChangedMeanwhile);
    }
}

TEST_F(StoreQuotes, WhatIsChargedWithoutAskingIsNoQuoteInAnyLanguage) {
    store->updateSettings([](AppSettings& settings) { settings.diagnosisFee = 30, settings.returnShippingFee = 8; });
    for (const Language& language : appLanguages()) {
        L10n::use(language.code);
        const QString id = newJob();
        addLine(id, 100);
        store->markByPost(id, {}, {});
        LineItem insured = job(id).lineItems.last();
        insured.description += ", 500 kr.";  // it stays what it is for
        store->changeLine(id, job(id).lineItems.last(), insured);
        store->declineQuote(id, true);
        EXPECT_EQ(job(id).lineItems.size(), 2);
        EXPECT_FALSE(job(id).hasQuote()) << language.code.toStdString();
        LineItem repair = job(id).lineItems.last();
        repair.description = "Battery replacement";
        store->changeLine(id, job(id).lineItems.last(), repair);
        EXPECT_TRUE(job(id).hasQuote()) << "a fee that is no more has a warranty and is offered";
    }
    L10n::use("en");
}

TEST_F(StoreQuotes, VisitsAreCharged) {
    store->updateSettings([](AppSettings& settings) {
        settings.calloutFee = 30;
        settings.mileageRate = 0.5;
    });
    const QString id = newJob();
    store->addCallout(id, true, 12.5);
    ASSERT_EQ(job(id).lineItems.size(), 2);
    EXPECT_EQ(job(id).lineItems[1].description, "Travel (12,5 km)");
    EXPECT_EQ(job(id).lineSum(), 36.25);
}

}  // namespace
