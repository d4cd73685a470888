#include "ui/frame/toolbar.h"

#include "insights/today.h"
#include "models/format.h"
#include "store/folders.h"
#include "ui/frame/shell.h"
#include "ui/shared/common.h"
#include "ui/shared/destinations.h"
#include "ui/shared/shortcuts.h"

namespace ui {

// ---- above the page ------------------------------------------------------------------------

namespace {

struct PersonWidget : Control {
    PersonWidget() { setFixedSize(34, 34); }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawSurface(painter, rect(), 17, blend(color::raised, color::text, 0.08 * hover), color::line);
        if (showsFocus()) drawFocusRing(painter, rect(), 17);
        drawLine(painter, *this, rect(), text(), type::tiny, color::text);
    }
};
/// A round badge with a person's initials that opens a menu.
struct PersonButton {
    QString person;
    std::vector<MenuItem> items;
    using Widget = PersonWidget;
    void update(PersonWidget& w) const {
        const QString label = person.isEmpty() ? ::tr("Settings") : person;
        w.setText(initialsOf(person));
        w.setToolTip(label);
        w.setAccessibleName(label);
        w.setAction([&w, items = items] { showMenu(&w, items); });
        w.QWidget::update();
    }
    UI_MODIFIERS
};

}  // namespace

ShellToolbar::ShellToolbar(Shell* shell, ToolbarScope* scope) : m_shell(shell), m_scope(scope) {
    connect(scope, &ToolbarScope::changed, this, &Screen::rebuild);
}

View ShellToolbar::build() {
    const QString toggle = m_shell->sidebarShown() ? tr("Hide sidebar") : tr("Show sidebar");
    return Bar{
        Row{{
                IconButton{"menu", toggle, [this] { m_shell->toggleSidebar(); }}.tooltip(withKey(toggle, keyText(sidebarKey))),
                heading().expand(),
                networkStatus(true),
                attentionBell(),
                clockButton(true),
                personMenu(),
            },
            10}
            .expand(),
        true,
        {12, 0, 16, 1}}
        .height(56);
}

View ShellToolbar::heading() {
    const Destination page = currentDestination();
    const PageTitle title = m_scope->title().value_or(
        PageTitle{labelOf(page), page == Destination::today ? std::optional(fmtDate(DateTime::now())) : std::nullopt});
    return Row{{
                   oneLine(title.title, type::section.bold()),
                   when(!title.subtitle.value_or("").isEmpty(),
                        [&] { return oneLine(*title.subtitle, type::small, color::dim).expand(); }),
               },
               10};
}

View ShellToolbar::personMenu() {
    const QString person = store().actor();
    std::vector<MenuItem> items;
    if (store().lockEnabled()) items.push_back({tr("Lock (switch user)"), [] { store().signOut(); }, "lock"});
    items.push_back({tr("Settings"), [] { shellGoTo().set(Destination::settings); }, "settings"});
    items.push_back({tr("What's new"), [this] { return showWhatsNew(this); }, "new_releases"});
    return PersonButton{person.isEmpty() ? store().settings().businessName : person, std::move(items)};
}

// ---- below the page ------------------------------------------------------------------------

/// Tells what went wrong with the automatic backup and what to do.
static Task<> explainBackupProblem(Caller from) {
    if (const auto error = store().autoBackupError())
        co_return co_await inform(
            from, {::tr("Backup failed"),
                   friendlyError(error) + "\n\n" +
                       ::tr("The automatic backup could not be saved. The app tries again within the hour. You can also "
                            "export a backup yourself under Settings › Backup and data.")});
    co_await inform(from, {::tr("The second copy was not made"),
                           ::tr("The backup is saved in the Backups folder, but the folder for the second copy could not be "
                                "reached: {folder}. Plug the disk in again, or choose another folder under Settings › Backup "
                                "and data.",
                                {{"folder", QDir::toNativeSeparators(backupCopyFolder())}})});
    co_await store().completeBackupCopy();
}

/// Photos are named by their job, which is where a new one belongs.
static Task<> explainMissingFiles(Caller from) {
    QStringList files;
    for (const QString& file : store().missingInBackup()) {
        const auto owner = std::ranges::find_if(store().jobs(), [&](const Job& job) { return job.mediaFiles().contains(file); });
        files << (owner == store().jobs().end() ? file : ::tr("Job {job}: {file}", {{"job", (*owner).number}, {"file", file}}));
    }
    return inform(from, {::tr("Files missing in the backup"),
                         ::tr("These files cannot be read and are not in the last backup. Everything else is.") + "\n\n" +
                             files.join('\n')});
}

View ShellBottomBar::build() {
    return Bar{Row{{backupState(), Spacer{}.expand(), oneLine(store().actor(), type::small.sized(12), color::dim)}, 16}.expand(),
               false,
               {16, 1, 16, 0}}
        .height(28);
}

View ShellBottomBar::backupState() {
    const Type face = type::small.sized(12);
    const auto offer = [&](const QString& text, Task<> (*open)(Caller)) {
        return Clickable{oneLine(text, face, color::notice), [this, open] { return open(this); }, text, 6};
    };
    if (const auto problem = backupProblem(store()))
        return offer(problem == BackupProblem::failed ? tr("Backup failed") : tr("Backed up, but the second copy was not made"),
                     explainBackupProblem);
    if (!store().missingInBackup().isEmpty())
        return offer(tr("Backed up, but not every file could be read"), explainMissingFiles);
    const auto last = store().lastAnyBackupAt();
    const QString text = backupText(last, DateTime::now());
    if (!last && store().can(Permission::reports)) return offer(text, backupNow);
    return oneLine(text, face, last ? color::dim : color::notice);
}

QString backupText(std::optional<DateTime> at, DateTime now) {
    if (!at) return ::tr("Not backed up yet");
    if (sameDay(*at, now)) return ::tr("Backed up today {time}", {{"time", fmtTime(*at)}});
    return ::tr("Backed up {date}", {{"date", shortDay(*at)}});
}

}  // namespace ui
