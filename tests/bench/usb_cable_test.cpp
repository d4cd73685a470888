#include <gtest/gtest.h>
#include <hidapi/hidapi.h>

#include <QSignalSpy>
#include <QTest>

#include "bench/meter_source.h"

/// Plays what is plugged in: cables of the same kind, of which some lead to a meter.
static QByteArray pluggedIn, meters;

struct hid_device_ {
    char place;
    QByteArray answer;
};

extern "C" {
hid_device_info* hid_enumerate(unsigned short vendor, unsigned short) {
    static char places[3][2];
    static hid_device_info devices[3];
    const qsizetype count = vendor == 0x1A86 ? pluggedIn.size() : 0;
    for (qsizetype i = 0; i < count; ++i) {
        places[i][0] = pluggedIn[i];
        devices[i] = {};
        devices[i].path = places[i];
        if (i) devices[i - 1].next = &devices[i];
    }
    return count ? devices : nullptr;
}
void hid_free_enumeration(hid_device_info*) {}
hid_device* hid_open_path(const char* place) { return new hid_device{.place = *place, .answer = {}}; }
void hid_close(hid_device* device) { delete device; }
int hid_send_feature_report(hid_device*, const unsigned char*, size_t size) { return int(size); }
int hid_write(hid_device* device, const unsigned char*, size_t size) {
    if (meters.contains(device->place)) device->answer = QByteArray::fromHex("13ABCD1002302020332E3739350108303030 0399CBF76B");
    return int(size);
}
int hid_read_timeout(hid_device* device, unsigned char* report, size_t, int) {
    if (!pluggedIn.contains(device->place)) return -1;
    const QByteArray answer = std::exchange(device->answer, {});
    std::ranges::copy(answer, report);
    return int(answer.size());
}
}

TEST(UsbCables, theMeterIsFoundBehindAnotherInstrument) {
    pluggedIn = "12", meters = "2";
    ConnectedMeter meter(usbMeterTransport(), std::make_unique<UsbMeterProtocol>());
    std::string shown;
    QObject::connect(&meter, &MeterSource::reading,
                     [&](const MeterReading& reading) { shown = reading.display().toStdString(); });
    QSignalSpy readings(&meter, &MeterSource::reading);
    meter.start();
    readings.wait(20000);
    EXPECT_EQ(shown, "3.795 V");
}

/// The other one lies at another point, perhaps on another bench.
TEST(UsbCables, aMeterThatWasUnpluggedIsWaitedForBesideAnotherOne) {
    pluggedIn = "12", meters = "123";
    ConnectedMeter meter(usbMeterTransport(), std::make_unique<UsbMeterProtocol>());
    QSignalSpy readings(&meter, &MeterSource::reading);
    meter.start();
    ASSERT_TRUE(readings.wait(20000));
    pluggedIn = "24";  // the other meter, and an instrument that comes just now
    while (meter.link() != MeterLink::lost) QTest::qWait(10);
    readings.clear();
    EXPECT_FALSE(readings.wait(3000));
    pluggedIn = "243";  // it comes back in another place
    EXPECT_TRUE(readings.wait(20000));
}
