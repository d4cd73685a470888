#include "billing_fixture.h"

using namespace ui;

namespace {

class RepairForms : public BillingTest {
protected:
    QString textOf(QWidget& window, const QString& field) {
        return qobject_cast<QLineEdit*>(drive::findField(window, field))->text();
    }
};

TEST_F(RepairForms, keepWhatIsTypedOnTheJob) {
    const QString id = addJob(0);
    TabWindow tab(id);
    drive::show(tab, {800, 900});
    drive::click(tab, "More documents");
    const struct {
        const char *field, *typed;
        std::function<bool(const Job&)> isKept;
    } cases[] = {
        {"Days to complete", "2,5", [](const Job& job) { return job.formDays == 3; }},
        {"Days to complete", "", [](const Job& job) { return !job.formDays; }},
        {"Valid for (days)", "10", [](const Job& job) { return job.formValidityDays == 30; }},
        {"Valid for (days)", "45", [](const Job& job) { return job.formValidityDays == 45; }},
        {"Maximum price incl. VAT (DKK)", "1.250,5", [](const Job& job) { return job.formMaxPrice == 1250.5; }},
        {"Maximum price incl. VAT (DKK)", ",", [](const Job& job) { return !job.formMaxPrice; }},
    };
    for (const auto& c : cases) {
        drive::type(tab, c.field, c.typed);
        EXPECT_TRUE(c.isKept(job(id))) << c.field << ": " << c.typed;
        EXPECT_EQ(textOf(tab, c.field), QString(c.typed)) << "as long as somebody types";
    }
    EXPECT_TRUE(drive::shows(tab,
                             "Fill in before issuing: Type of repair suggested, Price for repair: calculation method and "
                             "maximum price, Time to complete the repair"));
    drive::grab(tab, "form_open");
    drive::click(tab, "Mark as given today");
    EXPECT_TRUE(job(id).formIssuedAt);
    EXPECT_TRUE(drive::shows(tab, "Given again today"));
}

TEST_F(RepairForms, areGivenOnlyComplete) {
    showDesk();
    const QString id = addJob(100, JobStatus::diagnosing);
    store->updateSettings([](AppSettings& s) { s.phone.clear(); });
    start(giveForm(id));
    type("Days to complete", "3");
    EXPECT_TRUE(shows("Fill in before issuing: Telephone number"));
    EXPECT_FALSE(drive::find(desk, "Give the 30-day quote")->isEnabled());
    picture("form_dialog");
    click("Cancel");
    EXPECT_FALSE(given);
    EXPECT_FALSE(job(id).formIssuedAt);

    store->updateSettings([](AppSettings& s) { s.phone = "70 12 34 56"; });
    printer.isDismissed = true;
    start(giveForm(id));
    type("Days to complete", "3");
    click("Give the 30-day quote");
    ASSERT_TRUE(drive::waitUntil([&] { return ended; }));
    EXPECT_FALSE(given || job(id).formIssuedAt || job(id).quoteSentAt) << "nothing was printed";
    store->editJob(id, [](Job& job) { job.formDays.reset(); });
    printer.asked.clear();

    start(giveForm(id));
    type("Days to complete", "0,4");
    EXPECT_FALSE(drive::find(desk, "Give the 30-day quote")->isEnabled());
    type("Days to complete", "0,5");
    click("Give the 30-day quote");
    ASSERT_TRUE(drive::waitUntil([&] { return ended; }));
    EXPECT_TRUE(given);
    EXPECT_EQ(job(id).formDays, 1);
    EXPECT_EQ(job(id).status, JobStatus::awaitingApproval);
    EXPECT_EQ(printer.asked, QStringList{"Repair-information-form_" + job(id).number + ".pdf"});
    EXPECT_TRUE(shows("Quote to approve: tell Anna Berg?"));

    store->editJob(id, [](Job& job) {
        job.formDays.reset();
        job.promisedAt = DateTime::now().dayAfter(5);
    });
    start(giveForm(id));
    ASSERT_TRUE(drive::waitUntil([&] { return ended; })) << "the promise fills the last gap";
    EXPECT_EQ(job(id).formDays, 5);
}

}  // namespace
