#include "insights/repair_form.h"

#include <gmock/gmock.h>

#include "models/device.h"
#include "models/format.h"
#include "models/job.h"
#include "models/settings.h"

namespace {

class RepairForm : public testing::Test {
protected:
    RepairForm() {
        setClock([] { return DateTime::local(2026, 1, 20, 16, 30); });
        Fmt::setSettings(&settings);
        settings.businessName = "Fixit";
        settings.address = "Havnegade 12";
        settings.city = "8000 Aarhus C";
        settings.phone = "70 12 34 56";
        settings.email = "hej@fixit.example";
        settings.taxRate = 25;
        settings.diagnosisFee = 40;
        settings.pricesIncludeTax = false;
        device.brand = "Fairwind";
        device.model = "Pocket 5";
        device.type = DeviceType::phone;
        job.problem = "Cracked screen";
        job.formDays = 3;
        job.lineItems = {{.description = "Display", .qty = 1, .unitPrice = 100}};
    }
    ~RepairForm() override {
        Fmt::setSettings(nullptr);
        setClock(nullptr);
    }
    RepairFormData form() const { return repairFormData(job, settings, "Anna", &device); }
    std::string value(const QString& key) const { return row(key).value.toStdString(); }
    RepairFormRow row(const QString& key) const {
        for (const RepairFormRow& row : form().rows())
            if (row.key == key) return row;
        return {};
    }

    AppSettings settings;
    Device device;
    Job job;
};

TEST_F(RepairForm, statesTheWholeOfferOfAJob) {
    job.formValidityDays = 45;
    job.findings = "Frame bent";
    EXPECT_EQ(form().missing(), QStringList());
    EXPECT_EQ(form().validUntil, DateTime::local(2026, 3, 6));
    EXPECT_EQ(value("c"), "Fairwind Pocket 5 · Phone");
    EXPECT_EQ(value("d.defect"), "Cracked screen\nDiagnosis: Frame bent");
    for (const char* vague : {"", "Diagnostics only", "Custom repair"}) {
        job.repairTitle = vague;
        EXPECT_EQ(value("d.repair"), "Display") << "the lines tell what nobody wrote down";
    }
    EXPECT_EQ(value("e"), (fmtMoney(125) + " (incl. VAT 25%)").toStdString());
    EXPECT_EQ(value("f"), "Within 3 days");
    EXPECT_EQ(value("k"), ("Warranty on the repair: 90 days.\nDiagnostic service: " + fmtMoney(50) +
                           " (incl. VAT 25%), charged only if you decline the repair.")
                              .toStdString());
    EXPECT_EQ(form().serviceRows.size(), 10);
    job.formReplacement = true;
    EXPECT_EQ(value("g.cost"), "Free of charge");
    EXPECT_EQ(row("h").number, "8");
}

TEST_F(RepairForm, namesWhatItCannotBeGivenWithout) {
    job.lineItems.clear();
    job.formMaxPrice = 200;
    settings.phone = " ";
    settings.businessName.clear();
    settings.registrationNo = "12345678";
    settings.address.clear();
    settings.city.clear();
    settings.countryName = "Denmark";
    EXPECT_EQ(form().missing(),
              (QStringList{"Name of the repairer", "Geographical address", "Telephone number", "Type of repair suggested",
                           "Price for repair: calculation method and maximum price", "Place to hand over the goods"}));
    EXPECT_EQ(value("e"), ("Maximum price: " + fmtMoney(200) + " (incl. VAT 25%)").toStdString());
    EXPECT_EQ(value("b.address"), "Denmark");

    for (const int days : {0, -4}) {
        job.formDays = days;
        EXPECT_TRUE(row("f").missing) << days;
        EXPECT_EQ(value("f"), "") << "nobody can promise that";
    }
}

TEST_F(RepairForm, offersNoParcelAsARepair) {
    const LineItem display =
        std::exchange(job.lineItems, {{.description = "Return shipping", .qty = 1, .unitPrice = 8, .isPart = false}}).first();
    EXPECT_TRUE(row("e").missing && row("d.repair").missing);
    job.lineItems << display;
    EXPECT_EQ(value("e"), (fmtMoney(125) + " (incl. VAT 25%)").toStdString());
    EXPECT_THAT(value("i"), testing::HasSubstr("Return shipping: " + fmtMoney(10).toStdString()));
    job.taxRate = 0;
    EXPECT_EQ(value("e"), fmtMoney(100).toStdString()) << "who charges no tax names none";
}

TEST_F(RepairForm, takesDaysAndValidityFromTheJob) {
    job.formValidityDays = 10;
    EXPECT_EQ(form().validUntil, DateTime::local(2026, 2, 19));
    const struct {
        std::optional<int> promisedIn, days;
    } cases[] = {{{}, {}}, {-1, 1}, {0, 1}, {1, 1}, {10, 10}, {100, 100}};  // the clocks change within the last
    for (const auto& [promisedIn, days] : cases) {
        job.formDays = 0;
        job.promisedAt.reset();
        if (promisedIn) job.promisedAt = DateTime::now().dayAfter(*promisedIn) + std::chrono::hours(9);
        prefillRepairForm(job);
        EXPECT_EQ(job.formDays, days);
        EXPECT_EQ(job.formValidityDays, 30);
    }
}

}  // namespace
