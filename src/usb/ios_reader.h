#pragma once
#include <QCoroTask>
#include <QVariantMap>

#include "usb/device_report.h"

/// What an Apple device answered to each question; empty where it refused.
struct AppleAnswers {
    QVariantMap about;  ///< who it is
    QVariantMap disk, charge, battery;
    std::optional<bool> findMy;  ///< only "yes" means something
};

/// "iPhone 13" for iPhone14,5.
QString appleModelName(const QString& productType, const QString& deviceClass);
/// What the answer to a refused pairing means for the user.
QString pairHint(const QString& answer);
/// Of what idevicediagnostics printed: the battery's own numbers, wherever they stand.
QVariantMap appleBattery(const QString& diagnostics);
/// Throws ShopError when the device told nothing about itself.
DeviceReport appleReport(const QString& udid, const AppleAnswers& answers, DateTime now = DateTime::now());

/// Reads iPhones and iPads through the tools of the ideviceinfo family. All may throw ToolMissingException.
class IosReader {
public:
    static QCoro::Task<QList<UsbDevice>> list();
    /// Asks the device to trust this computer, and waits up to a minute until the user tapped "Trust" on it.
    /// Gives up once that is no longer wanted. Returns what the user should do; empty: the device trusts it.
    static QCoro::Task<QString> pair(QString udid, std::function<bool()> isWanted);
    static QCoro::Task<DeviceReport> read(QString udid);
};
