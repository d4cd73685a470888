#include <QKeyEvent>

#include "ui/bench/bench.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

/// The bench beside a board: it measures what is selected there.
class BesideWidget : public Screen {
public:
    BesideWidget(const QString& jobId, const QString& deviceId, const QString& title, const std::function<void()>& askName)
        : m_bench(this, jobId, deviceId, title) {
        connect(&m_bench.meter, &BenchMeter::nameWanted, this, askName);
        connect(&benchNotifier(), &ChangeNotifier::changed, this, &Screen::rebuild);
    }
    void show(const BenchTarget& target, const std::function<void(std::optional<ReadingKind>)>& next) {
        const bool moved = m_bench.meter.target() != target;
        m_bench.meter.onNext = next ? [this, next] { next(m_bench.meter.kind()); } : std::function<void()>();
        m_bench.meter.setTarget(target);
        // Whoever searched for the point wants to measure it now.
        const QWidget* focused = window()->focusWidget();
        if (!moved || m_bench.meter.work().isProposed() || (focused && !focused->testAttribute(Qt::WA_InputMethodEnabled)))
            return;
        QTimer::singleShot(0, this, [this] {
            if (auto* keys = BenchKeysWidget::within(this)) keys->takeFocus();
        });
    }

protected:
    View build() override {
        BenchPrefs& prefs = BenchPrefs::of(store());
        const BenchTool tool = prefs.tool;
        const auto choose = [this, &prefs](BenchTool chosen) {
            prefs.tool = chosen;
            prefs.save();
            rebuild();
        };
        const Options<BenchTool> tools{{BenchTool::camera, label(BenchTool::camera)},
                                       {BenchTool::meter, label(BenchTool::meter)}};
        const Action snapshot = tool == BenchTool::camera ? Action([this] { return photograph(this, &m_bench); }) : Action();
        return BenchKeys{
            Panel{.child = Column{{Segmented<BenchTool>{tool, tools, choose}, benchTool(&m_bench, tool, BenchPlace::beside)}, 10},
                  .padding = {12, 12, 12, 12}},
            &m_bench, snapshot};
    }

private:
    Bench m_bench;
};

struct Beside {
    QString jobId, deviceId, title;
    BenchTarget target;
    std::function<void(std::optional<ReadingKind>)> next;
    std::function<void()> askName;
    using Widget = BesideWidget;
    QWidget* create() const { return new BesideWidget(jobId, deviceId, title, askName); }
    void update(BesideWidget& w) const { w.show(target, next); }
    UI_MODIFIERS
};

}  // namespace

View benchBeside(const QString& jobId, const QString& deviceId, const QString& title, const BenchTarget& target,
                 std::function<void(std::optional<ReadingKind>)> next, std::function<void()> askName) {
    return Beside{jobId, deviceId, title, target, std::move(next), std::move(askName)}.key("bench");
}

bool benchTakesKey(QWidget* page, const QKeyEvent& key) {
    BenchKeysWidget* keys = BenchKeysWidget::within(page);
    return keys && keys->take(key);
}

}  // namespace ui
