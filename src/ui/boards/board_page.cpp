#include <QCryptographicHash>
#include <QKeyEvent>

#include "bench/bench_meter.h"
#include "boardview/board_file.h"
#include "boardview/board_picture.h"
#include "ui/boards/boards.h"
#include "ui/boards/lens_canvas.h"
#include "ui/kit/input_habit.h"
#include "ui/shared/readings.h"
#include "ui/shared/shop.h"
#include "ui/shared/thumbnail.h"
#include "ui/shared/ui_prefs.h"
#include "util/joined.h"
#include "util/worker.h"

namespace ui {
namespace {

constexpr int panelBesideFrom = 660, schematicBesideFrom = 1000, panelWidth = 330;

/// One board: its picture, and beside it what is selected, measured and known of boards that work.
class BoardPage : public ShopScreen {
public:
    BoardPage(std::shared_ptr<const BoardMap> map, QString mark, OpenedFile file, OpenedFor whom)
        : m_map(std::move(map)),
          m_board(m_map->board()),
          m_mark(std::move(mark)),
          m_file(std::move(file)),
          m_whom(std::move(whom)) {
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

protected:
    View build() override;
    void keyPressEvent(QKeyEvent* event) override {
        if (!benchTakesKey(this, *event) && !m_look.take(*event)) ShopScreen::keyPressEvent(event);
    }

private:
    const Job* job() const { return store().job(m_whom.jobId); }
    /// Of a board that was opened for no device the library knows the model.
    const Device* device() const {
        const Device* device = store().device(m_whom.deviceId);
        return device || m_model.model.isEmpty() ? device : &m_model;
    }
    QList<GoodNet> goodNets() const { return device() ? measuringList(store(), *device()) : QList<GoodNet>(); }
    /// Asked again and again for the same few of perhaps 300,000 nets.
    int netOf(const QString& name) {
        const auto known = m_netRows.constFind(name);
        return known != m_netRows.constEnd() ? *known : *m_netRows.insert(name, m_board.findNet(name));
    }
    BoardSide side() const { return m_look.lens().fromBelow ? BoardSide::bottom : BoardSide::top; }
    QString pinText(const BoardPin& pin) const;
    QString placeOf(const BoardPin& pin) const;

    // What is shown.
    void refreshScene();
    /// The last reading of this kind at a net of this board; nullptr: none.
    const BoardReading* measured(int net, ReadingKind kind) const {
        const auto found = m_measured.find({net, kind});
        return found == m_measured.end() ? nullptr : &found->second;
    }
    QColor judged(const BoardReading& reading) const;
    View toolbar();
    View schematicTools(Action toggle);
    View panel();
    View bench();
    View selection();
    View comparison(const QString& net);
    View pads();
    View toMeasure();
    View notes();
    View photos();

    // What the user does.
    std::vector<Suggestion> find(const QString& text);
    void takeFirst();
    void pick(QPointF at);
    void mark(int pin);
    int padOf(int net) const;
    void selectPin(int pin);
    void selectPart(int part);
    void selectNet(int net);
    void takeKeys();
    void revealPad();
    void show(const QRectF& area, BoardSide side);
    void stepPad(int by);
    BenchTarget targetAt(int pin) const;
    void begin();
    void beginAt(int pad);
    void nextPoint(std::optional<ReadingKind> kind = {}, bool asked = true);
    Flow showSchematic(QString manualId);
    Flow addNote();
    void removeNote(const BoardNote& note);
    void mirror();

    const std::shared_ptr<const BoardMap> m_map;
    const Board& m_board;
    const QString m_mark;  // knows these bytes again, whatever the file is called
    const OpenedFile m_file;
    const OpenedFor m_whom;
    Device m_model;
    const std::shared_ptr<BenchWork> m_work = BenchWork::of(store(), m_whom.jobId);
    Look m_look;
    TextValue m_search;
    QHash<QString, int> m_netRows;
    std::shared_ptr<const LensPainter> m_painter;
    QList<GoodNet> m_good;  // what boards that work show, in measuring order
    std::map<std::pair<int, ReadingKind>, BoardReading> m_measured;
    int m_net = -1, m_part = -1, m_pin = -1;
    bool m_lines = true, m_measures = job(), m_showsGood = false, m_showsSchematic = false, m_fromBelow = false;
    std::shared_ptr<OpenedPdf> m_schematic;   // read when it is first wanted
    QString m_paper;                          // that was chosen last
};

// ---- the picture -------------------------------------------------------------------------------

/// The last reading of each net on this board, coloured by what boards that work show; or those boards' values.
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
        const auto goodOnes = scene.marks;
        scene.notes = job->boardNotes;
        for (const BoardReading& reading : job->readings) {
            const int net = netOf(reading.net);
            if (net < 0) continue;
            m_measured[{net, reading.kind}] = reading;
            if (!goodOnes.contains(net)) scene.marks.insert(net, {judged(reading), reading.display()});
        }
    }
    m_painter = std::make_shared<const LensPainter>([scene = std::move(scene)](const BoardLens& lens, QSize size, double ratio) {
        return paintBoard(scene, lens, size, ratio);
    });
}

/// The colour of a reading beside what boards that work show there. On the board one is seen that nothing tells about, too.
QColor BoardPage::judged(const BoardReading& reading) const {
    const ReadingState state = readingState(reading.value, medianAt(m_good, reading.net, reading.kind), reading.kind);
    return state == ReadingState::notChecked ? color::accentSoft : readingColor(state);
}

View BoardPage::build() {
    refreshScene();
    const double width = window()->width() / textScale();
    const bool wide = width >= panelBesideFrom;
    View canvas = LensCanvas{&m_look, m_painter, [this](QPointF at) { pick(at); }}.name(tr("Board{#circuit}")).key("board");
    const bool showsPaper = m_showsSchematic && m_schematic;
    if (showsPaper)
        canvas = RowOrColumn{width >= schematicBesideFrom, {std::move(canvas).expand(), schematicView(m_schematic).expand()}, 2};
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
               .suggest = [this](const QString& text) { return find(text); }}
             .pad(12, 8, 12, 0),
         Scroll{Column{{when(m_measures, [this] { return bench(); }), selection(), toMeasure(), notes(), photos()}, 12}.pad(12)}
             .expand()},
        6};
}

