#include <boost/json.hpp>
#include <cmath>

#include "models/data_file.h"
#include "models/json_read.h"
#include "models/reading_value.h"
#include "util/json.h"

namespace {

template <class T>
T read(const char* text) {
    return T::fromJson(parseJson(text).get_object());
}

}  // namespace

TEST(ReadingValues, Tolerant) {
    struct Case {
        const char* json;
        const char* s;
        double d;
        int i;  ///< with the fallback 9
    };
    for (const Case& c : {
             Case{"null", "", 0, 9},
             {"true", "true", 0, 9},
             {"12", "12", 12, 12},
             {"7.9", "7.9", 7.9, 7},
             {"5.0", "5.0", 5, 5},
             {"\"12.5\"", "12.5", 12.5, 9},
             {"\"42\"", "42", 42, 42},
             {"\"12,5\"", "12,5", 0, 9},
             {"\"1e999\"", "1e999", 0, 9},
             {"\"NaN\"", "NaN", 0, 9},
             {"1e300", "1e+300", 1e300, std::numeric_limits<int>::max()},
             {"-99999999999", "-99999999999", -99999999999, std::numeric_limits<int>::min()},
             {"\"99999999999\"", "99999999999", 99999999999, std::numeric_limits<int>::max()},
             {"[1]", "[1]", 0, 9},
         }) {
        const boost::json::value value = parseJson(c.json);
        EXPECT_EQ(models::text(&value), c.s) << c.json;
        EXPECT_EQ(models::number(&value), c.d) << c.json;
        EXPECT_EQ(models::integer(&value, 9), c.i) << c.json;
    }
    EXPECT_EQ(models::integer(nullptr, 9), 9);
}

TEST(ReadingRecords, Fallbacks) {
    EXPECT_EQ(read<Job>(R"({"status":"testing"})").status, JobStatus::repairing);
    EXPECT_EQ(read<Job>(R"({"status":"Ready"})").status, JobStatus::intake);
    EXPECT_EQ(read<Job>(R"({"taxRate":null})").taxRate, std::nullopt);
    EXPECT_EQ(read<Job>(R"({"taxRate":0})").taxRate, 0);
    EXPECT_EQ(read<Job>(R"({"taxRate":"x"})").taxRate, 0);
    EXPECT_EQ(read<Job>(R"({"pricesIncludeTax":"true"})").pricesIncludeTax, std::nullopt);
    EXPECT_EQ(read<Job>(R"({"intakeTerms":["a",3]})").intakeTerms, QStringList({"a", "3"}));
    EXPECT_TRUE(read<LineItem>("{}").isPart);
    EXPECT_FALSE(read<CreditLine>("{}").isPart);
    EXPECT_EQ(read<CreditLine>(R"({"source":"x"})").source, 0);
    EXPECT_EQ(read<CreditLine>("{}").source, std::nullopt);
    EXPECT_TRUE(read<CheckResult>("{}").isCustom());
    EXPECT_EQ(read<BoardReading>(R"({"id":""})").id, "");
    EXPECT_NE(read<BoardReading>("{}").id, "");
    EXPECT_EQ(read<PriceItem>(R"({"deviceType":"toaster"})").deviceType, DeviceType::other);
    EXPECT_EQ(read<PriceItem>("{}").deviceType, std::nullopt);
    EXPECT_EQ(read<PriceItem>(R"({"minStock":"x","stock":"7.5"})").minStock, 1);
    EXPECT_EQ(read<OrderLine>(R"({"qty":"2","received":"1"})").qty, 2);
    EXPECT_EQ(read<OrderLine>(R"({"qty":"two"})").qty, 1);
    EXPECT_EQ(read<Appointment>(R"({"minutes":45.9})").minutes, 45);
    EXPECT_EQ(read<Customer>(R"({"cvr":"1"})").registrationNo, "1");
    EXPECT_EQ(read<Customer>(R"({"cvr":"1","registrationNo":""})").registrationNo, "");
    EXPECT_EQ(read<Purchase>(R"({"rate":"x"})").rate, 0);
    EXPECT_EQ(read<CashUp>(R"({"byMethod":{"Card":10,"Cash":5.5}})").byMethod.keys(), QStringList({"Card", "Cash"}));
    EXPECT_EQ(read<StaffProfile>(R"({"permissions":["refunds","x",1]})").permissions,
              QList({Permission::refunds, Permission::counter, Permission::invoices, Permission::discounts}));
    EXPECT_EQ(read<StaffProfile>(R"({"permissions":[],"permsVersion":2})").permissions, QList<Permission>());
}

TEST(ReadingRecords, BoardReadings) {
    struct Case {
        const char *typed, *millivolts;
    };
    for (const Case& c : {Case{"0,512", "512"},
                          {" 512 ", "512"},
                          {"0.5123", "512.3"},
                          {"2.9", "2900"},
                          {"3.0", "3.0"},
                          {"512.5", "512.5"},
                          {"-0.6", "-600"},
                          {"OL", "OL"},
                          {"x.y", "x.y"}})
        EXPECT_EQ(diodeMillivolts(c.typed), c.millivolts);

    struct Number {
        double value;
        const char *plain, *diode;
    };
    for (const Number& n : {Number{2.6, "2.6", "3"},
                            {-2.5, "-2.5", "-3"},
                            {0.1 + 0.2, "0.3", "0"},
                            {1e-7, "0.0000001", "0"},
                            {1e-13, "0", "0"},
                            {-0.0, "0", "0"},
                            {1200.123456789, "1200.12346", "1200.12346"},
                            {123456789123, "123456789000", "123456789000"}}) {
        EXPECT_EQ(plainNumber(n.value), n.plain);
        EXPECT_EQ(storedDiode(n.value), n.diode);
    }

    EXPECT_EQ((BoardReading{.net = "VCC", .part = "U1", .pin = "3"}.where()), "U1.3 · VCC");
    EXPECT_EQ((BoardReading{.net = "VCC"}.where()), "VCC");
    EXPECT_EQ((BoardReading{.part = "C5"}.where()), "C5");
    EXPECT_EQ((BoardReading{.value = "0.512"}.display()), "512 mV");
    EXPECT_EQ((BoardReading{.kind = ReadingKind::voltage, .value = "3.3"}.display()), "3.3 V");
}

TEST(Manuals, MatchAModelAndItsVariants) {
    const auto matches = [](const char* brand, const char* model, const char* deviceBrand, const char* deviceModel) {
        return ManualEntry{.brand = brand, .model = model}.matches(deviceBrand, deviceModel);
    };
    EXPECT_TRUE(matches("Apple", "iPhone 13", "APPLE", "iPhone 13 Pro"));
    EXPECT_TRUE(matches("Apple", "iPhone 13 Pro", "apple", "iPhone-13"));
    EXPECT_TRUE(matches("", "iPhone 13", "Any", "iphone 13"));
    EXPECT_TRUE(matches("", "", "", ""));
    EXPECT_FALSE(matches("Apple", "iPhone 13", "Apple", "iPhone 13mini"));
    EXPECT_FALSE(matches("Apple", "iPhone 13", "Samsung", "iPhone 13"));
}
