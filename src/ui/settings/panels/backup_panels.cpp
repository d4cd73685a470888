#include <QFileInfo>

#include "exchange/spreadsheets.h"
#include "models/format.h"
#include "reports/report_service.h"
#include "store/demo_data.h"
#include "ui/pages.h"
#include "ui/settings/inputs.h"
#include "ui/settings/panels.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/ui_prefs.h"

namespace ui {
namespace {

// ---- automatic backup ----------------------------------------------------------------------

class AutoBackupPanel : public SettingsPanel {
public:
    AutoBackupPanel() {
        uiPrefs().onChange(this, [this] { rebuild(); });
    }

protected:
    View build() override {
        const QString title = tr("Automatic backup");
        const Text about{
            tr("The app saves a backup by itself when something has changed. The newest 7 automatic backups are "
               "kept. Backups you export yourself are never removed."),
            type::small, color::dim};
        if (store().memberClient())
            return settingsCard(title, {about, dim(tr("In a shop network the main computer makes the automatic backups."))});
        return settingsCard(
            title,
            {about,
             pick(tr("Back up automatically"), &AppSettings::autoBackup,
                  {{AutoBackup::off, tr("Off")}, {AutoBackup::daily, tr("Every day")}, {AutoBackup::weekly, tr("Every week")}})
                 .maxWidth(360),
             dim(lastBackup()), secondCopy()});
    }

private:
    static QString lastBackup() {
        if (store().autoBackupError())
            return tr("The last automatic backup failed: {error}", {{"error", friendlyError(store().autoBackupError())}});
        const auto at = store().settings().lastAutoBackupAt;
        return at ? tr("Last automatic backup: {time}", {{"time", fmtDateTime(*at)}})
                  : tr("No automatic backup yet");
    }

    View secondCopy() {
        const QString folder = QDir::toNativeSeparators(uiPrefs().backupCopyDir());
        const bool missed = store().copyMissed() && !store().autoBackupError();
        const auto stop = [] { uiPrefs().setBackupCopyDir({}); };
        return Column{
            {
                Text{tr("Also copy to"), type::label},
                dim(folder.isEmpty() ? tr("No folder chosen. A USB disk or a synced folder keeps a second copy on this computer.")
                                     : folder),
                when(missed,
                     [] {
                         return Text{tr("The second copy was not made last time. Check that the folder can be reached."),
                                     type::small, color::warn};
                     }),
                Wrap{{OutlinedButton{tr("Choose folder"), [this] { chooseFolder(); }, "folder_open"},
                      when(!folder.isEmpty(),
                           [&] {
                               return TextButton{tr("Stop copying"), stop};
                           })}}
                    .pad(0, 6, 0, 0),
            },
            4};
    }

