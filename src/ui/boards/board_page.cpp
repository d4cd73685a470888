#include "ui/boards/board_page.h"

#include <QCryptographicHash>
#include <QKeyEvent>
#include <QLineEdit>

#include "boardview/board_file.h"
#include "ui/shared/readings.h"
#include "ui/shared/thumbnail.h"
#include "ui/shared/ui_prefs.h"
#include "util/joined.h"
#include "util/worker.h"

namespace ui {
namespace {

constexpr int panelBesideFrom = 660, schematicBesideFrom = 1000, panelWidth = 330;

}  // namespace

BoardPage::BoardPage(std::shared_ptr<const BoardMap> map, QString mark, OpenedFile file, OpenedFor whom)
    : m_map(std::move(map)), m_board(m_map->board()), m_mark(std::move(mark)), m_file(std::move(file)), m_whom(std::move(whom)) {
    if (const ManualEntry* entry = store().manuals().find(m_file.manualId))
        m_model = {.brand = entry->brand, .model = entry->model};
    m_look.bounds = m_board.bounds;
    if (uiPrefs().mirroredBoards.contains(m_mark)) m_look.mirror();
    if (job()) begin();
    shortcut(QKeySequence("Ctrl+F"), [this] { m_search.focusAll(); });
    shortcut(QKeySequence("Space"), [this] { m_look.turnOver(); });
    shortcut(QKeySequence("N"), [this] { stepPad(1); });
    shortcut(QKeySequence("Shift+N"), [this] { stepPad(-1); });
    shortcut(QKeySequence("M"), [this] { nextPoint(); });
    shortcut(QKeySequence("F"), [this] { m_look.fit(); });
    shortcut(QKeySequence("R"), [this] { m_look.turn(); });
    focusIn("board");
    m_look.onChange(this, [this] {
        if (std::exchange(m_fromBelow, m_look.lens().fromBelow) != m_look.lens().fromBelow) rebuild();
    });
}

void BoardPage::keyPressEvent(QKeyEvent* event) {
    if (!benchTakesKey(this, *event) && !m_look.take(*event)) ShopScreen::keyPressEvent(event);
}

/// Behind the name of a point its value is typed, whether Enter or Tab ended it. One that is still marked was looked for before.
bool BoardPage::focusNextPrevChild(bool next) {
    const auto* line = m_search.hasFocus() ? qobject_cast<QLineEdit*>(window()->focusWidget()) : nullptr;
    if (next && benchTakesKey(this, QKeyEvent(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier))) return true;
    if (!next || !line || line->hasSelectedText() || m_search.isBlank()) return ShopScreen::focusNextPrevChild(next);
    takeFirst();
    return true;
}

// ---- the picture -------------------------------------------------------------------------------

/// The last reading of each net on this board, coloured by what boards that work show; or those boards' values, except where
/// this board is bad.
void BoardPage::refreshScene() {
    BoardScene scene{.map = m_map,
                     .net = m_net,
                     .part = m_part,
                     .pin = m_pin,
                     .lines = m_lines,
                     .colors = {.board = argb(0xFF101A16),
                                .edge = argb(0xFF4B6B5C),
                                .part = argb(0xFF39424A),
                                .pin = argb(0xFF8D99A4),
                                .text = color::text,
                                .selected = color::text,
                                .net = color::notice},
                     .font = fontOf(type::small)};
    m_good = goodNets();
    if (m_showsGood)
        for (const GoodNet& good : m_good)
            if (const int net = netOf(good.net); net >= 0 && !scene.marks.contains(net))
                scene.marks.insert(net, {color::good, withUnit(good.kind, good.good.median)});
    m_measured.clear();
    if (const Job* job = this->job()) {
        QHash<int, const BoardReading*> last;
        scene.notes = notesHere();
        for (const BoardReading& reading : job->readings) {
            const int net = netOf(reading.net);
            if (net < 0) continue;
            m_measured[{net, reading.kind}] = reading;
            last[net] = &reading;
        }
        for (const auto& [net, reading] : last.asKeyValueRange())
            if (!scene.marks.contains(net) || isBad(*reading)) scene.marks.insert(net, {judged(*reading), reading->display()});
    }
    m_painter = std::make_shared<const LensPainter>(
        [scene = std::move(scene), names = m_names](const BoardLens& lens, QSize size, double ratio) {
            BoardPicture picture = paintBoard(scene, lens, size, ratio);
            names->store(std::make_shared<const std::vector<PaintedName>>(std::move(picture.names)));
            return picture.image;
        });
}

/// A reading beside what boards that work show there. Many type "pp_vdd" for the board's PP_VDD.
ReadingState BoardPage::stateOf(const BoardReading& reading) {
    const int net = netOf(reading.net);
    return readingState(reading.value, medianAt(m_good, net < 0 ? reading.net : m_board.nets[net], reading.kind), reading.kind);
}

bool BoardPage::isBad(const BoardReading& reading) {
    const ReadingState state = stateOf(reading);
    return state == ReadingState::attention || state == ReadingState::problem;
}

/// On the board one is seen that nothing tells about, too.
QColor BoardPage::judged(const BoardReading& reading) {
    const ReadingState state = stateOf(reading);
    return state == ReadingState::notChecked ? color::accentSoft : readingColor(state);
}

View BoardPage::build() {
    refreshScene();
    const double width = window()->width() / textScale();
    const bool wide = width >= panelBesideFrom;
    View canvas = LensCanvas{&m_look, m_painter, [this](QPointF at) { pick(at); }}.name(tr("Board{#circuit}")).key("board");
    const bool showsPaper = m_showsSchematic && m_schematic;
    const QString selected = m_part >= 0 ? m_board.parts[m_part].name : m_board.netName(m_net);
    if (showsPaper)
        canvas = RowOrColumn{width >= schematicBesideFrom,
                             {std::move(canvas).expand(), schematicView(m_schematic, m_board, selected, m_asked).expand()},
                             2};
    const View side =
        wide ? panel().width(int(panelWidth * textScale())) : panel().height(std::max(200, window()->height() * 2 / 5));
    // Below each other, a low window has room for two of the three.
    const bool hasSide = wide || !showsPaper || window()->height() >= 700 * textScale();
    const View content = RowOrColumn{wide, {std::move(canvas).expand(), when(hasSide, [&] { return side; })}, 0};
    return PageFrame{.title = m_file.title,
                     .body = Column{{toolbar(), View(content).expand()}, 0},
                     .actions = {keepButton(m_file, m_whom.deviceId)},
                     .picture = true,
                     .subtitle = joined({job() ? job()->number : QString(), device() ? device()->title() : QString()})};
}

View BoardPage::toolbar() {
    const Options<bool> sides{{false, tr("Top{#side}")}, {true, tr("Bottom{#side}")}};
    const auto toSide = [this](bool below) {
        if (below != m_look.lens().fromBelow) m_look.turnOver();
        takeKeys();
    };
    const auto tool = [this](auto act) {
        return [this, act] {
            act();
            takeKeys();
        };
    };
    const auto toggle = [this, tool](bool& shown) {
        return tool([this, &shown] {
            shown = !shown;
            rebuild();
        });
    };
    return Wrap{{Segmented<bool>{m_look.lens().fromBelow, sides, toSide},
                 IconButton{"zoom_in", tr("Zoom in"), tool([this] { m_look.zoom(1.4); })},
                 IconButton{"zoom_out", tr("Zoom out"), tool([this] { m_look.zoom(1 / 1.4); })},
                 IconButton{"fit_screen", tr("Show all"), tool([this] { m_look.fit(); })},
                 IconButton{"rotate_right", tr("Turn"), tool([this] { m_look.turn(); })},
                 IconButton{"flip", tr("Mirror: for files that show the board the wrong way round"), tool([this] { mirror(); })},
                 Chip{tr("Bench"), m_measures, toggle(m_measures)}, Chip{tr("Lines to all pads"), m_lines, toggle(m_lines)},
                 when(!m_good.isEmpty(),
                      [&] {
                          return Chip{tr("Good values"), m_showsGood, toggle(m_showsGood)};
                      }),
                 schematicTools(toggle(m_showsSchematic))},
                6,
                4}
        .pad(10, 4, 10, 6);
}

/// The first of the model's papers, or the one that was chosen, stands beside the board.
View BoardPage::schematicTools(Action toggle) {
    std::vector<MenuItem> papers;
    if (canShowPdf())
        for (const ManualEntry* entry : pdfManualsFor(device()))
            papers.push_back({entry->title, [this, id = entry->id] { showSchematic(id); }, "picture_as_pdf"});
    if (papers.empty()) return {};
    return Views{Chip{tr("Schematic"), m_showsSchematic, m_schematic ? toggle : papers.front().onChosen},
                 when(papers.size() > 1, [&] {
                     return MenuButton{papers, tr("Schematics"), "expand_more"};
                 })};
}

Flow BoardPage::showSchematic(QString manualId) {
    m_paper = manualId;
    const auto read = co_await readManual(this, manualId);
    if (!read || m_paper != manualId) co_return;  // another one was chosen since
    m_schematic = openPdf(read->bytes);
    m_showsSchematic = true;
    rebuild();
    takeKeys();
}

// ---- beside it -----------------------------------------------------------------------------------

/// Balls of a chip have names of their own: where the file lacks them, nobody shall take its count for one.
QString BoardPage::pinText(const BoardPin& pin) const {
    return pin.name >= 0 ? m_board.pinName(pin) : tr("{pin} (by order)", {{"pin", m_board.pinName(pin)}});
}

/// A part with one pin, such as a test point, is that pin.
QString BoardPage::placeOf(const BoardPin& pin) const {
    const BoardPart& part = m_board.parts[pin.part];
    return part.pinCount == 1 ? part.name : part.name + " · " + pinText(pin);
}

View BoardPage::panel() {
    return Column{
        {Field{.value = &m_search,
               .label = tr("Part, pin or net"),
               .icon = "search",
               .onSubmit = [this] { takeFirst(); },
               .isWhole = true,
               .suggest = [this](const QString& text) { return find(text); }}
             .pad(12, 8, 12, 0),
         Scroll{Column{{when(m_measures, [this] { return bench(); }), selection(), toMeasure(), notes(), photos()}, 12}.pad(12)}
             .expand()},
        6};
}

View BoardPage::bench() {
    const BenchTarget target =
        m_pin >= 0 ? targetAt(m_pin) : BenchTarget{m_board.netName(m_net), m_part < 0 ? QString() : m_board.parts[m_part].name};
    return benchBeside(
        m_whom.jobId, m_whom.deviceId, m_file.title, target, [this](std::optional<ReadingKind> kind) { nextPoint(kind, false); },
        [this] { m_search.focusAll(); });
}

View BoardPage::selection() {
    if (m_net < 0 && m_part < 0) return dim(tr("Click a pin to light up its net, or search for it."));
    Views rows;
    if (m_part >= 0) {
        const BoardPart& part = m_board.parts[m_part];
        const bool hasPin = m_pin >= 0 && part.pinCount > 1;
        const QString pin = hasPin ? tr("Pin {pin}", {{"pin", pinText(m_board.pins[m_pin])}}) : QString();
        rows.push_back(Text{pin.isEmpty() ? part.name : part.name + " · " + pin, type::section});
        if (!part.info.isEmpty()) rows.push_back(selectable(part.info, type::small, color::dim));
    }
    if (m_net >= 0) {
        const QString net = m_board.nets[m_net];
        rows.push_back(selectable(net, type::label.bold(), color::notice));
        rows.push_back(comparison(net));
        rows.push_back(pads());
    } else if (m_pin >= 0) {
        rows.push_back(dim(tr("Not connected")));
    }
    return Panel{.child = Column{std::move(rows), 8}, .padding = {14, 12, 14, 12}};
}

/// This board beside boards that work.
View BoardPage::comparison(const QString& net) {
    Views rows;
    for (const ReadingKind kind :
         {ReadingKind::diode, ReadingKind::voltage, ReadingKind::resistance, ReadingKind::capacitance, ReadingKind::acVoltage}) {
        const auto good = medianAt(m_good, net, kind);
        const BoardReading* reading = measured(m_net, kind);
        if (!good && !reading) continue;
        const QColor ink = reading ? readingColor(readingState(reading->value, good, kind)) : color::dim;
        rows.push_back(Row{{dim(label(kind)).expand(2),
                            Text{reading ? reading->display() : QStringLiteral("–"), type::small.semibold(), ink}.expand(2),
                            Text{good ? withUnit(kind, *good) : QStringLiteral("–"), type::small, color::good}.expand(2)},
                           6});
    }
    if (rows.empty()) return {};
    rows.insert(rows.begin(), Row{{Text{}.expand(2), Text{tr("This board"), type::tiny, color::dim}.expand(2),
                                   Text{tr("Good board"), type::tiny, color::dim}.expand(2)},
                                  6});
    return Column{std::move(rows), 3};
}

View BoardPage::pads() {
    const auto net = m_board.pinsOfNet(m_net);
    QList<int> rows(net.begin(), net.begin() + std::min<qsizetype>(qsizetype(net.size()), 2000));
    const auto row = [this](int pin) {
        const BoardPin& pad = m_board.pins[pin];
        const QString where = placeOf(pad);
        const bool other = pad.side != BoardSide::both && pad.side != side();
        return View(Clickable{.child = Row{{oneLine(where, type::small).expand(),
                                            when(other, [] { return Text{::tr("other side"), type::tiny, color::dim}; })},
                                           6}
                                           .pad(8, 5, 8, 5),
                              .onClick =
                                  [this, pin] {
                                      m_work->proposed.clear();
                                      selectPin(pin);
                                      takeKeys();
                                  },
                              .label = where,
                              .radius = 8,
                              .marked = pin == m_pin})
            .key(QString::number(pin));
    };
    return Column{{dim(trn(double(net.size()), "1 pad", "{n} pads")),
                   Scroll{lazyRows(rows, row, 30, 0)}.height(int(std::min<qsizetype>(rows.size(), 6)) * 30 + 4)},
                  4};
}

/// What was measured on boards that work: the same points, in the same order.
View BoardPage::toMeasure() {
    Views rows;
    for (const GoodNet& good : m_good) {
        const int net = netOf(good.net);
        if (net < 0) continue;
        const BoardReading* reading = measured(net, good.kind);
        rows.push_back(Clickable{
            .child =
                Row{{Icon{reading ? "check_circle" : "radio_button_unchecked", 16, reading ? judged(*reading) : color::faint},
                     oneLine(good.net, type::small).expand(), dim(withUnit(good.kind, good.good.median))},
                    8}
                    .pad(6, 5, 6, 5),
            .onClick =
                [this, net] {
                    m_work->proposed.clear();
                    selectNet(net);
                    takeKeys();
                },
            .label = good.net,
            .radius = 8,
            .marked = net == m_net}
                           .key(good.net + label(good.kind)));
    }
    if (rows.empty()) return {};
    return Column{{SectionTitle{tr("To measure"), TextButton{tr("Next"), [this] { nextPoint(); }, "arrow_forward"}},
                   Column{std::move(rows), 0}},
                  4};
}

View BoardPage::notes() {
    if (!job()) return {};
    Views rows;
    for (const BoardNote& note : notesHere())
        rows.push_back(Row{{Clickable{.child = Text{note.text, type::small}.pad(6, 5, 6, 5),
                                      .onClick =
                                          [this, note] {
                                              show({note.x, note.y, note.w, note.h}, note.side);
                                          },
                                      .label = note.text,
                                      .radius = 8}
                                .expand(),
                            IconButton{"close", tr("Remove note"), [this, note] { removeNote(note); }, color::dim}},
                           4}
                           .key(note.id));
    const Action add = m_part < 0 ? Action() : Action([this] { addNote(); });
    return Column{{SectionTitle{tr("Notes on the board"), TextButton{tr("Add note"), add, "add"}}, std::move(rows)}, 4};
}

View BoardPage::photos() {
    if (!job() || job()->photos.isEmpty()) return {};
    const auto picture = [this](const JobPhoto& photo) {
        return Clickable{Thumbnail{store().mediaFile(photo.file)}.width(92).height(70),
                         [this, file = photo.file] { return showPhoto(this, m_whom.jobId, file); },
                         photo.caption.isEmpty() ? tr("Snapshot") : photo.caption, 8}
            .key(photo.file);
    };
    return Column{{SectionTitle{tr("Photos")}, Wrap{each(job()->photos, picture), 8, 8}}, 6};
}

// ---- notes and the file ----------------------------------------------------------------------------

/// Earlier versions didn't keep on which of the job's boards a note is.
QList<BoardNote> BoardPage::notesHere() const {
    QList<BoardNote> notes = job()->boardNotes;
    notes.removeIf([this](const BoardNote& note) { return !note.board.isEmpty() && note.board != m_mark; });
    return notes;
}

Flow BoardPage::addNote() {
    const BoardPart& part = m_board.parts[m_part];
    const auto text =
        co_await promptText(this, {.title = tr("Note at {part}", {{"part", part.name}}), .label = tr("Note"), .lines = 4});
    if (!text || text->trimmed().isEmpty()) co_return;
    const BoardNote note{.x = part.box.x(),
                         .y = part.box.y(),
                         .w = part.box.width(),
                         .h = part.box.height(),
                         .text = text->trimmed(),
                         .side = part.side,
                         .board = m_mark};
    store().editJob(m_whom.jobId, [&](Job& job) { job.boardNotes << note; });
}

void BoardPage::removeNote(const BoardNote& note) {
    store().editJob(m_whom.jobId,
                    [&](Job& job) { job.boardNotes.removeIf([&](const BoardNote& other) { return other.id == note.id; }); });
    const auto undo = [jobId = m_whom.jobId, note] { store().editJob(jobId, [&](Job& job) { job.boardNotes << note; }); };
    snack(this, {tr("Note removed"), tr("Undo"), undo});
}

void BoardPage::mirror() {
    m_look.mirror();
    QStringList& mirrored = uiPrefs().mirroredBoards;
    if (!mirrored.removeOne(m_mark)) mirrored << m_mark;
    uiPrefs().save();
}

// ---- opening one -----------------------------------------------------------------------------------

namespace {

/// Told only when something takes long enough to be noticed; gone once that is done.
class Patience {
public:
    Patience(Caller from, const QString& text) {
        m_wait.setSingleShot(true);
        m_wait.callOnTimeout([=, this] { m_said = snack(from, Message{.text = text, .seconds = 600}); });
        m_wait.start(std::chrono::milliseconds(300));
    }
    ~Patience() {
        if (m_said) m_said->close();
    }

private:
    QTimer m_wait;
    QPointer<QWidget> m_said;
};

}  // namespace

Task<> openBoard(Caller from, OpenedFile file, OpenedFor whom) {
    std::optional<Patience> patience(std::in_place, from, tr("Opening {title}…", {{"title", file.title}}));
    const auto [map, mark] = co_await onWorker([bytes = file.bytes, name = file.name] {
        return std::pair(std::make_shared<const BoardMap>(std::make_shared<const Board>(readBoard(bytes, name))),
                         QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Sha1).toHex()));
    });
    patience.reset();
    co_await pushPage<BoardPage>(from, map, mark, file, whom);
}

}  // namespace ui
