/*
 * Prints papers that were given out, changes the records behind them, and prints again to see what
 * moved. The first half goes field by field: eachChange makes records that differ in one field,
 * whatChanges compares the images of the pages, and expectOnly allows just the listed fields to
 * make a difference. The second half plays through one job of March in a store, with a move, a new
 * name and new prices in April, and compares the text of its papers. Both set the clock
 * themselves, so that the dates on a paper can be foretold.
 */
#include <QBuffer>

#include "models/invoice.h"
#include "models/sale.h"
#include "reports/sale_documents.h"
#include "sample_job.h"
#include "support/pdf.h"
#include "support/store_fixture.h"
#include "util/json.h"
#include "util/json_writer.h"

// Each field of the job, its customer, device and shop is changed after a paper was given out, and the paper is printed again.

using namespace std::chrono_literals;

namespace {

namespace json = boost::json;

/// Calls visit(field, changed) for each field, with the record in which only that is something else.
template <class T>
void eachChange(const T& record, const std::function<void(const QString& field, const T& changed)>& visit) {
    // One of these has to suit each kind of field: text, number, flag, date, list or the name of a
    // choice. A field that none of them changes is passed over without a word, so a new kind of
    // field may need a value here.
    static const json::value others[] = {"2026-04-20T10:00:00.000",
                                         "Zebra",
                                         77,
                                         88.5,
                                         true,
                                         false,
                                         nullptr,
                                         json::array(),
                                         json::array{"Zebra"},
                                         json::array{json::object{{"description", "Zebra"}, {"qty", 1.0}, {"unitPrice", 88.5}}},
                                         "notAsked",
                                         "collected",
                                         "tablet"};
    JsonWriter out;
    toJson(out, record);
    const json::object stored = parseJson(std::string_view(out.take())).as_object();
    for (const FieldInfo& field : T::fieldInfos()) {
        for (const json::value& other : others) {
            json::object object = stored;
            object[field.key] = other;
            const T changed = T::fromJson(object);
            // A value that fromJson reads as what was there already proves nothing, such as true
            // for a flag that is true; the next one is tried.
            if (changed == record) continue;
            visit(QString::fromLatin1(field.key.data(), qsizetype(field.key.size())), changed);
            break;
        }
    }
}

using Print = std::function<page::Document(const JobRecords&)>;

// The images of all pages at 60 dots per inch; comparing two such lists also tells when there are
// more or fewer pages.
QList<QImage> pages(const Print& paper, const JobRecords& records) {
    const page::Document document = paper(records);
    QList<QImage> pages;
    for (int i = 0; i < document.pageCount(); ++i) pages << document.toImage(i, 60);
    return pages;
}

/// The fields that change the paper when it is printed again.
QStringList whatChanges(const Print& paper, const JobRecords& given) {
    const QList<QImage> first = pages(paper, given);
    QStringList changing;
    const auto compare = [&](const QString& field, const JobRecords& now) {
        // Compares pixels and not text, so a signature, a logo or a changed place counts too.
        if (pages(paper, now) != first) changing << field;
    };
    const auto change = [&]<class T>(const QString& name, const T& record,
                                     const std::function<void(JobRecords&, const T&)>& put) {
        eachChange<T>(record, [&](const QString& field, T changed) {
            // What went before is carried over first and then joined by the record as it was given
            // out. The order matters, as the assignment would otherwise wipe what keepFormer adds.
            // From this a paper can find what was true on its date.
            changed.former = record.former;
            changed.keepFormer(record);
            JobRecords now = given;
            put(now, changed);
            compare(name + "." + field, now);
        });
    };
    // A bare lambda would not do here, as T is deduced from the std::function too.
    change("job", given.job, std::function([](JobRecords& now, const Job& job) { now.job = job; }));
    change("customer", *given.customer,
           std::function([](JobRecords& now, const Customer& customer) { now.customer = customer; }));
    change("device", *given.device, std::function([](JobRecords& now, const Device& device) { now.device = device; }));
    change("shop", given.shop.settings,
           std::function([](JobRecords& now, const AppSettings& shop) { now.shop.settings = shop; }));
    return changing;
}

// The field is named as whatChanges puts it together, such as job.problem. The reason is for the
// reader of the list: the comparison does not use it.
struct Difference {
    const char *field, *reason;
};

/// What the customer is offered.
constexpr const char* kOffer[] = {"job.problem", "job.findings",         "job.repairTitle",
                                  "job.taxRate", "job.pricesIncludeTax", "job.lineItems"};

class PapersStayTrue : public testing::Test {
protected:
    PapersStayTrue() {
        Job& job = sample.records.job;
        job.createdAt = DateTime::local(2026, 3, 5, 9, 41);
        job.lineItems = {{.description = "Screen", .qty = 1, .unitPrice = 499}};
        job.taxRate = 25;
        job.pricesIncludeTax = true;
        sample.records.shop.settings.setupDone = true;
        sample.records.shop.settings.countryCode = "DK";
        // The clock stands still, so that two prints differ by the changed field alone.
        setClock([] { return DateTime::local(2026, 4, 20, 10); });
    }
    // The clock is shared by the whole process, so it is given back, or the next test would live
    // in April too.
    ~PapersStayTrue() override { setClock(nullptr); }

