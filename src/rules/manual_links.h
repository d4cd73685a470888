#pragma once
#include <QList>
#include <QUrl>

#include "models/device.h"

/// A place on the web where a device's manual may be found; its texts are translated.
struct ManualSource {
    QString title;
    QString description;
    QUrl url;
    bool official = false;  ///< from the device's maker
};

/// Best first; empty for a device without brand and model.
QList<ManualSource> manualSourcesFor(const Device& device);
