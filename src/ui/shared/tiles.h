#pragma once
#include "models/customer.h"
#include "models/device.h"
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

struct DeviceTile {
    Device device;
    bool namesOwner = false;
    UI_ELEMENT(StackWidget)
};

struct CustomerTile {
    Customer customer;
    UI_ELEMENT(StackWidget)
};

}  // namespace ui
