/*
 * Opens, lists, adds and deletes the shop's manuals, schematics, board files and links. Whatever
 * is opened as a file, from the library or from the user's disk, ends in openFile(), which chooses
 * the PDF or the board screen by the name's ending; links go to openLink(). What is added passes
 * requireReadable() first if it is a file, then the store gives it an id. The panel of a device
 * and the page of the whole library share their rows and the functions for adding. Around each
 * wait, ids and copies are carried rather than pointers to entries.
 */
#include <QFileInfo>

#include "boardview/board_file.h"
#include "rules/manual_links.h"
#include "store/shop_errors.h"
#include "ui/boards/boards.h"
#include "ui/kit/into.h"
#include "ui/shared/links.h"
#include "ui/shared/shop.h"
#include "ui/shared/staff_lock.h"
#include "util/files.h"
#include "util/joined.h"
#include "util/text_key.h"
#include "util/worker.h"

namespace ui {

// Goes by the name alone; whether the bytes are a PDF is for isReadablePdf() to tell.
bool isPdf(const QString& fileName) { return fileName.endsWith(QLatin1String(".pdf"), Qt::CaseInsensitive); }

namespace {
FileGroup readableFiles() { return {::tr("Schematics, manuals and board files"), QStringList{"pdf"} + boardFileExtensions()}; }

Task<> openFile(Caller from, OpenedFile file, OpenedFor whom) {
    // Whatever does not end in .pdf is taken for a board file.
    return isPdf(file.name) ? openSchematic(from, file, whom) : openBoard(from, file, whom);
}

/// Throws what is wrong with a file that could never be opened.
Task<> requireReadable(QString name, QByteArray bytes) {
    // The board that is read is dropped; only the exception for an unreadable one matters. It is
    // parsed on a worker, with copies of name and bytes.
    if (!isPdf(name))
        co_await onWorker([=] { readBoard(bytes, name); });
    else if (!isReadablePdf(bytes))
        throw ShopFormatError(::tr("This PDF cannot be shown."));
}
}  // namespace

// ---- the shop's stored documents ---------------------------------------------------------------

QList<const ManualEntry*> pdfManualsFor(const Device* device) {
    if (!device) return {};
    QList<const ManualEntry*> found = store().manualsFor(*device);
    // Entries without a file, whose name is empty, drop out here as well.
    found.removeIf([](const ManualEntry* entry) { return !isPdf(entry->file); });
    const QStringList words{"schem", "diagram", ::tr("Schematic")};
    // The weaker order comes first and the stronger one below, both stable. Take A, a schematic of
    // the brand, then B, a service manual of the model, then C, a diagram of the model: this step
    // gives A C B, the next one C B A.
    std::ranges::stable_partition(found, [&](const ManualEntry* entry) {
        return std::ranges::any_of(words, [&](const QString& word) { return entry->title.contains(word, Qt::CaseInsensitive); });
    });
    std::ranges::stable_partition(found, [&](const ManualEntry* entry) { return entry->isOfModel(device->model); });
    return found;
}

Task<std::optional<OpenedFile>> readManual(Caller from, QString manualId) {
    const ManualEntry* entry = store().manuals().find(manualId);
    if (!entry || entry->file.isEmpty()) co_return std::nullopt;
    // All that is needed of the entry is copied before the wait, during which the library may
    // change.
    OpenedFile file{.title = entry->title, .name = entry->file, .bytes = {}, .manualId = entry->id};
    try {
        // Only a FileError becomes a message and an empty result; other exceptions go on to the
        // caller.
        file.bytes = co_await readWhole(store().mediaFile(file.name));
    } catch (const FileError&) {
        snack(from, ::tr("The file of \"{title}\" is missing.", {{"title", file.title}}));
        co_return std::nullopt;
    }
    co_return file;
}

Task<> openManual(Caller from, QString manualId, OpenedFor whom) {
    const ManualEntry* entry = store().manuals().find(manualId);
    if (!entry) co_return;
    // A link has no file to read, so it is handled before readManual(), which would return nothing
    // for it without a word.
    if (entry->isLink()) {
        openLink(from, QUrl(entry->url));
        co_return;
    }
    const auto file = co_await readManual(from, manualId);
    // Nothing more to say when it is empty: readManual() has already told the user of a missing
    // file.
    if (file) co_await openFile(from, *file, whom);
}

Task<> pickAndOpenFile(Caller from, OpenedFor whom) {
    const auto picked = co_await pickFile(from, readableFiles());
    // manualId stays empty, which marks the file as not from the library. The title is the name
    // without its last ending: "main.v2.pdf" becomes "main.v2".
    if (picked) co_await openFile(from, {QFileInfo(picked->name).completeBaseName(), picked->name, picked->bytes}, whom);
}

namespace {

class KeepButton : public ShopScreen {
public:
    KeepButton(OpenedFile file, QString deviceId) : m_file(std::move(file)), m_deviceId(std::move(deviceId)) {}

protected:
    View build() override {
        // Nothing to offer without a known device, or while the library has this entry. After
        // keep() has set manualId, this same test makes the button vanish.
        if (!store().device(m_deviceId) || store().manuals().find(m_file.manualId)) return {};
        return IconButton{"bookmark_add", tr("Keep in the library"), [this] { return keep(); }};
    }

private:
    Task<> keep() {
        // Both are taken before the first wait, as the button may be gone when the store has
        // finished; the message is then still sent through caller.
        const Alive here(this);
        const Caller caller(this);
        const Device* device = store().device(m_deviceId);
        if (!device) co_return;
        // Copied now, so that device is not used after a wait.
        const QString brand = device->brand, model = device->model, ending = QFileInfo(m_file.name).suffix().toLower();
        // Throws for an unreadable file, and then nothing is stored.
        co_await requireReadable(m_file.name, m_file.bytes);
        const ManualEntry kept = co_await store().addManualFile(m_file.bytes, ending, brand, model, m_file.title);
        // The comma puts both steps under the condition: without the button there is neither an id
        // to note nor anything to rebuild.
        if (here) m_file.manualId = kept.id, rebuild();
        snack(caller, ::tr("Kept for every {device}", {{"device", (brand + ' ' + model).trimmed()}}));
    }

