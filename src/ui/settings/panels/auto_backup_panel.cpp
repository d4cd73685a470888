#include "models/format.h"
#include "ui/settings/inputs.h"
#include "ui/settings/panels.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/ui_prefs.h"

namespace ui {
namespace {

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
        try {
            const QString folder = co_await FileDialogs::current().chooseFolder(this);
            if (folder.trimmed().isEmpty()) co_return;
            uiPrefs().setBackupCopyDir(folder);
            co_await store().completeBackupCopy();
        } catch (...) {
            snack(this, tr("Could not open the folder: {error}", {{"error", friendlyError(std::current_exception())}}));
        }
    }
};

}  // namespace

View autoBackupPanel() { return part<AutoBackupPanel>(); }

}  // namespace ui