    void expectOnly(JobDoc paper, const std::vector<Difference>& differences) {
        expectOnly([=](const JobRecords& records) { return paper.build(records); }, differences);
    }
    // Fails for a field that changes the paper and is not listed. It does not fail for a listed
    // field that changes nothing, so one list can serve papers that show different things.
    void expectOnly(const Print& paper, std::vector<Difference> differences) {
        // These are true of every paper.
        differences.insert(differences.end(), {{"job.number", "a PC that joined a shop gets the real number later"},
                                               {"customer.language", "the customer wants to read it in another language"},
                                               {"shop.language", "the same words in the shop's other language"},
                                               {"shop.documentLanguage", "the same"},
                                               {"shop.logoFile", "no old logo is kept"},
                                               {"shop.logoAspect", "the same"},
                                               {"shop.dateStyle", "the same day, written in another way"},
                                               {"shop.numberStyle", "the same amount"},
                                               {"shop.clock24", "the same time"}});
        const QStringList changing = whatChanges(paper, sample.records);
        for (const QString& field : changing)
            EXPECT_TRUE(std::ranges::any_of(differences, [&](const Difference& known) { return known.field == field; }))
                << field.toStdString();
    }

    SampleJob sample;
};

}  // namespace

TEST_F(PapersStayTrue, TheReceiptThatWasSigned) {
    const char *later = "stands below the signature with its own date", *again = "signing again makes a new receipt";
    // No name, address or terms are in this list: editing the customer or the shop has to leave
    // the signed receipt as it was, pixel for pixel.
    expectOnly(JobDoc::intake, {{"job.createdAt", "no edit of the shop's"},
                                {"job.problem", later},
                                {"job.accessories", later},
                                {"job.condition", later},
                                {"job.intakeSignature", again},
                                {"job.intakeSignedAt", again}});
}

TEST_F(PapersStayTrue, TheQuoteThatWasSent) {
    Job& job = sample.records.job;
    job.quoteSentAt = DateTime::local(2026, 3, 6, 11);
    job.quoteDays = 14;
    const std::vector<Difference> sentAgain{{"job.quoteSentAt", "sending it again makes a new quote"},
                                            {"job.quoteDays", "the same"},
                                            {"job.formIssuedAt", "the form binds the shop for longer"}};
    std::vector<Difference> differences = sentAgain;
    for (const char* field : kOffer) differences.push_back({field, "another content is another quote, of today"});
    expectOnly(JobDoc::quote, differences);

    job.status = JobStatus::ready;  // nothing is offered any more
    // With the job ready, the fields of kOffer are no longer allowed: an edit now tells of the
    // repair and not of the offer that was made.
    expectOnly(JobDoc::quote, sentAgain);
}

