#pragma once
#include "models/customer.h"
#include "models/job.h"
#include "ui/kit/kit.h"

/// The rows in which lists show the shop's records. A click opens the record's page.
/// Give each the record's id as its key: JobTile{job}.key(job.id).
namespace ui {

struct JobTile {
    Job job;
    bool namesCustomer = false;
    bool selected = false;
    Action onTap = {};  ///< instead of opening the job
    UI_ELEMENT(StackWidget)
};

/// What the shop has to do with a device: a list counts it once for all its rows.
struct DeviceWork {
    int openJobs = 0;
    std::optional<int> score = {};  ///< the latest
    DateTime scoredAt = {};
};
QHash<QString, DeviceWork> workByDevice();

struct DeviceTile {
    Device device;
    DeviceWork work;
    bool namesOwner = false;
    UI_ELEMENT(StackWidget)
};

/// The same for a customer.
struct CustomerWork {
    int activeJobs = 0, devices = 0;
};
QHash<QString, CustomerWork> workByCustomer();

struct CustomerTile {
    Customer customer;
    CustomerWork work;
    UI_ELEMENT(StackWidget)
};

}  // namespace ui
