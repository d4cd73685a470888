#pragma once
#include "models/job.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/device_kind.h"
#include "ui/shared/files.h"

namespace ui {

/// A photo of the device, and a small copy of it for the screen.
struct CheckInPhoto {
    PickedPhoto picked;
    QByteArray thumbnail;
};

/// What a check-in asks for, and what follows from the answers. Customer and device are
/// looked up by id each time: either may have gone from the shop since it was chosen.
class CheckInForm : public QObject {
    Q_OBJECT
public:
    /// Starts with this customer or device, or for this booked visit; empty: none.
    CheckInForm(const QString& knownCustomer, const QString& knownDevice, const QString& appointment = {});

    const QString appointmentId;

    // 1 Customer
    QString customerId;
    TextValue customerSearch;
    CustomerFinder customers;
    bool newCustomer = false;  ///< a new one is described
    CustomerKind kind = CustomerKind::private_;
    TextValue custName, custPhone, custEmail;
    // 2 Device
    QString deviceId;
    bool newDevice = true;
    TextValue brand, model, serial, asset, osVersion;
    DeviceKind deviceKind;
    // 3 What is wrong?
    TextValue problem;
    QString technician;
    // 4 Handed in
    bool byPost = false;
    TextValue inboundTracking, returnAddress;
    QStringList accessories, condition;  ///< the chips, in the order chosen
    TextValue accessoriesMore, conditionMore;
    // 5 How to unlock it
    UnlockKind unlockKind = UnlockKind::notAsked;
    TextValue unlockCode;
    QString pattern;
    // 6 Photos
    QList<CheckInPhoto> photos;

    // What the page shows of it
    bool isPicking = false;  ///< photos, right now
    QString error;           ///< why it could not be finished, until that is mended

    const Customer* customer() const;  ///< the chosen one, if the shop still has it
    const Device* device() const;      ///< the same, of that customer
    bool describesDevice() const;      ///< rather than choosing one of the customer's
    bool isGeneral() const { return m_general; }
    bool isDirty() const;             ///< something would be lost
    bool hasSecretsOrPhotos() const;  ///< which no draft keeps

    struct Problem {
        QString message;
        QString section;             ///< the key of the panel to show
        TextValue* field = nullptr;  ///< where to mend it
    };
    std::optional<Problem> validate();
    /// Puts the cursor where the user goes on: to what is missing, else to what is wrong with the device.
    void goOn();

    // What the user does. Each ends with `changed`.
    void change(const std::function<void()>& edit);
    void pickCustomer(const QString& id);
    void dropCustomer();
    void noticeDeletion();    ///< says so when another PC deleted the chosen customer
    void startNewCustomer();  ///< filled from the search text
    void pickDevice(const QString& id);
    void addProblem(const QString& text);
    void setByPost(bool on);
    void startFresh();

    std::vector<TextValue*> texts();
    /// Something was typed that a draft keeps.
    bool hasDescription() const;

signals:
    void changed();
    void wantsFocusIn(const QString& section);  ///< where the user goes on

private:
    void proposeAddress();

    const bool m_general;
    QString m_reason;  // of the visit, which nobody typed here
    QString m_proposedAddress;
};

}  // namespace ui
