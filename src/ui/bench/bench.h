#pragma once
#include "bench/bench_meter.h"
#include "ui/kit/kit.h"
#include "util/change_notifier.h"

// What the screens of the repair bench share.
namespace ui {

/// A place where one measures and photographs: a job's bench, or the one beside a board. It is a member of its screen.
/// The bench opened last is the active one: only its meter is connected, and the bench's own windows show it. While the
/// program is hidden none is.
class Bench : public QObject {
public:
    Bench(QWidget* screen, QString jobId);
    /// Beside a board, which tells the point; its title names pictures that were taken of none.
    Bench(QWidget* screen, QString jobId, QString deviceId, QString boardTitle, bool isOnBoard = true);
    ~Bench() override;
    static Bench* active();  ///< none while no bench is open

    bool allMeasured() const { return m_allMeasured; }  ///< and the next round begins
    QString caption() const;  ///< of a picture taken now: "U2 · PP3V3"
    QString name() const;     ///< "R-1023 · Fairwind Pocket 5"
    QString keepsFor() const;  ///< the job that gets a picture taken now; empty: none

    /// Connects it, unless it is lent: only one can talk to it.
    void takeMeter();
    void lendMeter(bool lent);
    QWidget* screen() const { return m_screen; }
    /// Whether an Enter keeps its reading now: it is on top in the window that has the keyboard.
    bool hasKeys() const;

    const QString jobId, deviceId, boardTitle;
    const bool isOnBoard;
    const QString id;  ///< of its own, as a key
    BenchMeter meter;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void nextPoint();
    QWidget* const m_screen;
    bool m_wasReady = false, m_allMeasured = false, m_isHidden = true, m_isLent = false;
};

/// "bench-2026-12-31T09-05-00"
QString fileNameNow(const QString& kind);
/// Keeps a picture among the job's photos, or without a job in the reports folder; tells where.
Task<QString> keepPicture(QByteArray picture, QString extension, QString jobId, QString caption);
/// Keeps what the camera shows now.
Task<> photograph(Caller from, QPointer<Bench> bench);

// ---- its tools -----------------------------------------------------------------------------------

enum class BenchPlace { job, beside, window };
/// A tool as it is shown at this place. While it has a window of its own, the others only offer to bring it back.
View benchTool(Bench* bench, BenchTool tool, BenchPlace place);
View meterCard(Bench* bench, BenchPlace place);
View cameraCard(Bench* bench, BenchPlace place);
Task<> showMeterTest(Caller from, QString meterId);

// ---- windows of their own --------------------------------------------------------------------------

bool isOut(BenchTool tool);
void openWindow(BenchTool tool);
/// Those that closed with the last bench.
void openWindowsAgain();
/// False when the user goes on with a drawing in it.
Task<bool> bringBack(BenchTool tool);
/// Tells that another bench is the active one, or that a window was opened or closed.
ChangeNotifier& benchNotifier();

// ---- the keyboard ----------------------------------------------------------------------------------

class BenchKeysWidget : public QWidget {
public:
    BenchKeysWidget();
    ~BenchKeysWidget() override;
    static BenchKeysWidget* within(const QWidget* page);  ///< nullptr before that is built
    /// Enter keeps the reading, digits are typed into the meter; false: the key means nothing here.
    bool take(const QKeyEvent& key);
    /// Puts the keyboard back to the bench, also from a field.
    void takeFocus();

    StackLayout box{this};
    QPointer<Bench> bench;
    Action onSpace;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void watch(QWidget* focused);
    QMetaObject::Connection m_clicked;
};

/// Both hands hold probes: the keys of a bench work wherever the last click on its page was. Only a text field, and a
/// control that was reached by keyboard, have their own.
struct BenchKeys {
    View child;
    Bench* bench;
    Action onSpace = {};
    UI_ELEMENT(BenchKeysWidget)
};

}  // namespace ui