View BoardPage::bench() {
    const BenchTarget target =
        m_pin >= 0 ? targetAt(m_pin) : BenchTarget{m_board.netName(m_net), m_part < 0 ? QString() : m_board.parts[m_part].name};
    return benchBeside(m_whom.jobId, m_whom.deviceId, m_file.title, target,
                       [this](std::optional<ReadingKind> kind) { nextPoint(kind, false); });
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
    for (const BoardNote& note : job()->boardNotes)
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

// ---- selecting -----------------------------------------------------------------------------------

std::vector<Suggestion> BoardPage::find(const QString& text) {
    constexpr size_t most = 12;
    const QString wanted = text.trimmed();
    std::vector<Suggestion> found;
    if (wanted.isEmpty()) return found;
    // The next key is for the board again, not for the field.
    const auto choose = [this](void (BoardPage::*select)(int), int row) {
        return [=, this] {
            (this->*select)(row);
            focusIn("board");
        };
    };
    const auto addPart = [&](int row) {
        const BoardPart& part = m_board.parts[row];
        found.push_back({part.name, trn(part.pinCount, "1 pin", "{n} pins"), "memory", choose(&BoardPage::selectPart, row)});
    };
    const auto addPin = [&](const BoardPart& part, const QString& name) {
        for (int pin = part.firstPin; pin < part.firstPin + part.pinCount && found.size() < most; ++pin)
            if (const BoardPin& named = m_board.pins[pin]; m_board.pinName(named).compare(name, Qt::CaseInsensitive) == 0)
                found.push_back({wanted.toUpper(), m_board.netName(named.net), "adjust", choose(&BoardPage::selectPin, pin)});
    };
    // "U5 A3", "U5-A3" and "U5.A3" name a pin; "CN-1" is a part.
    static const QRegularExpression between("^[ .:-]+");
    enum class Fit { part, pin, start };
    for (const Fit fit : {Fit::part, Fit::pin, Fit::start})
        for (size_t row = 0; row < m_board.parts.size() && found.size() < most / 2; ++row) {
            const BoardPart& part = m_board.parts[row];
            if (!part.pinCount) continue;
            if (!wanted.startsWith(part.name, Qt::CaseInsensitive)) {
                if (fit == Fit::start && part.name.startsWith(wanted, Qt::CaseInsensitive)) addPart(int(row));
            } else if (wanted.size() == part.name.size()) {
                if (fit == Fit::part) addPart(int(row));
            } else if (fit == Fit::pin) {
                QString pin = wanted.mid(part.name.size());
                if (const auto blank = between.match(pin); blank.hasMatch()) addPin(part, pin.remove(0, blank.capturedLength()));
            }
        }
    for (const bool atStart : {true, false})
        for (int net = 0; net < m_board.nets.size() && found.size() < most; ++net) {
            const auto at = m_board.nets[net].indexOf(wanted, 0, Qt::CaseInsensitive);
            if (at < 0 || (at == 0) != atStart) continue;
            const auto count = m_board.pinsOfNet(net).size();
            found.push_back(
                {m_board.nets[net], trn(double(count), "1 pad", "{n} pads"), "timeline", choose(&BoardPage::selectNet, net)});
        }
    return found;
}

void BoardPage::takeFirst() {
    if (m_search.isBlank()) return focusIn("board");
    const std::vector<Suggestion> found = find(m_search.text());
    if (found.empty()) return m_search.setError(tr("Nothing found"));
    found.front().onChosen(this);
}

/// What was clicked stays where it is: a second click must meet it again.
void BoardPage::pick(QPointF at) {
    m_pin = m_map->pinAt(at, side(), 8 / m_look.lens().scale);
    m_part = m_pin < 0 ? m_map->partAt(at, side()) : m_board.pins[m_pin].part;
    m_net = m_pin < 0 ? -1 : m_board.pins[m_pin].net;
    m_look.keep(at);
    revealPad();
    rebuild();
}

/// After a click beside the board, the next key is for the board again. Who works by keyboard stays where he is.
void BoardPage::takeKeys() {
    if (!InputHabit::get().keyboard) focusIn("board");
}

void BoardPage::mark(int pin) {
    m_pin = pin;
    m_part = m_board.pins[pin].part;
    m_net = m_board.pins[pin].net;
}

void BoardPage::selectPin(int pin) {
    const BoardPin& picked = m_board.pins[pin];
    mark(pin);
    show(QRectF(picked.at(), QSizeF()).adjusted(-20, -20, 20, 20), picked.side);
    revealPad();
}

/// In the list of the net's pads, once that shows them.
void BoardPage::revealPad() {
    const auto pins = m_board.pinsOfNet(m_net);
    const int row = int(std::ranges::find(pins, m_pin) - pins.begin());
    QTimer::singleShot(50, this, [this, row] {
        for (LazyListWidget* pads : allIn<LazyListWidget>(*this)) pads->reveal(row);
    });
}

void BoardPage::selectPart(int part) {
    if (m_board.parts[part].pinCount == 1) return selectPin(m_board.parts[part].firstPin);
    m_part = part;
    m_pin = m_net = -1;
    const BoardPart& picked = m_board.parts[part];
    show(picked.box, picked.throughHole ? BoardSide::both : picked.side);
}

/// The first one on the side that is seen, if there is one; -1: the net has none.
int BoardPage::padOf(int net) const {
    const auto pins = m_board.pinsOfNet(net);
    const auto here = std::ranges::find_if(pins, [this](int pin) { return isSeen(m_board.pins[pin].side, side()); });
    return here != pins.end() ? *here : pins.empty() ? -1 : pins.front();
}

void BoardPage::selectNet(int net) {
    if (const int pad = padOf(net); pad >= 0) return selectPin(pad);
    m_net = net;
    rebuild();
}

void BoardPage::show(const QRectF& area, BoardSide where) {
    if (!isSeen(where, side())) m_look.turnOver();
    m_look.goTo(area);
    rebuild();
}

void BoardPage::stepPad(int by) {
    const auto pins = m_board.pinsOfNet(m_net);
    if (pins.empty()) return;
    const auto at = std::ranges::find(pins, m_pin) - pins.begin();
    const auto count = std::ssize(pins);
    selectPin(pins[size_t((at + by + count) % count)]);
}

// ---- what is measured next -------------------------------------------------------------------------

BenchTarget BoardPage::targetAt(int pin) const {
    const BoardPin& pad = m_board.pins[pin];
    const BoardPart& part = m_board.parts[pad.part];
    return {m_board.netName(pad.net), part.name, part.pinCount > 1 ? m_board.pinName(pad) : QString()};
}

/// Where the job's measuring stands, else at its first open point.
void BoardPage::begin() {
    if (m_work->target.net.isEmpty()) {
        m_good = goodNets();
        m_work->proposed.clear();
        return nextPoint({}, false);
    }
    const int net = netOf(m_work->target.net);
    const auto pins = m_board.pinsOfNet(net);
    const auto left = std::ranges::find(pins, m_work->target, [this](int pin) { return targetAt(pin); });
    beginAt(left != pins.end() ? *left : padOf(net));
}

/// The picture stays where it is: nobody asked for the point.
void BoardPage::beginAt(int pad) {
    if (pad < 0) return;
    mark(pad);
    if (!isSeen(m_board.pins[pad].side, side())) m_look.turnOver();
    m_look.keep(m_board.pins[pad].at());
    m_work->target = targetAt(pad);
    rebuild();
}

/// Goes on after the selected point. While the first board of a model is measured nothing is said of missing ones, unless the
/// user asked.
void BoardPage::nextPoint(std::optional<ReadingKind> kind, bool asked) {
    QList<GoodNet> points = m_good;
    points.removeIf([this](const GoodNet& point) { return netOf(point.net) < 0; });
    const bool begins = !asked && m_work->isProposed();
    const auto [point, endsRound] = m_work->next(points, begins ? QString() : m_board.netName(m_net), job(), kind);
    if (begins) return point ? beginAt(padOf(netOf(point->net))) : void();
    if (point) selectNet(netOf(point->net));
    if (endsRound)
        snack(this, tr("All points are measured."));
    else if (!point && asked)
        snack(this,
              points.isEmpty() ? tr("Nothing was measured on a good board of this model yet.") : tr("All points are measured."));
}

// ---- notes and the file ----------------------------------------------------------------------------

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
                         .side = part.side};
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

}  // namespace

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
