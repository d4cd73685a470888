#include "support/store_fixture.h"

namespace {

struct Member : MemberClient {
    int count = 0;
    bool reachable = false;
    QString nextTempNumber() override { return "T-AB12-" + QString::number(++count); }
    bool mainReachable() const override { return reachable; }
};

}  // namespace

TEST_F(StoreTest, EverySeriesHasItsOwnNumbers) {
    store->updateSettings([](AppSettings& s) {
        s.jobPrefix = " ";
        s.nextJobNumber = 7;
        s.nextInvoiceNumber = 12345;
        s.nextReceiptNumber = 12;
        s.nextOrderNumber = 3;
        s.creditNoteSeries = "own";
    });
    const DateTime date = DateTime::local(2025, 12, 31, 23, 59);
    EXPECT_EQ(store->issueNumber(NumberKind::job, date), "2025-0007");
    EXPECT_EQ(store->settings().nextJobNumber, 8);
    EXPECT_EQ(store->issueNumber(NumberKind::invoice, date), "INV-2025-12345");
    EXPECT_EQ(store->issueNumber(NumberKind::receipt, date), "R-2025-00012");
    EXPECT_EQ(store->issueNumber(NumberKind::order, date), "PO-2025-0003");
    EXPECT_EQ(store->issueNumber(NumberKind::creditNote, date), "CN-2025-0001");
    store->updateSettings([](AppSettings& s) { s.creditNoteSeries = "invoice"; });
    EXPECT_EQ(store->issueNumber(NumberKind::creditNote, date), "INV-2025-12346");
}

TEST(AppStore, TemporaryNumbersAreToldFromThoseOfASeriesT) {
    for (const char* temporary : {"T-AB12-1", "T-0026-1000", "T-2031-7"})
        EXPECT_TRUE(AppStore::isTempNumber(temporary)) << temporary;
    for (const char* real : {"T-2026-0001", "T-2031-12345", "TL-2026-0001", ""})
        EXPECT_FALSE(AppStore::isTempNumber(real)) << real;
}

TEST_F(StoreTest, SeriesWithoutAPrefixShareNoNumber) {
    store->updateSettings([](AppSettings& s) {
        s.invoicePrefix = s.creditNotePrefix = " ";
        s.creditNoteSeries = "own";
    });
    QStringList numbers;
    for (int i = 0; i < 2; ++i) {
        const QString job = store->createJob({}, {}, "Broken").id;
        store->addLine(job, {.qty = 1, .unitPrice = 10});
        numbers << store->issueInvoice(job);
        numbers << store->creditJob(job, {.amount = 10, .reason = "Wrong"}).number;
    }
    EXPECT_EQ(QSet<QString>(numbers.begin(), numbers.end()).size(), 4);
}

TEST_F(StoreTest, NumbersGoOnBehindThoseThatAnotherRunTookAndNeverSaved) {
    store->updateSettings([](AppSettings& s) {
        s.invoicePrefix = s.creditNotePrefix = "X";
        s.creditNoteSeries = "own";
    });
    const QString job = store->createJob({}, {}, "Broken").id;
    store->addLine(job, {.qty = 1, .unitPrice = 10});
    store->issueInvoice(job);
    store->setNextNumber(NumberKind::creditNote, 3);
    const QString taken = store->creditJob(job, {.amount = 1, .reason = "Wrong"}).number;
    ASSERT_TRUE(await(store->flush()));

    auto other = open();
    await(other->takeOver());
    EXPECT_EQ(other->issueNumber(NumberKind::invoice).right(4), "0002");
    await(other->close());
    EXPECT_NE(store->issueNumber(NumberKind::invoice), taken);
}

TEST_F(StoreTest, LargeNumbersGoOnButNeverOverflow) {
    EXPECT_TRUE(store->setNextNumber(NumberKind::invoice, 20'260'000'123));  // year, month and number in one
    restart();
    EXPECT_TRUE(store->issueNumber(NumberKind::invoice).endsWith("-20260000123"));
    EXPECT_EQ(store->settings().nextInvoiceNumber, 20'260'000'124);

    constexpr qint64 tooLarge = std::numeric_limits<qint64>::max();
    EXPECT_FALSE(store->setNextNumber(NumberKind::job, tooLarge));
    store->updateSettings([](AppSettings& s) { s.nextJobNumber = tooLarge; });  // an earlier version let it be set
    EXPECT_THROW(store->createJob({}, {}, "Broken"), ShopError);
    store->createSale({}, "Cash");
    EXPECT_TRUE(store->setNextNumber(NumberKind::job, 7));
    EXPECT_TRUE(store->createJob({}, {}, "Broken").number.endsWith("-0007"));
}

TEST_F(StoreTest, AMemberPcGetsItsNumbersFromTheShopNetwork) {
    Member member;
    store->setMemberClient(&member);
    EXPECT_EQ(store->issueNumber(NumberKind::invoice), "T-AB12-1");
    EXPECT_EQ(store->settings().nextInvoiceNumber, 1);
    EXPECT_THROW(store->requireMain(), MainUnavailable);
    member.reachable = true;
    EXPECT_NO_THROW(store->requireMain());
}

TEST_F(StoreTest, ASeriesIsNeverLoweredOnceThereAreDocuments) {
    EXPECT_TRUE(store->setNextNumber(NumberKind::job, 50));
    EXPECT_EQ(store->activity().last().text, "Next job number set to 50");
    EXPECT_TRUE(store->setNextNumber(NumberKind::job, 40));
    ShopData data = store->data();
    data.jobs.append({});
    store->apply(data);
    EXPECT_FALSE(store->setNextNumber(NumberKind::job, 39));
    EXPECT_FALSE(store->setNextNumber(NumberKind::job, 0));
    EXPECT_FALSE(store->setNextNumber(NumberKind::order, 99));
    const int lines = store->activity().size();
    EXPECT_TRUE(store->setNextNumber(NumberKind::job, 40));
    EXPECT_EQ(store->activity().size(), lines);
}
