#include <gtest/gtest.h>
#include <hidapi/hidapi.h>

#include <QSignalSpy>

#include "bench/meter_source.h"

/// Plays what is plugged in: two cables of the same kind, of which only the second leads to a meter.
struct hid_device_ {
    bool isMeter = false;
    QByteArray answer;
};

extern "C" {
hid_device_info* hid_enumerate(unsigned short vendor, unsigned short) {
    static char places[2][2] = {"1", "2"};
    static hid_device_info devices[2]{};
    for (int i = 0; i < 2; ++i) devices[i].path = places[i];
    devices[0].next = &devices[1];
    return vendor == 0x1A86 ? devices : nullptr;
}
void hid_free_enumeration(hid_device_info*) {}
hid_device* hid_open_path(const char* place) { return new hid_device{.isMeter = *place == '2', .answer = {}}; }
void hid_close(hid_device* device) { delete device; }
int hid_send_feature_report(hid_device*, const unsigned char*, size_t size) { return int(size); }
int hid_write(hid_device* device, const unsigned char*, size_t size) {
    if (device->isMeter) device->answer = QByteArray::fromHex("13ABCD1002302020332E3739350108303030 0399CBF76B");
    return int(size);
}
int hid_read_timeout(hid_device* device, unsigned char* report, size_t, int) {
    const QByteArray answer = std::exchange(device->answer, {});
    std::ranges::copy(answer, report);
    return int(answer.size());
}
}

TEST(UsbCables, theMeterIsFoundBehindAnotherInstrument) {
    ConnectedMeter meter(usbMeterTransport(), std::make_unique<UsbMeterProtocol>());
    std::string shown;
    QObject::connect(&meter, &MeterSource::reading,
                     [&](const MeterReading& reading) { shown = reading.display().toStdString(); });
    QSignalSpy readings(&meter, &MeterSource::reading);
    meter.start();
    readings.wait(20000);
    EXPECT_EQ(shown, "3.795 V");
}