TEST_F(PapersStayTrue, TheEuropeanFormThatWasGiven) {
    Job& job = sample.records.job;
    job.formIssuedAt = DateTime::local(2026, 3, 6, 11);
    job.formDays = 5;
    const Difference givenAgain{"job.formIssuedAt", "giving it again makes a new form"};
    // Besides the offer nine more fields may make another form while the job is still open to it;
    // once it is ready, only the date of issue may.
    std::vector<Difference> differences{givenAgain};
    const char* another = "another content is another form, of today";
    for (const char* field : kOffer) differences.push_back({field, another});
    for (const char* field :
         {"job.warrantyDays", "job.formDays", "job.formReplacement", "job.formReplacementCost", "job.formAncillary",
          "job.formValidityDays", "job.formPriceMethod", "job.formMaxPrice", "job.formAdditional"})
        differences.push_back({field, another});
    expectOnly(JobDoc::repairForm, differences);

    job.status = JobStatus::ready;
    expectOnly(JobDoc::repairForm, {givenAgain});
}

/// What is billed and sold, with the records in a store.
class BillsStayTrue : public PapersStayTrue {
protected:
    BillsStayTrue() {
        Job& job = sample.records.job;
        job.id = "job";
        // Ids are given on both sides, as the store finds customer and device by the ids that the
        // job holds.
        job.customerId = sample.records.customer->id = "customer";
        job.deviceId = sample.records.device->id = "device";
        job.repairTitle = "Screen replaced";
        job.status = JobStatus::collected;
        job.approved = true;
        job.readyAt = DateTime::local(2026, 3, 8, 11);
        job.invoiceNumber = "INV-7";
        job.invoiceDate = job.completedAt = DateTime::local(2026, 3, 9, 11);
        // The payment covers the 499 of the line, tax included, so the invoice starts out paid in
        // full.
        job.payments = {{.at = *job.invoiceDate, .amount = 499, .method = "Card"}};
    }

    // Shared by the invoice for one job and the one for several. What is marked as fixed would
    // change the paper, and is allowed here only because it is not to be edited once billed.
    static std::vector<Difference> billed() {
        const char *fixed = "nobody can change what is billed", *later = "stands there with its own date",
                   *account = "money has to reach the shop today";
        return {{"job.id", "no edit of the shop's"},
                {"job.customerId", "no edit of the shop's"},
                {"job.deviceId", "no edit of the shop's"},
                {"job.lineItems", fixed},
                {"job.taxRate", fixed},
                {"job.pricesIncludeTax", fixed},
                {"job.invoiceNumber", fixed},
                {"job.invoiceDate", fixed},
                {"job.dueDays", fixed},
                {"job.combinedInvoiceId", fixed},
                {"job.correctedAt", "names the customer anew, and says so"},
                {"job.shopCorrectedAt", "names the shop anew, and says so"},
                {"job.customerRef", "a number that was missing may be added"},
                {"job.payments", later},
                {"job.creditNotes", later},
                {"job.status", "the signature of who collects it comes later"},
                {"job.collectionSignature", later},
                {"job.collectionSignedAt", later},
                {"shop.iban", account},
                {"shop.bic", account},
                {"shop.paymentInfo", account},
                {"shop.mobilePayName", account},
                {"shop.mobilePayNumber", account},
                {"shop.paymentLink", account},
                {"shop.reviewUrl", "a wish of today"}};
    }

    /// The shop with these records.
    const AppStore& shopOf(const JobRecords& records) {
        // Each print writes its records over those of the last, in the one store of the test, so
        // the reference returned is good for one paper at a time.
        store.editRecords([&](ShopData& data) {
            data.settings = records.shop.settings;
            data.jobs.put(records.job);
            data.customers.put(*records.customer);
            data.devices.put(*records.device);
        });
        return store;
    }

