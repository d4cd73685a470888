#pragma once
#include "models/device.h"
#include "ui/kit/kit.h"

struct CatalogDevice;  // rules/device_catalogue.h

namespace ui {

/// A new device, of the kind that the shop took in last.
Device newDeviceFor(const QString& customerId);

/// Of which kind a device is that a form describes, and what it runs. Both follow the model of a new one while that is
/// typed, until somebody chooses them.
class DeviceKind : public QObject {
    Q_OBJECT
public:
    DeviceKind(const Device& device, bool isNew, TextValue& brand, TextValue& model);

    DeviceType type() const { return m_type; }
    DeviceOs os() const { return m_os; }
    void choose(DeviceType type);
    /// What nobody chose.
    void set(DeviceType type, DeviceOs os);
    /// Of a form that was left: where they differ from what its model brings, they were chosen.
    void goOnWith(DeviceType type, DeviceOs os);

    View osPicker();
    View versionField(TextValue& version) const;
    /// What the model's field offers; whoever takes a model has its brand and kind as well.
    Suggest models();
    /// The same for who typed all that tells it from others: "galaxy a54" of "Samsung Galaxy A54 5G".
    void takeOnlyModel();

signals:
    void changed();

private:
    void take(const CatalogDevice& known);
    void followModel();

    const bool m_isNew;
    TextValue &m_brand, &m_model;
    DeviceType m_type;
    DeviceOs m_os;
    bool m_choseType = false, m_choseOs = false;
};

}  // namespace ui
