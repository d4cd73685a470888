#include "ui/check_in/save_check_in.h"

#include "rules/device_catalogue.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"
#include "util/joined.h"

namespace ui {
namespace {

Customer describedCustomer(const CheckInForm& form) {
    Customer customer = form.typedCustomer();
    if (form.byPost) customer.address = form.returnAddress.trimmed();
    return customer;
}

Device describedDevice(const CheckInForm& form, const Customer& owner) {
    Device device;
    device.customerId = owner.id;
    device.type = form.deviceKind.type();
    device.brand = form.brand.trimmed();
    device.model = form.model.trimmed();
    device.brand = DeviceCatalog::brandOf(device);
    const bool isParcels = form.byPost && form.hasNumber(form.inboundTracking.text());
    if (!isParcels) device.serial = form.serial.trimmed();
    device.assetTag = form.asset.trimmed();
    device.os = form.deviceKind.os();
    if (device.os != DeviceOs::none) device.osVersion = form.osVersion.trimmed();
    return device;
}

QString listed(QStringList chips, const TextValue& more) { return joined(chips << more.trimmed(), ", "); }

Job describedJob(const CheckInForm& form, const Customer& customer) {
    Job job;
    job.problem = form.saidProblem();
    job.technician = form.technician;
    job.accessories = listed(form.accessories, form.accessoriesMore);
    job.condition = listed(form.condition, form.conditionMore);
    if (form.unlockKind == UnlockKind::code) job.unlockCode = form.unlockCode.text();
    if (form.unlockKind == UnlockKind::pattern) job.unlockPattern = form.pattern;
    const bool isMissing = form.unlockKind != UnlockKind::notAsked && !job.hasUnlockSecret();
    job.unlockKind = isMissing ? UnlockKind::none : form.unlockKind;
    job.byPost = form.byPost;
    if (form.byPost) {
        job.returnAddress = form.returnAddress.isBlank() ? customer.address : form.returnAddress.text();
        job.inboundTracking = form.inboundTracking.text();
    }
    return job;
}

/// Who was typed as new and turned out to be known may have told another number.
QString newContact(const CheckInForm& form) {
    const Customer* known = form.customer();
    const Customer typed = form.typedCustomer();
    const auto hasIt = [&](const Customer& contact) { return !known || store().similarCustomers(contact).contains(known); };
    return joined(
        {hasIt({.phone = typed.phone}) ? QString() : typed.phone, hasIt({.email = typed.email}) ? QString() : typed.email});
}

}  // namespace

CheckInRecords describedRecords(const CheckInForm& form, const QStringList& acceptedTerms) {
    const Customer customer = form.customer() ? *form.customer() : describedCustomer(form);
    Job job = describedJob(form, customer);
    job.intakeTerms = acceptedTerms;
    return {customer, form.device() ? *form.device() : describedDevice(form, customer), job};
}

QString saveCheckIn(CheckInForm& form, const QStringList& acceptedTerms) {
    const auto [customer, device, described] = describedRecords(form, acceptedTerms);
    const QString contact = newContact(form);
    const Job job = store().checkIn(customer, device, described, form.appointmentId, form.selfCheckInId);
    if (!contact.isEmpty()) store().addNote(job.id, contact);
    form.customerId = job.customerId;
    form.deviceId = job.deviceId;
    form.newCustomer = form.newDevice = false;
    return job.id;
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