    QTemporaryDir folder;
    // Has to stand after folder: members are made in this order and taken down in reverse, so the
    // store has its directory for as long as it lives.
    AppStore store{folder.filePath("data.json"), folder.filePath("media")};
};

TEST_F(BillsStayTrue, TheInvoiceThatWasIssued) {
    expectOnly(JobDoc::invoice, billed());
    // Once more with all 499 open, as what an invoice says about paying may depend on it.
    sample.records.job.payments.clear();
    expectOnly(JobDoc::invoice, billed());
}

TEST_F(BillsStayTrue, TheInvoiceForSeveralJobs) {
    const CombinedInvoice invoice{.id = "all",
                                  .number = "INV-7",
                                  .customerId = "customer",
                                  .jobIds = {"job", "other"},
                                  .date = *sample.records.job.invoiceDate};
    sample.records.job.combinedInvoiceId = invoice.id;
    // Copied after the id of the shared invoice is set, so both jobs carry it. Only the first is
    // changed; the other stands still beside it in the store.
    Job other = sample.records.job;
    other.id = "other";
    store.editRecords([&](ShopData& data) {
        data.invoices.append(invoice);
        data.jobs.append(other);
    });
    expectOnly([&](const JobRecords& records) { return combinedInvoicePaper(shopOf(records), invoice).pages; }, billed());
}

TEST_F(BillsStayTrue, TheCreditNote) {
    const CreditNote note{.number = "CN-1",
                          .date = DateTime::local(2026, 3, 12, 11),
                          .originalNumber = "INV-7",
                          .originalDate = sample.records.job.invoiceDate,
                          .lines = {{.description = "Screen", .qty = 1, .unitPrice = 99}},
                          .taxRate = 25,
                          .reason = "Scratch",
                          .refundMethod = "Card",
                          .refundAmount = 99};
    // The note holds its own lines, tax rate and amounts, so not even the lines or the tax rate of
    // the job may change it.
    expectOnly([&](const JobRecords& records) { return creditNotePaper(shopOf(records), note, &records.job, nullptr).pages; },
               {{"job.correctedAt", "names the customer anew, and says so"},
                {"job.shopCorrectedAt", "names the shop anew, and says so"},
                {"job.customerId", "no edit of the shop's"}});
}

TEST_F(BillsStayTrue, TheReceiptOfASaleAndOfAUsedDevice) {
    Sale sale{.number = "R-1",
              .at = DateTime::local(2026, 3, 12, 11),
              .lines = {{.description = "Fairwind Pocket 5", .qty = 1, .unitPrice = 99}},
              .method = "Cash",
              .customerId = "customer",
              .taxRate = 25};
    for (const bool isUsed : {false, true}) {
        // The same sale once with ordinary tax and once under the margin scheme; both receipts
        // have to hold to the same two fields.
        sale.marginScheme = isUsed;
        expectOnly([&](const JobRecords& records) { return saleReceipt(shopOf(records), sale).pages; },
                   {{"shop.receiptFormat", "the paper that the printer has today"}, {"shop.reviewUrl", "a wish of today"}});
    }
}

