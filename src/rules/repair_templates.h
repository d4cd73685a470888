#pragma once
#include <QList>
#include <QStringList>

#include "models/enums.h"

/// A named repair with its usual steps, in English source texts.
struct RepairTemplate {
    QString name;
    QList<DeviceType> types;  ///< empty: every type
    QStringList steps;

    bool appliesTo(DeviceType type) const { return types.isEmpty() || types.contains(type); }
};

/// The built-in templates, in the order in which they are offered.
const QList<RepairTemplate>& repairTemplates();
