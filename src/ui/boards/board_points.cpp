#include "ui/boards/board_page.h"
#include "ui/kit/input_habit.h"

// What the user looks for, selects and measures on a board.
namespace ui {

// ---- selecting -----------------------------------------------------------------------------------

std::vector<Suggestion> BoardPage::find(const QString& text) {
    constexpr size_t most = 12;
    const QString wanted = text.trimmed();
    std::vector<Suggestion> found;
    if (wanted.isEmpty()) return found;
    // The next key is for the board again, not for the field.
    const auto choose = [this](void (BoardPage::*select)(int), int row) {
        return [=, this] {
            m_work->proposed.clear();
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
    const auto addNet = [&](int row) {
        const auto count = m_board.pinsOfNet(row).size();
        found.push_back(
            {m_board.nets[row], trn(double(count), "1 pad", "{n} pads"), "timeline", choose(&BoardPage::selectNet, row)});
    };
    // "U5 A3", "U5-A3" and "U5.A3" name a pin; "CN-1" is a part.
    static const QRegularExpression between("^[ .:-]+");
    enum class Fit { part, pin, start };
    const int sameNet = m_board.findNet(wanted);
    for (const Fit fit : {Fit::part, Fit::pin, Fit::start}) {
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
        if (fit == Fit::part && sameNet >= 0) addNet(sameNet);
    }
    for (const bool atStart : {true, false})
        for (int net = 0; net < m_board.nets.size() && found.size() < most; ++net) {
            const auto at = m_board.nets[net].indexOf(wanted, 0, Qt::CaseInsensitive);
            if (at >= 0 && (at == 0) == atStart && net != sameNet) addNet(net);
        }
    // In its own letters first: some boards have both.
    std::ranges::stable_partition(found, [&](const Suggestion& hit) { return hit.title == wanted; });
    return found;
}

void BoardPage::takeFirst() {
    if (m_search.isBlank()) return focusIn("board");
    const std::vector<Suggestion> found = find(m_search.text());
    if (found.empty()) return m_search.setError(tr("Nothing found"));
    found.front().onChosen(this);
}

/// Of the part whose name was painted there; -1: none.
int BoardPage::partNamedAt(QPointF at) const {
    const auto names = m_names->load();
    if (!names) return -1;
    const auto named = std::ranges::find_if(*names, [at](const PaintedName& name) { return name.place.contains(at); });
    return named == names->end() ? -1 : named->part;
}

/// What was clicked stays where it is: a second click must meet it again. A name counts before what only lies near it.
void BoardPage::pick(QPointF at) {
    m_work->proposed.clear();
    const double pixel = 1 / m_look.lens().scale;
    const int part = m_part, pin = std::exchange(m_pin, m_map->pinAt(at, side(), 2 * pixel));
    m_part = m_pin < 0 ? partNamedAt(at) : m_board.pins[m_pin].part;
    if (m_part < 0) {
        m_pin = m_map->pinAt(at, side(), 8 * pixel);
        m_part = m_pin < 0 ? m_map->partAt(at, side()) : m_board.pins[m_pin].part;
    } else if (m_board.parts[m_part].pinCount == 1) {
        m_pin = m_board.parts[m_part].firstPin;
    }
    // Who goes from pin to pin of a part reads on in the schematic.
    const bool isNextPin = pin >= 0 && m_pin >= 0 && pin != m_pin;
    if (m_part == part && !isNextPin) ++m_asked;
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
    ++m_asked;
    if (m_board.parts[part].pinCount == 1) return selectPin(m_board.parts[part].firstPin);
    m_part = part;
    m_pin = m_net = -1;
    const BoardPart& picked = m_board.parts[part];
    show(picked.box, picked.throughHole ? BoardSide::both : picked.side);
}

/// Where a probe reaches the net: at a test point or a small part rather than below a chip, on the side that is seen if it can
/// be; -1: the net has no pad.
int BoardPage::padOf(int net) const {
    const auto pins = m_board.pinsOfNet(net);
    const auto best = std::ranges::min_element(pins, {}, [this](int pin) {
        const BoardPin& pad = m_board.pins[pin];
        return std::pair(!isSeen(pad.side, side()), m_board.parts[pad.part].pinCount);
    });
    return best == pins.end() ? -1 : *best;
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
    m_work->proposed.clear();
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
    QList<GoodNet> points = goodNets();  // with the reading that was just kept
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

}  // namespace ui