/// In March a job is signed for and quoted. In April the shop moves, its customer marries, prices and terms are new.
class AJobOfMarch : public StoreTest {
protected:
    AJobOfMarch() {
        setNow(DateTime::local(2026, 3, 5, 10));
        store->updateSettings([](AppSettings& shop) {
            shop.setupDone = true;
            shop.businessName = "Nordlys Mobil & PC";
            shop.address = "Havnegade 12";
            shop.city = "8000 Aarhus C";
            shop.language = "en";
            shop.taxRate = 25;
        });
        store->upsertCustomer({.id = "anna", .name = "Anna Lund", .phone = "+45 20 30 40 50", .address = "Møllevej 4"});
        store->upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::phone, .brand = "Fairwind", .model = "5"});
        store->upsertItem({.id = "screen", .name = "Screen", .price = 499});
        id = store->createJob("anna", "phone", "Screen cracked").id;
        store->editJob(id, [](Job& job) {
            job.accessories = "Black case";
            job.condition = "Scratches on the back";
        });
        QByteArray png;
        QBuffer buffer(&png);
        sample::handwriting().save(&buffer, "PNG");
        // The terms go in as they are on this day, and the signature has to be stored before the
        // clock moves on: the receipt is then of 5 March and the quote of 6 March.
        await(store->setSignature(id, png, false, store->settings().intakeTerms));
        passTime(24h);
        store->addItemToJob(id, "screen");
        store->markQuoteSent(id);
    }

    void april() {
        // Each kind of record behind the March papers gets new values here, so a paper printed
        // from today's records would give itself away by address, terms or name.
        setNow(DateTime::local(2026, 4, 20, 10));
        store->updateSettings([](AppSettings& shop) {
            shop.address = "Parkvej 1";
            shop.city = "8200 Aarhus N";
            shop.reportTerms = "No warranty at all.";
            shop.intakeTerms = {"We may keep your device."};
            shop.quoteValidDays = 3;
        });
        Customer anna = *store->customer("anna");
        anna.name = "Anna Berg";
        anna.address = "Parkvej 2";
        store->upsertCustomer(anna);
        store->upsertItem({.id = "screen", .name = "Screen", .price = 599});
    }

    QString print(JobDoc paper, const QString& name) const {
        const QByteArray pdf = paper.finish(*store, *store->job(id)).pdf();
        keepPages(pdf, name);
        return linesOf(pdf);
    }

    QString id;
};

TEST_F(AJobOfMarch, PrintsItsPapersInAprilAsTheyWere) {
    const QString receipt = print(JobDoc::intake, "receipt_march"), quote = print(JobDoc::quote, "quote_march");
    april();
    EXPECT_EQ(print(JobDoc::intake, "receipt_april"), receipt);
    EXPECT_EQ(print(JobDoc::quote, "quote_april"), quote);

    // quotedNow gives a job that is not put into the store, so the quote kept there remains the
    // one of March. Sent on 20 April with 3 days, the new one runs to 23 April.
    const Job again = store->job(id)->quotedNow(store->settings());
    const QString sentAgain = linesOf(JobDoc(JobDoc::quote).finish(*store, again).pdf()).simplified();
    EXPECT_EQ(missingIn(sentAgain, {"Date 20.04.2026", "until 23.04.2026"}), QStringList());

    // What came later stands below the signature, and once in the job's log.
    for (const char* typed : {"Scratches, d", "Scratches, dents"}) store->editJob(id, [&](Job& job) { job.condition = typed; });
    const QString changed = print(JobDoc::intake, "receipt_changed").simplified();
    EXPECT_LT(changed.indexOf("Scratches on the back"), changed.indexOf("Customer signature"));
    EXPECT_GT(changed.indexOf("20.04.2026 · Condition at check-in: Scratches, dents"), changed.indexOf("Customer signature"));
    EXPECT_EQ(
        std::ranges::count_if(store->job(id)->notes, [](const NoteEntry& n) { return n.text.contains("Scratches on the back"); }),
        1);

    // Another price is another quote.
    store->addItemToJob(id, "screen");
    // A second screen is another offer, so the quote takes today's date, today's name and today's
    // 3 days.
    const QString another = print(JobDoc::quote, "quote_changed");
    EXPECT_EQ(missingIn(another.simplified(), {"Date 20.04.2026", "Valid until 23.04.2026", "Anna Berg"}), QStringList());
}

