#include <QDir>

#include "exchange/spreadsheets.h"
#include "models/format.h"
#include "ui/pages.h"
#include "ui/settings/inputs.h"
#include "ui/settings/panels.h"
#include "ui/settings/replace_data.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/sample_data.h"

namespace ui {
namespace {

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
                selectable(tr("Data folder: {path}", {{"path", QDir::toNativeSeparators(store().folder())}}), type::small,
                           color::dim),
                Wrap{{
                    when(all,
                         [&] {
                             return Button{tr("Export backup"), [this] { return backupNow(this); }, "save"};
                         }),
                    when(owner, [&] { return button(tr("Restore backup"), "restore", [this] { return restoreBackup(this); }); }),
                    when(all,
                         [&] { return button(tr("Export spreadsheets"), "table_chart", [this] { return exportSheets(); }); }),
                    button(tr("Import customers"), "upload_file", [this] { return importCustomers(this); }),
                    samples
                        ? button(tr("Remove sample data"), "science", [this] { return removeSamples(this); })
                        : button(tr("Add sample data"), "science", hasBilled() ? Action() : Action([this] { addSamples(this); })),
                    when(owner,
                         [&] {
                             return OutlinedButton{tr("Erase all data"), [this] { return eraseAllData(this); }, "delete", true};
                         }),
                }},
                when(owner, [this] { return networkCopies(); }),
            });
    }

private:
    /// Samples would take numbers out of the middle of its series.
    static bool hasBilled() { return !store().sales().isEmpty() || std::ranges::any_of(store().jobs(), &Job::keepForBooks); }

    /// What the shop network saved before it replaced this PC's data. It lies in the data folder, where nobody looks.
    View networkCopies() {
        const std::pair<QString, QString> kinds[] = {
            {"joining", tr("Saved before this computer joined a shop")},
            {"full-copy", tr("Saved before the shop's data was copied to this computer")},
            {"removal", tr("Saved before this computer was removed from a shop")}};
        Views rows;
        for (const auto& [kind, title] : kinds)
            for (const QFileInfo& file :
                 QDir(store().folder()).entryInfoList({"tinkerloft-before-" + kind + "-*.zip"}, QDir::Files, QDir::Time))
                rows.push_back(networkCopy(title, file));
        return Column{std::move(rows), 8};
    }

    View networkCopy(const QString& title, const QFileInfo& file) {
        const QString path = file.filePath();
        const QString savedAt = fmtDateTime(DateTime::fromMicros(file.lastModified().toMSecsSinceEpoch() * 1000));
        const auto restore = [&] { return TextButton{tr("Restore"), [this, path] { return restoreBackup(this, path); }}; };
        return Row{{Column{{Text{title, type::label}, dim(savedAt),
                            selectable(QDir::toNativeSeparators(path), type::small, color::dim)},
                           2}
                        .expand(),
                    when(!store().memberClient(), restore)},
                   12};
    }

    Task<> exportSheets() {
        const Alive here(this);
        const Caller page(this);  // who goes on working on another page hears of it too
        const QString target = co_await FileDialogs::current().chooseFolder(this);
        if (target.isEmpty() || !here) co_return;
        QStringList files;
        QString error;
        try {
            files = co_await writeSpreadsheets(store(), target);
            store().log(tr("Spreadsheets with customers, jobs and payments exported"));
            store().saveQuietly();
        } catch (...) {
            error = friendlyError(std::current_exception());
        }
        if (!error.isEmpty()) co_return snack(page, tr("Export failed: {error}", {{"error", error}}));
        const QString folder = QDir::toNativeSeparators(QFileInfo(files.value(0)).path());
        snack(page, {.text = trn(double(files.size()), "Saved 1 spreadsheet file in {path}",
                                 "Saved {n} spreadsheet files in {path}", {{"path", folder}}),
                     .stays = true});
        co_await deliverFiles(files);
    }
};

}  // namespace

View dataPanel() { return part<DataPanel>(); }

}  // namespace ui
