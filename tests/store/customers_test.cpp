#include <boost/json.hpp>

#include "store/customer_lines.h"
#include "support/store_fixture.h"
#include "util/json_writer.h"

namespace {

class StoreCustomers : public StoreTest {
protected:
    StoreCustomers() {
        store->upsertCustomer(anna);
        phone.customerId = anna.id;
        store->upsertDevice(phone);
    }
    QString newJob(const QString& customerId) { return store->createJob(customerId, phone.id, "Broken").id; }

    Customer anna{.name = "Anna  Berg", .email = "anna@example.com", .phone = "+45 12 34 56 78"};
    Device phone{.brand = "Acme"};
};

TEST_F(StoreCustomers, AnOpenDialogSavesOneCustomerAndNoOldCredit) {
    const QString method = store->settings().creditMethod;
    store->buyInDevice(phone.id, "Passport 1", method, anna.id, 0, 50);
    anna.phone = "1";
    store->upsertCustomer(anna);
    ASSERT_EQ(store->customers().size(), 1);
    EXPECT_EQ(store->customer(anna.id)->phone, "1");
    EXPECT_EQ(store->customer(anna.id)->credit, 50);
    EXPECT_FALSE(store->deleteCustomer(anna.id));
}

TEST_F(StoreCustomers, DeletingTakesDevicesAndJobsUnlessTheBooksNeedThem) {
    const QString others = newJob("someone else");
    store->addLine(others, {.description = "Screen", .qty = 1, .unitPrice = 10});
    store->issueInvoice(others);
    EXPECT_FALSE(store->deleteCustomer(anna.id));
    EXPECT_FALSE(store->deleteDevice(phone.id));
    EXPECT_FALSE(store->deleteCustomer("gone"));

    const Customer ben{.name = "Ben", .phone = "87654321"};
    const Device tablet{.customerId = ben.id};
    store->upsertCustomer(ben);
    store->upsertDevice(tablet);
    store->addSelfCheckIn({.name = "Ben", .phone = "87654321"});
    ASSERT_EQ(store->confirmSelfCheckIn(store->selfCheckIns().at(0).id).customerId, ben.id);
    // The id comes straight from a record that is about to go.
    EXPECT_TRUE(store->deleteCustomer(store->device(tablet.id)->customerId));
    EXPECT_EQ(store->customers().size(), 1);
    EXPECT_EQ(store->devices().size(), 1);
    EXPECT_EQ(store->jobs().size(), 1);
    EXPECT_EQ(store->selfCheckIns().at(0).phone, "");
}

TEST_F(StoreCustomers, AReceiptKnowsWhoWasDeletedUntilTheyAreForgotten) {
    Customer ben{.name = "Ben Holt"};
    store->upsertCustomer(ben);
    store->createSale({{.description = "Cable", .qty = 1, .unitPrice = 10}}, "Card", ben.id);
    passTime(days(1));
    ben.name = "Ben Voss";
    store->upsertCustomer(ben);
    ASSERT_TRUE(store->deleteCustomer(ben.id));
    EXPECT_EQ(store->sales().at(0).customerName, "Ben Holt") << "as it said";
    store->upsertCustomer(ben);  // back with what another PC did for him
    store->anonymiseCustomer(ben.id);
    EXPECT_EQ(store->sales().at(0).customerName, "");
}

TEST_F(StoreCustomers, AnUndoneImportLeavesWhatIsInUseByThen) {
    const QList<Customer> imported{{.name = "Ben"}, {.name = "Cleo"}, {.name = "Dan"}};
    store->addCustomers(imported);
    store->addAppointment(DateTime::now().dayAfter(1), imported[0].id, {}, 30, "");
    Customer cleo = imported[1];
    cleo.phone = "1";
    store->upsertCustomer(cleo);
    store->undoImport(imported);
    ASSERT_EQ(store->customers().size(), 3);
    EXPECT_FALSE(store->customer(imported[2].id));
}

TEST_F(StoreCustomers, NothingPersonalIsLeftOfAnAnonymisedCustomer) {
    store->addSelfCheckIn({.name = "Anna Berg", .phone = "12345678", .email = "anna@example.com", .problem = "My tablet"});
    const QString id = store->confirmSelfCheckIn(store->selfCheckIns().at(0).id).id;
    store->markByPost(id, "Main Street 1", {});
    await(store->addPhoto(id, "picture", "jpg"));
    store->editJob(id, [](Job& job) { job.unlockCode = "1234"; });
    store->addAppointment(DateTime::now().dayAfter(1), anna.id, {}, 30,
                          "anna berg brings her tablet. Call 0045 12 34-5678, not 9912345678, or anna@example.com");
    store->editJob(id, [](Job& job) { job.findings = "Anna  Berg spilled tea"; });
    const Customer ben{.name = "Ben"};  // who brought the phone before it was Anna's
    store->upsertCustomer(ben);
    const QString bens = newJob(ben.id);
    store->markByPost(bens, "Ben's street 1", {});
    store->editJob(bens, [](Job& job) { job.findings = "Sold to Anna Berg"; });
    const QString picture = store->mediaFile(store->job(id)->photos[0].file);
    EXPECT_TRUE(QFile::exists(picture));
    // What papers of before say goes, too, and so do the names of before.
    store->editJob(id, [](Job& job) { job.problem = "Wet, says Anna Voss", job.intakeSignedAt = DateTime::now(); });
    store->editJob(id, [](Job& job) { job.problem = "Wet"; });
    for (const char* name : {"Anna Voss", "Anna Holt"}) {
        Customer renamed = anna;
        renamed.name = name;
        store->upsertCustomer(renamed);
    }
    store->anonymiseCustomer(anna.id);
    await(store->flush());
    EXPECT_FALSE(QFile::exists(picture));
    EXPECT_THROW(store->upsertCustomer(anna), ChangedMeanwhile);  // a dialog that was open all the time

    const Customer& customer = *store->customer(anna.id);
    EXPECT_EQ(customer.name, "Deleted customer");
    EXPECT_TRUE(customer.email.isEmpty() && customer.phone.isEmpty() && customer.anonymised);
    const Job& job = *store->job(id);
    EXPECT_TRUE(job.returnAddress.isEmpty() && job.photos.isEmpty() && !job.hasUnlockSecret());
    EXPECT_EQ(store->job(bens)->returnAddress, "Ben's street 1");
    EXPECT_EQ(store->job(bens)->findings, "Sold to Deleted customer");
    EXPECT_TRUE(store->selfCheckIns().at(0).email.isEmpty() && store->selfCheckIns().at(0).problem.isEmpty());
    EXPECT_EQ(job.findings, "Deleted customer spilled tea");
    JsonWriter written;
    toJson(written, job);
    EXPECT_FALSE(written.take().contains("Voss"));
    EXPECT_EQ(store->appointments().at(0).reason,
              "Deleted customer brings her tablet. Call Deleted customer, not 9912345678, or Deleted customer");
    EXPECT_TRUE(store->appointments().at(0).cancelled);
    for (const ActivityEntry& line : store->activity()) EXPECT_FALSE(line.text.contains("Anna")) << qPrintable(line.text);
}

TEST_F(StoreCustomers, TheLogForgetsANameInEveryLanguage) {
    for (const Language& language : appLanguages()) {
        L10n::ensure(language.code);
        const L10n::Scope scope(language.code);
        const TextValues values{{"name", anna.name}, {"time", "10:00"}, {"device", "Acme One"}, {"amount", "5"}, {"points", 5}};
        for (const char* text : customer_lines::all) store->log(tr(text, values));
    }
    store->anonymiseCustomer(anna.id);
    for (const ActivityEntry& line : store->activity()) EXPECT_FALSE(line.text.contains("Anna")) << qPrintable(line.text);
}

// Whoever adds a field says with its name whether it is personal.
TEST_F(StoreCustomers, NoTextOfAnAnonymisedCustomerStays) {
    boost::json::object texts;
    for (const FieldInfo& field : Customer::fieldInfos())
        if (field.key != "language") texts[field.key] = "Anna's own";
    texts["id"] = "other";
    store->upsertCustomer(Customer::fromJson(texts));
    store->anonymiseCustomer("other");
    JsonWriter now;
    toJson(now, *store->customer("other"));
    EXPECT_FALSE(now.take().contains("Anna's own"));
}

TEST_F(StoreCustomers, WhoIsForgottenTakesNobodyElsesName) {
    const Customer max{.name = "Max"}, first{.name = "Anna"};
    for (const Customer& customer : {max, first}) store->upsertCustomer(customer);
    const DateTime tomorrow = DateTime::now().dayAfter(1);
    store->addAppointment(tomorrow, anna.id, {}, 30, "iPhone 15 Pro Max, says Max");
    store->addAppointment(tomorrow, max.id, {}, 30, "iPhone 15 Pro Max, says Max");
    for (const Customer& customer : {max, first}) store->anonymiseCustomer(customer.id);
    EXPECT_EQ(store->appointments().at(0).reason, "iPhone 15 Pro Max, says Max");
    EXPECT_EQ(store->appointments().at(1).reason, "iPhone 15 Pro Max, says Deleted customer");
    QStringList log;
    for (const ActivityEntry& line : store->activity()) log << line.text.section(" at ", 0, 0);
    EXPECT_TRUE(log.contains("Appointment booked for Anna  Berg"));
    EXPECT_TRUE(log.contains("Appointment booked for Deleted customer"));
    EXPECT_FALSE(log.contains("Appointment booked for Max"));
}

TEST_F(StoreCustomers, AnEditThatMakesSomebodyElseOfACustomerIsNoticed) {
    store->upsertCustomer({.id = "bo", .name = "Bo Lund", .phone = "86112233"});
    store->upsertCustomer({.id = "walk-in", .name = "Customer"});
    const struct {
        Customer edited;
        bool isAnother;
    } cases[] = {
        {{.id = anna.id, .name = "Bo Lund", .email = "bo@example.com", .phone = "86112233"}, true},
        {{.id = anna.id, .name = "Eva Krog", .phone = "70807080"}, true},
        {{.id = anna.id, .name = "Bo Lund", .email = "anna@example.com", .phone = "12345678"}, true},
        {{.id = anna.id, .name = "Eva Krog", .email = "anna@example.com", .phone = "70807080"}, true},
        {{.id = anna.id, .name = "Anna Berg Holm", .email = "anna@example.com", .phone = "70807080"}, false},
        {{.id = anna.id, .name = "Anna Holm", .email = "anna@holm.example", .phone = "+45 12345678"}, false},  // married
        {{.id = anna.id, .name = "Ana Berg", .email = "ana@example.com", .phone = "70807080"}, false},
        {{.id = anna.id, .name = "Anna Berg", .phone = "86112233"}, false},
        {{.id = "walk-in", .name = "Eva Krog", .phone = "70807080"}, false},
        {{.id = "new", .name = "Bo Lund", .phone = "86112233"}, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(store->becomesAnother(c.edited), c.isAnother)
            << c.edited.name.toStdString() << " " << c.edited.phone.toStdString();
}

TEST_F(StoreCustomers, LikelyDuplicatesAreFound) {
    store->upsertCustomer({.name = "Bo Kjær", .phone = "20 30 40 50 / 86112233, work 70807080"});
    const struct {
        Customer customer;
        int similar;
    } cases[] = {
        {{.name = " anna berg"}, 1},
        {{.name = "Bo Kjaer"}, 1},
        {{.name = "Anna-Berg"}, 1},
        {{.name = "A", .email = "ANNA@example.com "}, 1},
        {{.name = "A", .phone = "12345678"}, 1},
        {{.name = "A", .phone = "345678"}, 0},
        {{.name = "A", .phone = "86 11 22 33"}, 1},
        {{.name = "A", .phone = "+45 70807080"}, 1},
        {{}, 0},
    };
    for (const auto& c : cases) EXPECT_EQ(store->similarCustomers(c.customer).size(), c.similar) << c.customer.name.toStdString();
    EXPECT_TRUE(store->similarCustomers(anna).isEmpty());
}

}  // namespace
