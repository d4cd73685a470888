#include "ui/check_in/check_in_form.h"

#include <QRegularExpression>

#include "l10n/sentence.h"
#include "models/format.h"
#include "models/manual.h"
#include "ui/check_in/sections.h"
#include "ui/shared/shop.h"
#include "util/joined.h"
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
      isGeneral(knownCustomer.isEmpty() && knownDevice.isEmpty() && appointment.isEmpty()) {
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
    connect(&custPhone, &TextValue::left, this, &CheckInForm::sortContact);
    connect(this, &CheckInForm::changed, this, [this] {
        isGivenUp = false;
        changedAt = DateTime::now();
    });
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

bool CheckInForm::namesCustomer() const { return customer() || (newCustomer && anyFilled({&custName, &custPhone, &custEmail})); }

bool CheckInForm::saysMore() const {
    const bool isSentElsewhere = !returnAddress.isBlank() && returnAddress.text() != m_proposedAddress;
    return saidProblem() != m_reason || !accessories.isEmpty() || !condition.isEmpty() || isSentElsewhere ||
           anyFilled({&brand, &model, &serial, &asset, &osVersion, &accessoriesMore, &conditionMore, &inboundTracking});
}

bool CheckInForm::hasSecretsOrPhotos() const { return !unlockCode.isBlank() || !pattern.isEmpty() || !photos.isEmpty(); }

bool CheckInForm::describesRepair() const { return saysMore() || hasSecretsOrPhotos(); }

bool CheckInForm::hasDetails() const { return device() || describesRepair(); }

bool CheckInForm::isWorthWriting() const {
    const bool isChosen = isGeneral && (customer() || device());
    return isChosen || anyFilled({&custName, &custPhone, &custEmail}) || saysMore();
}

bool CheckInForm::isDirty() const { return isWorthWriting() || hasSecretsOrPhotos() || isPicking; }

bool CheckInForm::mayConcern(const Device& known) const {
    if (const Device* chosen = device()) return chosen->id == known.id;
    if (!serial.isBlank()) return store().devicesWithNumber(serial.text()).contains(&known);
    const auto words = [](const QString& name) { return ManualEntry::norm(name).split(' ', Qt::SkipEmptyParts); };
    const auto areIn = [](const QStringList& some, const QStringList& all) {
        return std::ranges::all_of(some, [&](const QString& word) { return all.contains(word); });
    };
    const QStringList typed = words(brand.text() + ' ' + model.text());
    return areIn(typed, words(known.title())) || areIn(words(known.model), typed);  // "Galaxy S10 blue"
}

QString CheckInForm::title() const {
    const Customer* chosen = customer();
    const Device* known = device();
    const QString name = custName.isBlank() ? custPhone.text() + ' ' + custEmail.text() : custName.text();
    const QString day = sameDay(changedAt, DateTime::now()) ? QString() : fmtDate(changedAt);
    return joined({chosen ? chosen->name : name, known ? known->title() : joined({brand.text(), model.text()}, " "),
                   saidProblem().simplified(), fmtTime(changedAt), day});
}

QString CheckInForm::saidProblem() const {
    const QString said = problem.trimmed();
    return said.endsWith(',') ? said.chopped(1).trimmed() : said;
}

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

/// A passcode, photos and all the rest are of the former one's device.
bool CheckInForm::leaveTo(const QString& customerId, const std::function<void(CheckInForm&)>& begin) {
    const auto former = std::exchange(m_former, std::nullopt);
    if (!former || former->customerId == customerId || !hasDetails()) return false;
    this->customerId = former->customerId;
    deviceId = former->deviceId;
    newDevice = false;
    returnAddress.setText(former->returnAddress);
    emit anotherCame(begin);
    return true;
}

void CheckInForm::pickCustomer(const QString& id) {
    if (leaveTo(id, [id](CheckInForm& theirs) { theirs.pickCustomer(id); })) return;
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
    if (customer() && device()) m_former = Former{customerId, deviceId, returnAddress.text()};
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
    const auto begin = [typed](CheckInForm& theirs) {
        theirs.customerSearch.setText(typed);
        theirs.startNewCustomer();
    };
    if (leaveTo({}, begin)) return;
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
    const QString before = saidProblem();
    if (before.contains(text, Qt::CaseInsensitive)) return;
    // The comma is for whoever types on behind it.
    problem.setText((before.isEmpty() ? text : before + ", " + inSentence(text)) + ", ");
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

void CheckInForm::sortContact() {
    if (!custPhone.text().contains('@') || !custEmail.isBlank()) return;
    custEmail.setText(custPhone.trimmed());
    custPhone.clear();
}

}  // namespace ui
