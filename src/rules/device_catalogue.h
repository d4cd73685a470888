#pragma once
#include <QList>
#include <QString>
#include <optional>

#include "models/enums.h"

struct Device;

/// One known device model.
struct CatalogDevice {
    QString brand, model;
    DeviceType type = DeviceType::other;
    DeviceOs os = DeviceOs::other;
    int year = 0;
    double screen = 0;           ///< diagonal in inches
    std::optional<int> battery;  ///< mAh

    QString specs() const;  ///< "2023 · 6.1″ · 3274 mAh"
};

/// The device models that ship with the program, for suggestions while one is typed.
class DeviceCatalog {
public:
    /// Reads the catalogue, once; one that cannot be read is empty.
    static void load();
    static const QList<CatalogDevice>& all();

    /// At most twelve models, the best match first and the newer one of equals.
    static QList<CatalogDevice> search(const QString& query);
    static std::optional<CatalogDevice> forDevice(const Device& device);
    /// As recorded, else of whoever alone makes the model. Empty where a name such as "13" may be anybody's.
    static QString brandOf(const Device& device);
    static QString brandsSummary();  ///< what the catalogue covers

    /// The models of a catalogue file; empty when any of it is wrong.
    static QList<CatalogDevice> read(const QByteArray& json);
};
