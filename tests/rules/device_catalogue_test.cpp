#include "rules/device_catalogue.h"

#include <set>

#include "models/device.h"
#include "models/manual.h"

namespace {

class Catalogue : public testing::Test {
protected:
    void SetUp() override { DeviceCatalog::load(); }

    static QStringList found(const QString& query) {
        QStringList models;
        for (const CatalogDevice& device : DeviceCatalog::search(query)) models += device.model;
        return models;
    }
    static std::optional<CatalogDevice> entryOf(const QString& brand, const QString& model) {
        Device device;
        device.brand = brand;
        device.model = model;
        return DeviceCatalog::forDevice(device);
    }
};

TEST_F(Catalogue, HoldsEachModelOnceAndComplete) {
    EXPECT_GT(DeviceCatalog::all().size(), 500);
    std::set<QString> names;
    for (const CatalogDevice& device : DeviceCatalog::all()) {
        EXPECT_TRUE(names.insert(ManualEntry::norm(device.brand + ' ' + device.model)).second) << device.model.toStdString();
        EXPECT_TRUE(device.type != DeviceType::other && device.os != DeviceOs::other) << device.model.toStdString();
        EXPECT_TRUE(device.year >= 2007 && device.year <= 2026 && device.screen > 3 && device.screen < 18)
            << device.model.toStdString();
        EXPECT_TRUE(!device.battery || (*device.battery > 1000 && *device.battery < 12000)) << device.model.toStdString();
    }
}

TEST_F(Catalogue, SuggestsTheBestMatchFirst) {
    const QStringList iphones = found(" iPhone-15 ");
    EXPECT_EQ(iphones[0], "iPhone 15");
    EXPECT_TRUE(iphones.contains("iPhone 15 Pro Max"));
    EXPECT_EQ(found("samsung galaxy s24+")[0], "Galaxy S24+");
    EXPECT_EQ(found("s24+"), QStringList("Galaxy S24+"));
    EXPECT_FALSE(found("15 pro").contains("iPhone 15"));
    EXPECT_EQ(found("galaxy").size(), 12);
    EXPECT_EQ(DeviceCatalog::search("galaxy s")[0].year, 2010) << "the exact name goes before newer ones";
    EXPECT_EQ(DeviceCatalog::search("galaxy s")[1].year, 2025);
    EXPECT_EQ(found(" - "), QStringList());
}

TEST_F(Catalogue, KnowsAStoredDevice) {
    EXPECT_EQ(entryOf("", "iphone 15 pro")->specs(), "2023 · 6.1″ · 3274 mAh");
    EXPECT_EQ(entryOf("Apple", "iPad Pro 13\" (M4)")->specs(), "2024 · 13″");
    EXPECT_FALSE(entryOf("Samsung", "iPhone 13"));
    EXPECT_FALSE(entryOf("Apple", " "));
}

TEST_F(Catalogue, KnowsAMakerOnlyWhereItIsCertain) {
    const auto maker = [](const QString& brand, const QString& model) {
        return DeviceCatalog::brandOf({.brand = brand, .model = model});
    };
    EXPECT_EQ(maker("", "iphone 13"), "Apple");
    EXPECT_EQ(maker("Refurbished", "iPhone 13"), "Refurbished");
    for (const char* model : {"13", "13 Pro", "Pad 6", "iPhone", "iPhone 13 128 GB", ""})
        EXPECT_EQ(maker("", model), "") << model;
}

TEST_F(Catalogue, IsEmptyWhenAnythingInTheFileIsWrong) {
    const auto read = DeviceCatalog::read(R"([{"brand":"A","model":7,"type":"x","year":2020.9,"screen":6,"battery":null}])");
    ASSERT_EQ(read.size(), 1);
    EXPECT_EQ(read[0].model, "7");
    EXPECT_EQ(read[0].type, DeviceType::other);
    EXPECT_EQ(read[0].year, 2020);
    for (const char* wrong : {"", "{}", "[1]", R"([{"brand":"A","model":"B","screen":6}])", R"([{"year":"2020","screen":6}])"})
        EXPECT_TRUE(DeviceCatalog::read(wrong).isEmpty()) << wrong;
}

}  // namespace
