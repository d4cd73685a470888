#include "ui/bench/bench.h"
#include "ui/pages.h"
#include "ui/shared/ui_prefs.h"

namespace ui {
namespace {

QPointer<QWidget> windows[2];
QPointer<QWidget>& windowOf(BenchTool tool) { return windows[int(tool)]; }
QByteArray& placeOf(BenchTool tool) { return tool == BenchTool::meter ? uiPrefs().meterWindow : uiPrefs().cameraWindow; }

/// A tool on a screen of its own, such as the one beside the microscope. It always shows the active bench.
class BenchWindow : public Screen {
public:
    explicit BenchWindow(BenchTool tool) : m_tool(tool) {
        followSize(Qt::Horizontal | Qt::Vertical);
        setAttribute(Qt::WA_DeleteOnClose);
        setAttribute(Qt::WA_QuitOnClose, false);
        setMinimumSize(320, 300);
        if (!restoreGeometry(placeOf(tool))) resize(tool == BenchTool::meter ? QSize(460, 620) : QSize(820, 640));
        setWindowFlag(Qt::WindowStaysOnTopHint, uiPrefs().benchOnTop);
        connect(&benchNotifier(), &ChangeNotifier::changed, this, &Screen::rebuild);
    }

protected:
    View build() override {
        Bench* bench = Bench::active();
        if (!bench) return {};
        setWindowTitle(nameOf(m_tool) + " – " + bench->name());
        const View tool = benchTool(bench, m_tool, BenchPlace::window);
        const View onTop = Switch{tr("Stay above other windows"), uiPrefs().benchOnTop, [this](bool on) { stayOnTop(on); }};
        const Action snapshot = m_tool == BenchTool::camera ? Action([this] { photograph(this, Bench::active()); }) : Action();
        return BenchKeys{Scroll{Column{{tool, onTop}, 12}.pad(16)}, bench, snapshot}.key(bench->id);
    }
    void closeEvent(QCloseEvent*) override {
        placeOf(m_tool) = saveGeometry();
        uiPrefs().save();
        windowOf(m_tool).clear();
        emit benchNotifier().changed();
    }

private:
    void stayOnTop(bool on) {
        uiPrefs().benchOnTop = on;
        uiPrefs().save();
        setWindowFlag(Qt::WindowStaysOnTopHint, on);
        show();  // the flag hides it
        rebuild();
    }

    const BenchTool m_tool;
};

}  // namespace

QString nameOf(BenchTool tool) { return tool == BenchTool::meter ? ::tr("Meter") : ::tr("Camera{#bench}"); }

bool isOut(BenchTool tool) { return windowOf(tool); }

void openWindow(BenchTool tool) {
    if (windowOf(tool) || !Bench::active()) return;
    auto* window = new BenchWindow(tool);
    windowOf(tool) = window;
    window->show();
    emit benchNotifier().changed();
}

void bringBack(BenchTool tool) {
    if (QWidget* window = windowOf(tool)) window->close();
}

void closeBenchWindows() {
    bringBack(BenchTool::meter);
    bringBack(BenchTool::camera);
}

View benchTool(Bench* bench, BenchTool tool, BenchPlace place) {
    if (place != BenchPlace::window && isOut(tool))
        return Column{{SectionTitle{nameOf(tool)}, Text{::tr("This is open in its own window."), type::body, color::dim},
                       OutlinedButton{::tr("Bring it back"), [tool] { bringBack(tool); }, "call_received"}.align(Qt::AlignLeft)},
                      10}
            .key("out " + nameOf(tool));
    return tool == BenchTool::meter ? meterCard(bench, place) : cameraCard(bench, place);
}

}  // namespace ui
