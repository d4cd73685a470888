#pragma once
#include "ui/kit/kit.h"
#include "ui/shared/notifier.h"

/// How one part of the program reaches the screens of another. A screen that is
/// still to come has a placeholder here; whoever builds it puts it in its place.
namespace ui {

/// What the sidebar leads to.
enum class Destination {
    today,
    customers,
    devices,
    jobs,
    reports,
    settings,
    usbVerification,
    priceList,
    counter,
    purchases,
    bench,
    schematics,
};

// ── Requests and choices that screens share ─────────────────────────────────────────

/// Set it to show a destination: shellGoTo().set(Destination::jobs).
Notifier<std::optional<Destination>>& shellGoTo();
/// What the Jobs page shall open with, such as "late"; it takes the request when it is shown.
Notifier<QString>& jobFilterRequest();
/// The group that the Settings page shall open.
Notifier<std::optional<int>>& settingsGroupRequest();
/// The id of the job that the user looks at; empty: none.
Notifier<QString>& focusedJob();

// ── Pages in the shell ──────────────────────────────────────────────────────────────

View destinationPage(Destination destination);
View setupPage();  ///< of a shop that is not set up yet

// ── Controls in the shell's bars ────────────────────────────────────────────────────

View attentionBell();
View clockButton(bool compact);     ///< the signed-in person's time clock
View networkStatus(bool labelled);  ///< of the shop's other computers

// ── Pages and dialogs over the shell; each task ends when the user has left ─────────

Task<> startCheckIn(QWidget* from);
Task<> showGlobalSearch(QWidget* from);
Task<> showWhatsNew(QWidget* from);
/// Where this computer joins an existing shop; possible while the shop network runs.
Task<> openJoinPage(QWidget* from);
bool canJoinShop();
Task<> showCustomerPage(QWidget* from, QString customerId);
Task<> showDevicePage(QWidget* from, QString deviceId);
/// Takes a payment for a job; the amount is only proposed.
Task<> recordPayment(QWidget* from, QString jobId, std::optional<double> amount = {});

}  // namespace ui