    Flow chooseFolder() {
        const Alive here(this);
        try {
            const QString folder = co_await FileDialogs::current().chooseFolder(this);
            if (!folder.trimmed().isEmpty()) uiPrefs().setBackupCopyDir(folder);
        } catch (...) {
            if (here)
                snack(this, tr("Could not open the folder: {error}", {{"error", friendlyError(std::current_exception())}}));
        }
    }
};

// ---- data ----------------------------------------------------------------------------------

/// Lies over everything while the data is replaced: what somebody typed meanwhile would be lost.
class WorkingDialog : public Screen {
public:
    explicit WorkingDialog(QString title) : m_title(std::move(title)) {}

protected:
    View build() override { return DialogFrame{m_title, ProgressBar{}, {}, 360}; }
    Task<bool> mayLeave() override { co_return false; }

private:
    const QString m_title;
};

class DataPanel : public SettingsPanel {
protected:
    View build() override {
        const bool owner = store().isOwner(), all = store().can(Permission::reports), samples = store().hasDemoData();
        const auto button = [](const QString& label, const QString& icon, Action action) {
            return OutlinedButton{label, std::move(action), icon};
        };
        return settingsCard(
            tr("Data"),
            {
                dim(tr("Everything is stored locally on this device. A backup is one zip file with all data, photos and "
                       "signatures, saved in Documents › Tinkerloft › Backups. Export one regularly and keep a copy "
                       "elsewhere. "
                       "Spreadsheet export gives your accountant customers, jobs, payments and the price list as CSV "
                       "files.")),
                selectable(tr("Data file: {path}", {{"path", QDir::toNativeSeparators(store().dataPath())}}), type::small,
                           color::dim),
                Wrap{{
                    when(all,
                         [&] {
                             return Button{tr("Export backup"), m_exporting ? Action() : Action([this] { exportBackup(); }), "save"};
                         }),
                    when(owner, [&] { return button(tr("Restore backup"), "restore", [this] { restore(); }); }),
                    when(all,
                         [&] {
                             return button(tr("Export spreadsheets"), "table_chart",
                                           m_exporting ? Action() : Action([this] { exportSheets(); }));
                         }),
                    button(tr("Import customers"), "upload_file", [this] { return importCustomers(this); }),
                    samples ? button(tr("Remove sample data"), "science", [this] { removeSamples(); })
                            : button(tr("Add sample data"), "science", [this] { addSamples(); }),
                    when(owner,
                         [&] {
                             return OutlinedButton{tr("Erase all data"), [this] { erase(); }, "delete", true};
                         }),
                }},
                when(owner && !store().memberClient(), [this] { return networkCopies(); }),
            });
    }

private:
    /// What the shop network saved before it replaced this PC's data. It lies in the data folder, where nobody looks.
    View networkCopies() {
        const std::pair<QString, QString> kinds[] = {{"joining", tr("Saved before this computer joined a shop")},
                                                     {"full-copy", tr("Saved before the shop's data was copied to this computer")},
                                                     {"removal", tr("Saved before this computer was removed from a shop")}};
        Views rows;
        for (const auto& [kind, title] : kinds) {
            const QFileInfoList files = QDir(store().folder()).entryInfoList({"tinkerloft-before-" + kind + "-*.zip"}, QDir::Files, QDir::Time);
            if (files.isEmpty()) continue;
            const QFileInfo& newest = files.first();
            const QString savedAt = fmtDateTime(DateTime::fromMicros(newest.lastModified().toMSecsSinceEpoch() * 1000));
            rows.push_back(Row{{Column{{Text{title, type::label}, dim(savedAt)}, 2}.expand(),
                                TextButton{tr("Restore"), [this, path = newest.filePath()] { restore(path); }}},
                               12});
        }
        return Column{std::move(rows), 8};
    }

    void setExporting(bool on) {
        m_exporting = on;
        rebuild();
    }

    Flow exportBackup() {
        const Alive here(this);
        setExporting(true);
        co_await backupNow(this);
        if (here) setExporting(false);
    }

    Flow exportSheets() {
        const Alive here(this);
        const Caller page(this);  // who goes on working on another page hears of it too
        setExporting(true);
        QStringList files;
        QString error;
        try {
            files = co_await writeSpreadsheets(store(), ReportService::exportsDir());
        } catch (...) {
            error = friendlyError(std::current_exception());
        }
        if (here) setExporting(false);
        if (!error.isEmpty()) co_return snack(page, tr("Export failed: {error}", {{"error", error}}));
        const QString folder = QDir::toNativeSeparators(QFileInfo(files.value(0)).path());
        snack(page, trn(double(files.size()), "Saved 1 spreadsheet file in {path}", "Saved {n} spreadsheet files in {path}",
                        {{"path", folder}}));
        co_await deliverFiles(files);
    }

    void addSamples() {
        if (store().hasDemoData()) return;
        loadDemoData(store());
        snack(this, tr("Sample data added"));
    }

    Flow removeSamples() {
        const Alive here(this);
        const bool sure = co_await confirm(
            this, {.title = tr("Remove the sample data?"),
                   .message = tr("The sample customers, devices, jobs, sales and prices are removed. What you entered, changed or "
                                 "used yourself stays."),
                   .confirmLabel = tr("Remove"),
                   .destructive = true});
        if (!here || !sure || !mayWrite(this)) co_return;
        store().removeDemoData();
        snack(this, tr("Sample data removed"));
    }

    // ---- replacing everything ----

    /// Throws what the user is told when the data cannot be replaced here and now.
    static bool mayReplaceData() {
        store().requireWritable();
        store().requireMainPc();
        return store().isOwner();
    }

    /// Asks for the file when none is given.
    Flow restore(QString file = {}) {
        const Alive here(this);
        if (!mayReplaceData()) co_return;
        try {
            const QString folder = ReportService::backupsDir();
            if (file.isEmpty()) file = (co_await FileDialogs::current().open(this, backupFiles(), false, folder)).value(0);
        } catch (...) {
            if (here)
                snack(this, tr("Could not open the file: {error}", {{"error", friendlyError(std::current_exception())}}));
            co_return;
        }
        if (!here || file.isEmpty() || !co_await wantsRestore(file) || !here || !mayReplaceData()) co_return;

        // The restored shop may speak another language or be locked: then this page is gone, but not the window.
        const QPointer<QWidget> window(this->window());
        const QPointer<WorkingDialog> cover = coverWith(tr("Restoring the backup…"));
        QString outcome;
        try {
            co_await store().flush();
            if (!window) co_return;
            const QString kept = co_await store().safetyCopy(ReportService::backupsDir());
            if (!window) co_return;
            co_await store().importBackup(file);
            outcome =
                tr("Backup restored. Your data from before is kept in {file}.", {{"file", QFileInfo(kept).fileName()}});
        } catch (...) {
            outcome = tr("Restore failed: {error}", {{"error", friendlyError(std::current_exception())}});
        }
        if (cover) cover->close();
        if (window) snack(window, {.text = outcome, .isPublic = true});  // the restored shop may be locked
    }

