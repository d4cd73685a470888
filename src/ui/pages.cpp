#include "ui/pages.h"

#include "ui/shared/common.h"
#include "ui/frame/destinations.h"
#include "ui/jobs/job_flows.h"
#include "ui/setup/setup_page.h"

namespace ui {

// ---- requests and choices that screens share ---------------------------------------------

namespace {
/// Outlives every widget that listens.
template <class T, class Tag>
Notifier<T>& shared() {
    static auto* notifier = new Notifier<T>;
    return *notifier;
}
}  // namespace

Notifier<std::optional<Destination>>& shellGoTo() { return shared<std::optional<Destination>, struct GoTo>(); }
Notifier<QString>& jobFilterRequest() { return shared<QString, struct JobFilter>(); }
Notifier<std::optional<int>>& settingsGroupRequest() { return shared<std::optional<int>, struct SettingsGroup>(); }
Notifier<QString>& focusedJob() { return shared<QString, struct FocusedJob>(); }

// ---- screens that are still to come ---------------------------------------------------------

namespace {

/// Stands in the shell for a page that isn't built yet.
class ComingPage : public Screen {
public:
    explicit ComingPage(QString title) : m_title(std::move(title)) {}

protected:
    View build() override { return Column{{PageHeader{.title = m_title, .toolbar = true}}}.pad(pagePadding(this).left()); }

private:
    const QString m_title;
};

/// The same for a page over the shell.
class ComingOver : public Screen {
public:
    explicit ComingOver(QString title) : m_title(std::move(title)) {}

protected:
    View build() override { return PageFrame{m_title, Column{}}; }

private:
    const QString m_title;
};

Task<> showComing(QWidget* from, QString title) { co_await pushPage<ComingOver>(from, title); }

}  // namespace

// ---- pages in the shell ---------------------------------------------------------------------

View destinationPage(Destination destination) {
    switch (destination) {
        case Destination::today:
        case Destination::customers:
        case Destination::devices:
        case Destination::jobs:
        case Destination::reports:
        case Destination::settings:
        case Destination::usbVerification:
        case Destination::priceList:
        case Destination::counter:
        case Destination::purchases:
        case Destination::bench:
        case Destination::schematics:
            break;
    }
    return part<ComingPage>(labelOf(destination));
}

View setupPage() { return part<SetupPage>(); }

// ---- controls in the shell's bars -------------------------------------------------------------

View attentionBell() { return {}; }
View clockButton(bool) { return {}; }
View networkStatus(bool) { return {}; }

// ---- pages and dialogs over the shell ---------------------------------------------------------

Task<> startCheckIn(QWidget* from) {
    if (mayWrite(from)) co_await startNewJob(from);
}
Task<> showGlobalSearch(QWidget* from) { return showComing(from, tr("Search")); }
Task<> showWhatsNew(QWidget* from) { return showComing(from, tr("What's new")); }
Task<> openJoinPage(QWidget* from) { return showComing(from, tr("Join my shop")); }
bool canJoinShop() { return false; }
Task<> showCustomerPage(QWidget* from, QString) { return showComing(from, tr("Customer")); }
Task<> showDevicePage(QWidget* from, QString) { return showComing(from, tr("Device")); }
Task<> recordPayment(QWidget* from, QString, std::optional<double>) { return showComing(from, tr("Payment")); }

}  // namespace ui
