#include "ui/check_in/check_in_form.h"

#include <QRegularExpression>

#include "l10n/sentence.h"
#include "ui/check_in/sections.h"
#include "ui/shared/shop.h"
#include "util/numbers.h"

namespace ui {
namespace {

/// "Anna Berg 0151 2345678", or only one of the two. "Kindergarten 12345" and "Abi 2024/25" are names.
struct NameAndPhone {
    explicit NameAndPhone(const QString& typed) : name(typed) {
        static const QRegularExpression form(QStringLiteral(R"(\A(?:(.*?\S)\s+)??([+\d(][\d\s/().-]{3,}[\d\s/-])\z)"));
        static const QRegularExpression years(QStringLiteral(R"(\A\d{4}/\d{2,4}\z)"));
        constexpr int whole = 6;
        const auto match = form.match(typed);
        if (!match.hasMatch()) return;
        const QString number = match.captured(2);
        if (!match.captured(1).isEmpty() && (digitsOf(number).size() < whole || years.match(number).hasMatch())) return;
        name = match.captured(1);
        phone = number;
    }
    QString name, phone;
};

bool anyFilled(std::initializer_list<const TextValue*> texts) {
    return std::any_of(texts.begin(), texts.end(), [](const TextValue* text) { return !text->isBlank(); });
}

}  // namespace

CheckInForm::CheckInForm(const QString& knownCustomer, const QString& knownDevice, const QString& appointment)
    : appointmentId(appointment),
      customerId(knownCustomer),
      deviceKind(newDeviceFor(knownCustomer), true, brand, model),
      technician(store().defaultTechnicianNow()),
      m_general(knownCustomer.isEmpty() && knownDevice.isEmpty() && appointment.isEmpty()) {
    const Device* known = store().device(knownDevice);
    if (known && store().boughtIn(*known)) {  // and sold it on: whose it is now isn't known
        brand.setText(known->brand);
        model.setText(known->model);
        serial.setText(known->serial);
        osVersion.setText(known->osVersion);
        deviceKind.goOnWith(known->type, known->os);
    } else if (known) {
        if (customerId.isEmpty()) customerId = known->customerId;
        deviceId = known->id;
        newDevice = false;
    }
    if (const Appointment* visit = store().appointments().find(appointmentId)) {
        m_reason = visit->reason.trimmed();
        problem.setText(m_reason);
    }
    connect(&deviceKind, &DeviceKind::changed, this, &CheckInForm::changed);
    for (TextValue* text : texts()) connect(text, &TextValue::changed, this, &CheckInForm::changed);
    for (TextValue* text : {&customerSearch, &custName, &brand, &model})
        connect(text, &TextValue::changed, this, [this] { error.clear(); });
}

std::vector<TextValue*> CheckInForm::texts() {
    return {&customerSearch, &custName, &custPhone,  &custEmail,       &brand,         &model,         &serial,         &asset,
            &osVersion,      &problem,  &unlockCode, &accessoriesMore, &conditionMore, &returnAddress, &inboundTracking};
}

// ---- what follows from the answers ----------------------------------------------------------

const Customer* CheckInForm::customer() const {
    const Customer* chosen = store().customer(customerId);
    return chosen && !chosen->anonymised ? chosen : nullptr;
}

const Device* CheckInForm::device() const {
    const Device* chosen = newDevice ? nullptr : store().device(deviceId);
    return chosen && chosen->customerId == customerId ? chosen : nullptr;
}

bool CheckInForm::describesDevice() const { return newDevice || store().devicesOf(customerId).isEmpty(); }

bool CheckInForm::hasDescription() const {
    return anyFilled({&custName, &custPhone, &custEmail, &brand, &model, &serial, &asset, &osVersion, &accessoriesMore,
                      &conditionMore}) ||
           problem.trimmed() != m_reason || !accessories.isEmpty() || !condition.isEmpty();
}

bool CheckInForm::isDirty() const { return (m_general && (customer() || device())) || hasDescription() || hasSecretsOrPhotos(); }

bool CheckInForm::hasSecretsOrPhotos() const { return !unlockCode.isBlank() || !pattern.isEmpty() || !photos.isEmpty(); }

std::optional<CheckInForm::Problem> CheckInForm::validate() {
    if (!customer()) {
        if (!newCustomer) return Problem{::tr("Choose or add a customer"), customerSectionKey, &customerSearch};
        if (custName.isBlank()) return Problem{::tr("Type the customer's name"), customerSectionKey, &custName};
    }
    if (!describesDevice() && !device()) return Problem{::tr("Choose the device"), deviceSectionKey};
    if (describesDevice() && !anyFilled({&brand, &model}))
        return Problem{::tr("Type the device brand or model"), deviceSectionKey, &model};
    return {};
}

void CheckInForm::goOn() {
    const auto missing = validate();
    TextValue* const next = missing ? missing->field : &problem;
    next ? next->focus() : emit wantsFocusIn(missing->section);
}

// ---- what the user does -----------------------------------------------------------------------

void CheckInForm::change(const std::function<void()>& edit) {
    edit();
    emit changed();
}

void CheckInForm::pickCustomer(const QString& id) {
    change([&] {
        customerId = id;
        newCustomer = false;
        deviceId.clear();
        newDevice = store().devicesOf(id).isEmpty();
        proposeAddress();
        error.clear();
    });
    goOn();
}

void CheckInForm::dropCustomer() {
    change([&] {
        customerId.clear();
        deviceId.clear();
        newDevice = true;
        customerSearch.clear();
        returnAddress.clear();  // the parcel would go to whoever was chosen before
    });
}

void CheckInForm::noticeDeletion() {
    if (customerId.isEmpty() || customer()) return;
    dropCustomer();
    change([&] { error = ::tr("This customer was deleted."); });
}

void CheckInForm::startNewCustomer() {
    const QString typed = customerSearch.trimmed();
    const bool isMail = typed.contains(u'@');
    const NameAndPhone customer(isMail ? QString() : typed);
    change([&] {
        newCustomer = true;
        customerId.clear();
        deviceId.clear();
        newDevice = true;
        custName.setText(customer.name);
        custPhone.setText(customer.phone);
        custEmail.setText(isMail ? typed : QString());
        error.clear();
    });
    if (custName.isBlank())
        custName.focus();
    else if (custPhone.isBlank())
        custPhone.focus();
    else
        goOn();
}

void CheckInForm::pickDevice(const QString& id) {
    change([&] {
        deviceId = id;
        newDevice = false;
        error.clear();
    });
}

void CheckInForm::addProblem(const QString& text) {
    const QString before = problem.trimmed();
    if (before.contains(text, Qt::CaseInsensitive)) return;
    // The blank is for whoever types on behind it.
    problem.setText((before.isEmpty() ? text : before + ", " + inSentence(text)) + ' ');
}

void CheckInForm::setByPost(bool on) {
    change([&] {
        byPost = on;
        proposeAddress();
    });
}

/// A parcel goes back to the customer, unless somebody typed another address.
void CheckInForm::proposeAddress() {
    if (!returnAddress.isBlank() && returnAddress.text() != m_proposedAddress) return;
    m_proposedAddress = customer() ? customer()->address : QString();
    returnAddress.setText(m_proposedAddress);
}

void CheckInForm::startFresh() {
    change([&] {
        for (TextValue* text : texts()) text->clear();
        customerId.clear();
        deviceId.clear();
        newDevice = true;
        newCustomer = false;
        kind = CustomerKind::private_;
        deviceKind.set(deviceKind.type(), deviceKind.os());
        byPost = false;
        accessories.clear();
        condition.clear();
        unlockKind = UnlockKind::notAsked;
        photos.clear();
        pattern.clear();
    });
}

}  // namespace ui
