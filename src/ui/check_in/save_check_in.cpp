#include "ui/check_in/save_check_in.h"

#include "ui/shared/common.h"
#include "ui/shared/shop.h"
#include "util/joined.h"

namespace ui {
namespace {

Customer describedCustomer(const CheckInForm& form) {
    Customer customer;
    customer.kind = form.kind;
    customer.name = form.custName.trimmed();
    customer.phone = form.custPhone.trimmed();
    customer.email = form.custEmail.trimmed();
    return customer;
}

Device describedDevice(const CheckInForm& form) {
    Device device;
    device.customerId = form.customerId;
    device.type = form.type;
    device.brand = form.brand.trimmed();
    device.model = form.model.trimmed();
    device.serial = form.serial.trimmed();
    device.assetTag = form.asset.trimmed();
    device.os = form.os;
    if (device.os != DeviceOs::none) device.osVersion = form.osVersion.trimmed();
    return device;
}

QString listed(QStringList chips, const TextValue& more) {
    return joined(chips << more.trimmed(), ", ");
}

void describeJob(Job& job, const CheckInForm& form, bool isSigned) {
    job.customerId = form.customerId;
    job.deviceId = form.deviceId;
    job.problem = form.problem.trimmed();
    job.technician = form.technician;
    job.accessories = listed(form.accessories, form.accessoriesMore);
    job.condition = listed(form.condition, form.conditionMore);
    job.unlockKind = form.unlockKind;
    job.unlockCode = form.unlockKind == UnlockKind::code ? form.unlockCode.text() : QString();
    job.unlockPattern = form.unlockKind == UnlockKind::pattern ? form.pattern : QString();
    if (isSigned) job.intakeTerms = store().settings().intakeTerms;
}

}  // namespace

QString saveCheckIn(CheckInForm& form, bool isSigned) {
    if (!form.customer()) {
        const Customer customer = describedCustomer(form);
        store().upsertCustomer(customer);
        form.customerId = customer.id;
        form.newCustomer = false;
    }
    if (!form.device()) {
        const Device device = describedDevice(form);
        store().upsertDevice(device);
        form.deviceId = device.id;
        form.newDevice = false;
    }
    if (!store().job(form.jobId))
        form.jobId = store().createJob(form.customerId, form.deviceId, form.problem.trimmed(), form.technician).id;

    store().editJob(form.jobId, [&](Job& job) { describeJob(job, form, isSigned); });
    store().editAppointment(form.appointmentId, [&](Appointment& visit) {
        if (visit.jobId.isEmpty()) visit.jobId = form.jobId;
    });
    if (form.byPost) {
        const QString address = form.returnAddress.isBlank() ? form.customer()->address : form.returnAddress.text();
        store().markByPost(form.jobId, address, form.inboundTracking.text());
    }
    return form.jobId;
}

Task<bool> saveCheckInMedia(QString jobId, QList<CheckInPhoto> photos, QByteArray signature) {
    try {
        for (const CheckInPhoto& photo : photos) co_await store().addPhoto(jobId, photo.picked.bytes, photo.picked.extension);
        if (!signature.isEmpty()) co_await store().setSignature(jobId, signature, false);
        co_return true;
    } catch (const std::exception& error) {
        friendlyError(error);  // logs it
        co_return false;
    }
}

}  // namespace ui