TEST_F(AJobOfMarch, BillsWhatAPcWithAFastClockWrote) {
    // The clock goes from 10:00 to 10:02 for the edits and back to 10:00 for the invoice, so title
    // and name carry a later time than the invoice that has to show them.
    passTime(2min);
    store->editJob(id, [](Job& job) { job.repairTitle = "Screen replaced"; });
    const auto rename = [&](const QString& name) {
        Customer anna = *store->customer("anna");
        anna.name = name;
        store->upsertCustomer(anna);
    };
    rename("Lund & Co");
    passTime(-2min);
    store->issueInvoice(id);
    EXPECT_EQ(missingIn(print(JobDoc::invoice, "invoice_fast_clock"), {"Lund & Co", "Screen replaced"}), QStringList());

    passTime(5min);
    rename("Lund & Sons");
    passTime(-2min);
    store->correctInvoice(id);
    EXPECT_EQ(missingIn(print(JobDoc::invoice, "invoice_fast_clock"), {"Lund & Sons", "Corrected"}), QStringList());
}

TEST_F(AJobOfMarch, KeepsItsInvoiceUntilTheCustomersNameIsCorrected) {
    store->editJob(id, [](Job& job) { job.repairTitle = "Screen replaced"; });
    store->approveQuote(id);
    store->setStatus(id, JobStatus::ready);
    passTime(24h);
    // Handing over bills the job as well, here on 7 March, for the 499 that are paid at once.
    store->handOver(id, paying(499, "Card"));
    const QString invoice = print(JobDoc::invoice, "invoice_march");
    const CreditNote note =
        store->creditJob(id, {.amount = 50, .reason = "Scratch", .settlement = Settlement::refund, .refundMethod = "Card"});
    const auto creditNote = [&] { return linesOf(creditNotePaper(*store, note, store->job(id), nullptr).pdf()); };
    // The papers of April are held against these and not against the first print, since the credit
    // of 50 has come onto the invoice in between.
    const QString credited = print(JobDoc::invoice, "invoice_credited"), credit = creditNote();
    store->updateSettings([](AppSettings& shop) { shop.registrationNo = "DK12345678"; });  // missed on the first invoice
    // A number entered later does not slip onto the invoice by itself. It only makes the shop's
    // side correctable, while the customer's side still matches.
    EXPECT_EQ(print(JobDoc::invoice, "invoice_credited"), credited);
    EXPECT_TRUE(store->isCorrectable(*store->job(id), InvoiceParty::shop));
    EXPECT_FALSE(store->isCorrectable(*store->job(id)));
    EXPECT_EQ(missingIn(invoice, {"Anna Lund", "Havnegade 12", "WORK CARRIED OUT Screen replaced", "Paid in full"}),
              QStringList());

    april();
    store->editJob(id, [](Job& job) {
        job.repairTitle = "Cleaned";
        job.warrantyDays = 0;
    });
    EXPECT_EQ(print(JobDoc::invoice, "invoice_april"), credited);
    EXPECT_EQ(creditNote(), credit);

    passTime(1h);
    store->correctInvoice(id);
    EXPECT_FALSE(store->isCorrectable(*store->job(id)));
    // A correction of the customer brings the new name and the registration number that was
    // missing, but leaves the address from which the shop billed.
    for (const QString& paper : {print(JobDoc::invoice, "invoice_corrected"), creditNote()})
        EXPECT_EQ(missingIn(paper, {"Anna Berg", "Corrected 20.04.2026", "Havnegade 12", "DK12345678"}), QStringList());

    // The shop has moved since and takes another currency. Who says that its old address was wrong changes no amount.
    EXPECT_TRUE(store->isCorrectable(*store->job(id), InvoiceParty::shop));
    // Yen has no decimals, so 499,00 on the paper shows that the amounts are kept as billed.
    store->updateSettings([](AppSettings& shop) { shop.applyCurrency("JPY"); });
    store->correctInvoice(id, InvoiceParty::shop);
    const QString moved = print(JobDoc::invoice, "invoice_shop_corrected");
    EXPECT_EQ(missingIn(moved, {"Anna Berg", "Parkvej 1", "499,00"}), QStringList());
    EXPECT_FALSE(moved.contains(u'¥'));
}
