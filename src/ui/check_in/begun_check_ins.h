#pragma once
#include "ui/check_in/check_in_form.h"

namespace ui {

/// The check-ins that were begun and have no job yet. Each is one whole: it lies in the hands of an open page or aside, and only
/// its job or an answer ends it. Whoever checks in the next device finds those aside, by name and device.
/// They outlive the program in the shop's settings, but for what unlocks the devices and photos, which are never written there.
class BegunCheckIns : public QObject {
    Q_OBJECT
public:
    using CheckIn = std::shared_ptr<CheckInForm>;

    static BegunCheckIns& ofShop();

    /// Into the hands of a page, with what is known already.
    CheckIn begin(const QString& customerId = {}, const QString& deviceId = {}, const QString& appointmentId = {});
    /// The same with one that lies aside; nullptr: it is gone.
    CheckIn takeUp(const QString& id);
    /// Out of its hands. Nothing is left of one that says nothing, or that the user gave up.
    void putAside(const CheckIn& checkIn);
    void end(const QString& id);  ///< it has its job, or nobody wants it any more

    /// What may go on instead of this one.
    QList<CheckIn> aside(const CheckInForm& insteadOf) const;
    /// Those of which a part goes with the program.
    QList<CheckIn> partlyUnwritten() const;
    void save() const;

signals:
    void changed();  ///< one was put aside, taken up or ended

private:
    BegunCheckIns();

    QList<CheckIn> m_all;  // in the order in which they were begun
};

}  // namespace ui