    /// Asks what speaks against this backup.
    Task<bool> wantsRestore(QString file) {
        const Alive here(this);
        const bool sure = co_await confirm(
            this,
            {.title = tr("Replace all data?"),
             .message = tr("Everything currently in the app will be replaced by {file}, including PINs and the recovery "
                           "code. A safety copy of the current data is kept first.",
                           {{"file", QFileInfo(file).fileName()}}),
             .confirmLabel = tr("Restore"),
             .destructive = true});
        if (!here || !sure) co_return false;

        const std::optional<DateTime> savedAt = co_await AppStore::backupSavedAt(file);
        if (!here) co_return false;
        const std::optional<DateTime> changedAt = store().savedAt();
        if (savedAt && changedAt && *changedAt - *savedAt > std::chrono::seconds(60)) {
            const bool older = co_await confirm(
                this,
                {.title = tr("This backup is older than your data"),
                 .message = tr("The backup is from {backup}; the app was last changed {data}. Everything done since then is "
                               "replaced. A safety copy of today is kept first.",
                               {{"backup", fmtDateTime(*savedAt)}, {"data", fmtDateTime(*changedAt)}}),
                 .confirmLabel = tr("Restore the older backup"),
                 .destructive = true});
            if (!here || !older) co_return false;
        }

        const std::optional<BackupOrigin> origin = co_await AppStore::backupOrigin(file);
        if (!here) co_return false;
        const bool isOurs =
            !origin || (origin->id.isEmpty() ? origin->name == store().deviceName() : origin->id == store().deviceId());
        if (isOurs) co_return true;
        const TextValues device{{"device", origin->name.isEmpty() ? tr("another computer") : origin->name}};
        co_return co_await confirm(this,
                                   {.title = tr("This backup was made on {device}", device),
                                    .message = tr("Use one computer for the shop from now on. If {device} keeps working "
                                                  "too, both will hand out the same job and invoice numbers.",
                                                  device),
                                    .confirmLabel = tr("Restore here")});
    }

    Flow erase() {
        const Alive here(this);
        if (!mayReplaceData()) co_return;
        const bool sure = co_await confirm(
            this,
            {.title = tr("Erase all customers, devices, jobs, sales and purchases?"),
             .message = tr("A safety copy is saved in the Backups folder first. Photos, signatures and receipts are deleted "
                           "too. What stays: settings, team, your own price list, gift cards, used devices, appointments and "
                           "manuals."),
             .confirmLabel = tr("Erase"),
             .destructive = true});
        if (!here || !sure || !mayReplaceData()) co_return;

        QString kept, error;
        const QPointer<WorkingDialog> cover = coverWith(tr("Saving a safety copy…"));
        try {
            co_await store().flush();
            if (!here) co_return;
            kept = QFileInfo(co_await store().safetyCopy(ReportService::backupsDir())).fileName();
        } catch (...) {
            error = friendlyError(std::current_exception());
        }
        if (cover) cover->close();
        if (!here) co_return;
        if (!error.isEmpty()) {
            const bool anyway = co_await confirm(
                this, {.title = tr("The safety copy could not be saved"),
                       .message = tr("{error} If you erase now, the data cannot be brought back.", {{"error", error}}),
                       .confirmLabel = tr("Erase anyway"),
                       .destructive = true});
            if (!here || !anyway) co_return;
        }
        if (!mayReplaceData()) co_return;
        store().clearAll();
        snack(this, kept.isEmpty() ? tr("All data erased")
                                   : tr("All data erased. Your data from before is kept in {file}.", {{"file", kept}}));
    }

    QPointer<WorkingDialog> coverWith(const QString& title) {
        auto* dialog = new WorkingDialog(title);
        Navigator::of(this).show(dialog, Place::Dialog, this);
        return dialog;
    }

    bool m_exporting = false;
};

}  // namespace

View autoBackupPanel() { return part<AutoBackupPanel>(); }
View dataPanel() { return part<DataPanel>(); }

}  // namespace ui
