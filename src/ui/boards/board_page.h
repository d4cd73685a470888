#pragma once
#include <atomic>

#include "bench/bench_meter.h"
#include "boardview/board_picture.h"
#include "ui/boards/boards.h"
#include "ui/boards/lens_canvas.h"
#include "ui/shared/shop.h"

namespace ui {

/// One board: its picture, and beside it what is selected, measured and known of boards that work.
class BoardPage : public ShopScreen {
public:
    /// `mark` knows the file's bytes again, whatever it is called.
    BoardPage(std::shared_ptr<const BoardMap> map, QString mark, OpenedFile file, OpenedFor whom);

protected:
    View build() override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;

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
    ReadingState stateOf(const BoardReading& reading);
    bool isBad(const BoardReading& reading);
    QColor judged(const BoardReading& reading);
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
    int partNamedAt(QPointF at) const;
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
    QList<BoardNote> notesHere() const;
    Flow addNote();
    void removeNote(const BoardNote& note);
    void mirror();

    const std::shared_ptr<const BoardMap> m_map;
    const Board& m_board;
    const QString m_mark;
    const OpenedFile m_file;
    const OpenedFor m_whom;
    Device m_model;
    const std::shared_ptr<BenchWork> m_work = BenchWork::of(store(), m_whom.jobId);
    Look m_look;
    TextValue m_search;
    QHash<QString, int> m_netRows;
    std::shared_ptr<const LensPainter> m_painter;
    using PaintedNames = std::atomic<std::shared_ptr<const std::vector<PaintedName>>>;  // a worker paints them
    const std::shared_ptr<PaintedNames> m_names = std::make_shared<PaintedNames>();
    QList<GoodNet> m_good;  // what boards that work show, in measuring order
    std::map<std::pair<int, ReadingKind>, BoardReading> m_measured;
    int m_net = -1, m_part = -1, m_pin = -1;
    int m_asked = 0;  // so often a part was looked for, or clicked once more
    bool m_lines = true, m_measures = job(), m_showsGood = false, m_showsSchematic = false, m_fromBelow = false;
    std::shared_ptr<OpenedPdf> m_schematic;  // read when it is first wanted
    QString m_paper;                         // that was chosen last
};

}  // namespace ui