    OpenedFile m_file;
    const QString m_deviceId;
};

// ---- adding ------------------------------------------------------------------------------------

/// A file or a link, for a model, a brand or every device. Gives the id of what was added.
class AddManualDialog : public ScreenWith<QString> {
public:
    // One dialog for two tasks: with a file it asks for no address, and without one it adds a
    // link. Brand and model only fill the fields and can be changed.
    AddManualDialog(std::optional<PickedFile> file, QString brand, QString model)
        : m_file(std::move(file)), m_brand(std::move(brand)), m_model(std::move(model)) {
        // An empty result means that the text is accepted. Plain http passes too; an address
        // without a scheme or without a host does not.
        m_url.rule = [](const QString& text) {
            const QUrl url(text.trimmed());
            const bool isWeb = (url.scheme() == "http" || url.scheme() == "https") && !url.host().isEmpty();
            return isWeb ? QString() : ::tr("Type a web address that begins with https://");
        };
        if (m_file) m_title.setText(QFileInfo(m_file->name).completeBaseName());
    }

protected:
    View build() override {
        return DialogFrame{
            m_file ? tr("Add a file") : tr("Add a link"),
            Column{{when(!m_file, [this] { return Field{.value = &m_url, .label = tr("Web address")}; }),
                    Field{.value = &m_title, .label = tr("Title")},
                    ResponsiveGrid{{Field{&m_brand, tr("Brand")}, Field{&m_model, tr("Model")}}, 200},
                    dim(tr("Without a model it serves every device of the brand; without a brand, every device."))},
                   12},
            {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Add"), [this] { add(); }}}};
    }

private:
    Flow add() {
        // The address is checked only for a link; for a file the field is not shown and its text
        // stays empty.
        if (!m_file && !m_url.check()) co_return;
        const QUrl url(m_url.trimmed());
        // A blank title falls back to the file's name with its ending, or for a link to the host
        // of its address.
        const QString title = !m_title.isBlank() ? m_title.trimmed() : m_file ? m_file->name : url.host();
        if (!m_file) {
            finish(store().addManualLink(url.toString(), m_brand.text(), m_model.text(), title).id);
            co_return;
        }
        const QString ending = QFileInfo(m_file->name).suffix().toLower();
        // The dialog finishes only after the store has taken the file, because its result is the
        // new entry's id.
        finish((co_await store().addManualFile(m_file->bytes, ending, m_brand.text(), m_model.text(), title)).id);
    }

    const std::optional<PickedFile> m_file;
    TextValue m_url, m_title, m_brand, m_model;
};

Task<std::optional<QString>> addFile(Caller from, QString brand = {}, QString model = {}) {
    auto picked = co_await pickFile(from, readableFiles());
    if (!picked) co_return std::nullopt;
    // A name without an ending is treated as a PDF: "manual" becomes "manual.pdf". It has to
    // happen before the check, which chooses its test by the ending, and add() later stores the
    // file under that ending.
    if (QFileInfo(picked->name).suffix().isEmpty()) picked->name += ".pdf";
    // Comes before the dialog, so that nobody fills in a form for a file that is then refused.
    co_await requireReadable(picked->name, picked->bytes);
    co_return co_await showDialog<AddManualDialog>(from, picked, brand, model);
}
Task<std::optional<QString>> addLink(Caller from, QString brand = {}, QString model = {}) {
    // The empty optional is what turns the dialog into the one for links.
    co_return co_await showDialog<AddManualDialog>(from, std::optional<PickedFile>(), brand, model);
}

// ---- lists ---------------------------------------------------------------------------------------

QString iconOf(const ManualEntry& entry) {
    // What is neither a link nor a board file is shown as a PDF.
    return entry.isLink() ? "link" : isBoardFile(entry.file) ? "developer_board" : "picture_as_pdf";
}

Flow removeManual(Caller page, QString manualId) {
    const ManualEntry* entry = store().manuals().find(manualId);
    // Without the right to delete, the question is not even asked.
    if (!entry || !allowed(page, Permission::delete_)) co_return;
    const Question question{.title = ::tr("Delete {name}?", {{"name", entry->title}}),
                            .message = ::tr("This cannot be undone."),
                            .confirmLabel = ::tr("Delete"),
                            .destructive = true};
    // The answer may take long, so from here on only the id is used and no longer entry.
    if (co_await confirm(page, question)) store().deleteManual(manualId);
}

View manualRow(Screen* page, const ManualEntry& entry, const QString& deviceId, const QString& jobId) {
    const QString whose = entry.scope().isEmpty() ? ::tr("Every device") : entry.scope();
    // Without its scheme an address still starts with two slashes, which mid(2) cuts off. For an
    // entry without an address the text is empty.
    const QString address = QUrl(entry.url).toDisplayString(QUrl::RemoveScheme | QUrl::StripTrailingSlash).mid(2);
    // Holds a copy of the id, not the entry, since the click comes long after this function has
    // returned.
    const auto open = [page, id = entry.id, deviceId, jobId] { return openManual(page, id, {deviceId, jobId}); };
    return ListTile{
        .title = entry.title,
        .subtitle = joined({whose, address}),
        .leading = IconBadge{iconOf(entry), color::accentSoft, 36},
        .trailing = IconButton{"delete", ::tr("Delete"), [page, id = entry.id] { removeManual(page, id); }, color::dim},
        .onClick = open}
        .key(entry.id);
}

class ManualsPanel : public ShopScreen {
public:
    ManualsPanel(QString deviceId, QString jobId) : m_deviceId(std::move(deviceId)), m_jobId(std::move(jobId)) {}

protected:
    View build() override {
        const Device* device = store().device(m_deviceId);
        // The device may have been deleted while its panel is still there.
        if (!device) return {};
        const QList<const ManualEntry*> stored = store().manualsFor(*device);
        const auto row = [this](const ManualEntry* entry) { return manualRow(this, *entry, m_deviceId, m_jobId); };
        const auto source = [this](const ManualSource& place) {
            return ListTile{.title = place.title,
                            .subtitle = place.description,
                            .leading = Icon{place.official ? "verified" : "travel_explore", 20, color::dim},
                            .onClick = [this, url = place.url] { openLink(this, url); }}
                .key(place.url.toString());
        };
        // Copies for the handlers below, which run after build() has returned; they prefill the
        // dialog, so that a new entry starts out with this device's model.
        const QString brand = device->brand, model = device->model;
        return Panel{Column{
            {SectionTitle{tr("Manuals and boards"),
                          Row{{TextButton{tr("Add file"), [=, this] { return addFile(this, brand, model); }, "upload_file"},
                               TextButton{tr("Add link"), [=, this] { return addLink(this, brand, model); }, "add_link"}},
                              2}},
             each(stored, row),
             when(stored.isEmpty(),
                  [] { return dim(::tr("Nothing kept for this model yet. What you add serves every device of it.")); }),
             TextButton{tr("Open a file"), [this] { return pickAndOpenFile(this, {m_deviceId, m_jobId}); }, "folder_open"}.align(
                 Qt::AlignLeft),
             Fold{.title = tr("Find more on the web"),
                  .content =
                      [source, sources = manualSourcesFor(*device)] {
                          // The sources are looked up with each build, but their rows are made
                          // only when this is called.
                          return View(Column{each(sources, source), 2});
                      }}},
            6}};
    }

private:
    const QString m_deviceId, m_jobId;
};

enum class Shown { all, boards, papers, links };

class SchematicsPage : public ShopScreen {
public:
    // Each change of the search text filters the library anew in build().
    SchematicsPage() { connect(&m_search, &TextValue::changed, this, &Screen::rebuild); }

protected:
    View build() override {
        // Holds copies, not pointers, so that the rows do not depend on the store's entries
        // staying where they are.
        QList<ManualEntry> found;
        for (const ManualEntry& entry : store().manuals())
            if (fits(entry)) found << entry;
        // Those of one model stand together; what serves every device comes last.
        std::ranges::stable_sort(found, {}, [](const ManualEntry& entry) {
            // false sorts before true, so entries without a scope go last; the others are sorted
            // by scope and then by title, without regard to case.
            return std::tuple(entry.scope().isEmpty(), entry.scope().toLower(), entry.title.toLower());
        });
        const std::pair<Shown, QString> kinds[] = {
            {Shown::all, tr("All")}, {Shown::boards, tr("Boards")}, {Shown::papers, tr("PDF")}, {Shown::links, tr("Links")}};
        const auto chip = [this](const std::pair<Shown, QString>& kind) {
            return Chip{kind.second, kind.first == m_shown, into(this, m_shown, kind.first)};
        };
        // An empty list has two causes: the search or the chosen kind hides everything, or nothing
        // is stored yet. Only the second calls for an explanation of the page.
        const auto none = [&]() -> View {
            if (!store().manuals().isEmpty())
                return EmptyState{"search_off", tr("Nothing found"), tr("Try another word or kind.")};
            return EmptyState{
                "developer_board", tr("No board files or manuals yet"),
                tr("Keep board files, schematics, manuals and links here. They are offered on each device of their model.")};
        };
        return Scroll{Column{
            {PageHeader{
                 .title = tr("Schematics"),
                 .actions = {OutlinedButton{tr("Open a file"), [this] { return pickAndOpenFile(this, {}); }, "folder_open"},
                             OutlinedButton{tr("Add link"), [this] { reveal(addLink(this)); }, "add_link"},
                             Button{tr("Add file"), [this] { reveal(addFile(this)); }, "upload_file"}},
                 .toolbar = true,
                 .lead = Field{.value = &m_search,
                               .label = {},
                               .hint = tr("Search by device or title"),
                               .icon = "search",
                               .autofocus = true}},
             Wrap{each(kinds, chip)}, when(found.isEmpty(), none),
             lazyRows(found,
                      [this](const ManualEntry& entry) {
                          // Opened from here, a document belongs to no device and no job, so both
                          // ids are empty.
                          return Panel{manualRow(this, entry, {}, {}), {4, 2, 4, 2}}.key(entry.id);
                      })},
            14}
                          .pad(pagePadding(this).left())};
    }

private:
    /// What was added is seen, whatever was looked for before.
    Flow reveal(Task<std::optional<QString>> adding) {
        // Empty when the user cancelled; filter and search then stay as they are.
        const std::optional<QString> added = co_await adding;
        const ManualEntry* entry = added ? store().manuals().find(*added) : nullptr;
        if (!entry || fits(*entry)) co_return;
        // Gives up as little as possible: first the kind, and the search only if the entry is
        // still hidden. With "Links" chosen and "battery" typed, a new PDF titled "Battery" resets
        // the kind but leaves the word.
        m_shown = Shown::all;
        if (!fits(*entry)) m_search.clear();
        rebuild();
    }
    bool fits(const ManualEntry& entry) const {
        const bool board = isBoardFile(entry.file);
        // Each entry has just one kind, and the link is asked for first: link, else board, else
        // paper.
        if (m_shown != Shown::all && m_shown != (entry.isLink() ? Shown::links : board ? Shown::boards : Shown::papers))
            return false;
        // Both sides go through the same norm, or equal words could fail to match. The address is
        // included, so a link is also found by its host.
        const QString text = ManualEntry::norm(entry.scope() + ' ' + entry.title + ' ' + entry.url);
        return hasWords(text, ManualEntry::norm(m_search.text()));
    }

    TextValue m_search;
    Shown m_shown = Shown::all;
};

}  // namespace

View keepButton(const OpenedFile& file, const QString& deviceId) { return part<KeepButton>(file, deviceId); }
View manualsPanel(const QString& deviceId, const QString& jobId) {
    // The panel's ids are const, so another device or job needs another panel; the key made of
    // both tells them apart.
    return part<ManualsPanel>(deviceId, jobId).key(deviceId + jobId);
}
View schematicsPage() { return part<SchematicsPage>(); }

}  // namespace ui
