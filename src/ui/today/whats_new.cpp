#include "insights/today_prefs.h"
#include "messaging/updates.h"
#include "ui/pages.h"
#include "ui/today/cards.h"

namespace ui {
namespace {

/// Of this version; those of older ones are never shown.
constexpr const char* releaseNotes[] = {
    TL_TEXT("Put your payment link on invoices, reminders and messages, also as a QR code, and ask for a review when the "
            "customer collects."),
    TL_TEXT("Send invoices, quotes and reports by email from the app, through your own mail account."),
    TL_TEXT("Store credit, gift cards and loyalty points, with what you owe customers in one figure."),
    TL_TEXT("Customer screens on the shop Wi-Fi: a pickup board, a counter screen and a self check-in form."),
    TL_TEXT("Buy in used devices with the seller's signature and sell them again under the margin scheme."),
    TL_TEXT("Book appointments, send reminders, and turn an appointment into a job when the customer arrives."),
    TL_TEXT("Send text messages through GatewayAPI or Twilio. The ready to collect message can go out by itself."),
    TL_TEXT("In EU and EEA countries, give a quote as the EU 30-day repair form in one click."),
    TL_TEXT("A new app icon."),
};

class WhatsNewDialog : public Screen {
protected:
    View build() override {
        const auto note = [](const char* text) {
            return Row{
                {Icon{"check_circle_outline", 16, color::goodSoft}.pad(0, 2, 0, 0), Text{tr(text)}.expand()}, 10, Cross::Start};
        };
        return DialogFrame{tr("What's new in {version}", {{"version", ownVersion()}}),
                           Column{{each(releaseNotes, note)}, 10},
                           {TextButton{tr("Close"), [this] { close(); }}},
                           480};
    }
};

}  // namespace

/// With the staff lock it belongs to the person, else to this computer.
void markWhatsNewSeen() {
    const QString person = store().signedIn();
    if (!store().lockEnabled()) {
        TodayPrefs& prefs = TodayPrefs::current(store());
        prefs.seenVersion = ownVersion();
        prefs.save();
        store().saveQuietly();
    } else if (store().profileOf(person)) {
        store().saveQuietly([&](AppSettings& settings) { settings.staff[person].seenVersion = ownVersion(); });
    }
}

bool whatsNewDue() {
    if (!store().lockEnabled()) return TodayPrefs::current(store()).seenVersion != ownVersion();
    // Whoever never saw any notes began with this version.
    const StaffProfile* profile = store().profileOf(store().signedIn());
    return profile && !profile->seenVersion.isEmpty() && profile->seenVersion != ownVersion();
}

Task<> showWhatsNew(Caller from) {
    markWhatsNewSeen();
    co_await showDialog<WhatsNewDialog>(from);
}

}  // namespace ui
