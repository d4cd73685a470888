#include "insights/today_prefs.h"

#include <algorithm>

#include "l10n/l10n.h"
#include "models/record_codec.h"
#include "store/app_store.h"
#include "store/folders.h"
#include "util/prefs_file.h"

template <>
struct Codec<TodayPrefs> {
    static TodayPrefs blank() { return {}; }
    static constexpr auto fields =
        std::tuple(field("view", &TodayPrefs::view, OmitDefault), field("seenVersion", &TodayPrefs::seenVersion));
};

TodayPrefs& TodayPrefs::current(const AppStore& store) {
    static QString session;
    static TodayPrefs prefs;
    if (std::exchange(session, store.session()) != store.session()) {
        const QString file = fileFor(store.folder(), store.pcId());
        prefs = codec::readRecord<TodayPrefs>(readPrefs(file));
        prefs.m_file = file;
    }
    return prefs;
}

QString TodayPrefs::fileFor(const QString& folder, const QString& pcId) { return prefsPath(folder, "today", pcId); }

void TodayPrefs::save() const {
    JsonWriter json;
    codec::writeRecord(json, *this, true);
    writePrefs(m_file, json.take());
}

TodayView resolveTodayView(const AppStore& store) {
    TodayView view = TodayPrefs::current(store).view.value_or(TodayView::owner);
    if (store.lockEnabled()) {
        const StaffProfile* profile = store.profileOf(store.signedIn());
        view = profile ? profile->todayView.value_or(profile->owner ? TodayView::owner : TodayView::bench) : TodayView::bench;
    }
    return view == TodayView::owner && !store.can(Permission::reports) ? TodayView::bench : view;
}

void setTodayView(AppStore& store, TodayView view) {
    const QString person = store.signedIn();
    if (store.lockEnabled() && store.profileOf(person)) {
        store.updateSettings([&](AppSettings& settings) { settings.staff[person].todayView = view; });
        return;
    }
    TodayPrefs& prefs = TodayPrefs::current(store);
    prefs.view = view;
    prefs.save();
    store.saveQuietly();
}

QList<GettingStarted> gettingStarted(const AppStore& store) {
    const AppSettings& settings = store.settings();
    const bool hasCopy = settings.lastAutoBackupAt && !backupCopyFolder().isEmpty() && !store.copyMissed();
    return {
        {StartStep::shop, tr("Fill in your shop details"), tr("The name, address and logo go at the top of every receipt."),
         !settings.businessName.trimmed().isEmpty()},
        {StartStep::device, tr("Check in your first device"), tr("Customer, device, photos and a signature on one page."),
         store.hasOwn(store.jobs())},
        {StartStep::printed, tr("Print a receipt or a label"), tr("Open a job and choose what to print."), settings.printedOnce},
        {StartStep::backup, tr("Make a backup"), tr("One file with everything, on a USB disk in case this computer breaks."),
         settings.backupElsewhere || hasCopy},
        {StartStep::customers, tr("Import or add your customers"), tr("From a spreadsheet, or one at a time."),
         store.hasOwn(store.customers())},
    };
}

bool gettingStartedVisible(const AppStore& store) {
    if (store.settings().gettingStartedDismissed || store.settings().hideGetReady || store.memberClient()) return false;
    return !std::ranges::all_of(gettingStarted(store), &GettingStarted::done);
}

void showGettingStartedAgain(AppSettings& settings) { settings.gettingStartedDismissed = settings.hideGetReady = false; }
