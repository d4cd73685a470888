#pragma once
#include <QCoroTask>

#include "usb/device_report.h"

/// What an Android phone answered to each question. Many phones refuse some of them.
struct AndroidAnswers {
    QString properties;            ///< of getprop
    QString battery;               ///< of the battery service
    QString data, memory, su;      ///< of df, of /proc/meminfo, and where su lies
    QString cycles, full, design;  ///< of the battery's own files
};

/// The phones and tablets that `adb devices -l` lists, but for those reached over the network.
QList<UsbDevice> androidDevices(const QString& listing);
/// Throws ShopError when the phone told nothing about itself.
DeviceReport androidReport(const QString& id, const AndroidAnswers& answers, DateTime now = DateTime::now());

/// Reads phones with USB debugging on, through adb. Both throw a ShopError when adb is missing or does not work.
class AndroidReader {
public:
    static QCoro::Task<QList<UsbDevice>> list();
    static QCoro::Task<DeviceReport> read(QString id);
};
