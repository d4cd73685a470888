/*
 * Drives the whole main window with random input over demo data and checks two things: that it
 * keeps answering, and that what it shows reaches the data file. Rounds of random actions
 * alternate with a pause in which the store is flushed and the file is compared with the records
 * in memory. A watching thread ends the program if a round uses too much processor time. The
 * random numbers come from one printed seed, so that a run can be tried again.
 */
#include <QDialog>
#include <QFile>
#include <QLoggingCategory>
#include <QSemaphore>
#include <ctime>
#include <thread>

#include "nobody.h"
#include "store/demo_data.h"
#include "store/folder_guard.h"
#include "support/chance.h"
#include "support/test_cameras.h"
#include "support/ui_fixture.h"
#include "ui/frame/root.h"
#include "ui/shared/common.h"
#include "ui/shared/ui_prefs.h"
#include "util/json_writer.h"

using namespace ui;

namespace {

// Debug messages are off by default, so the actions are logged only on request.
Q_LOGGING_CATEGORY(hand, "hand", QtWarningMsg)

/// Ends the test program when the window has worked for a minute without an answer. Only its own work counts: on a busy
/// computer the hand may wait for minutes until it is its turn.
class Watch {
public:
    // The release ends the loop in run() at once. Joining without it would wait forever.
    ~Watch() {
        m_end.release();
        m_thread.join();
    }
    // Called from the test's thread while run() reads the value in another, hence the atomic.
    void answered() { m_answered = std::clock(); }

private:
    void run() {
        // Waits up to a second for the end, then looks at the clock again. std::clock() counts the
        // processor time of the program, not the time of day.
        while (!m_end.tryAcquire(1, 1000))
            if (std::clock() - m_answered > 60 * CLOCKS_PER_SEC) qFatal("the window no longer answers");
    }
    QSemaphore m_end;
    std::atomic<std::clock_t> m_answered = std::clock();
    // Must stay the last member: the thread starts during construction and uses the semaphore and
    // the time at once.
    std::thread m_thread{[this] { run(); }};
};

/// Somebody who clicks, types and scans whatever and wherever, while other PCs change the records.
///
/// HAND=123 repeats a hand, HAND_SECONDS=600 lets it work longer, and QT_LOGGING_RULES=hand.debug=true tells what it does.
/// With --gtest_repeat each round is another hand in another shop.
class RandomHand : public ScreenTest, protected Chance {
protected:
    // The settings and demo data are in place before the window is built, so that it opens on a
    // shop already set up and filled.
    RandomHand() {
        uiPrefs().load(folder.path());
        store->updateSettings([](AppSettings& shop) { shop.setupDone = true; });
        loadDemoData(*store);
        window = std::make_unique<Root>();
        drive::show(*window);
    }
    ~RandomHand() override {
        // A print preview belongs to the task that waits for its answer.
        drive::waitUntil([] {
            QWidget* modal = QApplication::activeModalWidget();
            // Closes the dialog and still answers false, so that the next look finds one that lay
            // beneath it. The wait ends when none is left.
            return !modal || (modal->close(), false);
        });
        // Pages are closed and their tasks run out while the window still exists; only then is it
        // destroyed.
        Navigator::of(window.get()).closeAll();
        drive::settle();
        window.reset();
        // A bench's own window may stay, to ask about a drawing. It must not outlive its shop.
        for (QWidget* left : QApplication::topLevelWidgets())
            if (left->isVisible() && !left->parentWidget()) delete left;
        drive::settle();
    }

    void act();
    void click(bool twice);
    void press();
    void type();
    void scan();
    void resize();
    void changeElsewhere();
    QWidget& desk() const;
    QByteArray unsaved() const;

    // Members are built before the constructor's body, so the outside world is already replaced
    // when the window appears.
    const Nobody nobody;
    const TestCameras cameras;
    const Chooser chooser;
    std::unique_ptr<Root> window;
};

/// Where the hand works: whatever lies before the main window has it first.
QWidget& RandomHand::desk() const {
    // A popup lies before a modal dialog, and that before the active window. Asked anew for each
    // input, as the one before may have opened or closed something.
    for (QWidget* front : {QApplication::activePopupWidget(), QApplication::activeModalWidget(), QApplication::activeWindow()})
        if (front && front->isVisible()) return *front;
    return *window;
}

void RandomHand::act() {
    // The system's own choice of a printer opens dialogs that hold up all else.
    if (QWidget* modal = QApplication::activeModalWidget(); modal && modal->inherits("QAbstractPrintDialog"))
        return static_cast<QDialog*>(modal)->reject();
    // Out of 100 draws about 50 are clicks, 12 of them double, 20 keys, 12 texts, 8 scans, 3 new
    // sizes, 4 changes from elsewhere and 3 activations of the main window.
    const int what = below(100);
    if (what < 50)
        click(what < 12);
    else if (what < 70)
        press();
    else if (what < 82)
        type();
    else if (what < 90)
        scan();
    else if (what < 93)
        resize();
    else if (what < 97)
        changeElsewhere();
    else
        window->activateWindow();
}

void RandomHand::click(bool twice) {
    QWidget& where = desk();
    QList<QWidget*> controls;
    // A focus policy marks what can be operated. An empty visible region means that the widget is
    // scrolled away or covered, where no hand could reach it.
    for (QWidget* widget : where.findChildren<QWidget*>())
        if (widget->isVisible() && widget->isEnabled() && widget->focusPolicy() && !widget->visibleRegion().isEmpty())
            controls << widget;
    // Without a control the click goes to the window itself.
    const QWidget* control = controls.isEmpty() ? &where : controls[below(int(controls.size()))];
    const QRect seen = control->visibleRegion().boundingRect();
    // Mostly the middle, otherwise any place in the visible part. The offset may equal the width
    // or height, which is just past the edge and may hit a neighbour.
    const QPoint at = maybe(80) ? seen.center() : seen.topLeft() + QPoint(below(seen.width() + 1), below(seen.height() + 1));
    qCDebug(hand) << (twice ? "double click" : "click") << control->accessibleName() << at;
    if (!where.windowHandle()) return;
    // The event goes to the window at this position and not straight to the control, so Qt
    // delivers it as it would a real click.
    const QPoint inWindow = control->mapTo(&where, at);
    twice ? QTest::mouseDClick(where.windowHandle(), Qt::LeftButton, {}, inWindow)
          : QTest::mouseClick(where.windowHandle(), Qt::LeftButton, {}, inWindow);
}

void RandomHand::press() {
    // Tab, Return and Down stand here twice to be drawn twice as often as the others.
    const auto key = oneOf<Qt::Key>({Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Return, Qt::Key_Return, Qt::Key_Escape,
                                     Qt::Key_Space, Qt::Key_Up, Qt::Key_Down, Qt::Key_Down, Qt::Key_Left, Qt::Key_Right,
                                     Qt::Key_PageDown, Qt::Key_Home, Qt::Key_Delete, Qt::Key_Backspace, Qt::Key_Minus});
    const auto shortcut = oneOf<Qt::Key>({Qt::Key_1, Qt::Key_2, Qt::Key_3, Qt::Key_4, Qt::Key_5, Qt::Key_6, Qt::Key_7, Qt::Key_8,
                                          Qt::Key_N, Qt::Key_K, Qt::Key_F, Qt::Key_A, Qt::Key_V, Qt::Key_Z});
    // About one press in five is a shortcut with Ctrl.
    const bool isShortcut = maybe(20);
    qCDebug(hand) << "press" << (isShortcut ? shortcut : key) << isShortcut;
    if (QWindow* where = desk().windowHandle())
        QTest::keyClick(where, isShortcut ? shortcut : key, isShortcut ? Qt::ControlModifier : Qt::NoModifier);
}

void RandomHand::type() {
    const auto text = oneOf<const char*>({"Anna", "a", "12", "-1.2", "1.299,95", "0", "99999999", "iphone 14", "x@y.z", "1111",
                                          "R-10", "31-12-2026", "<b>", "  ", "20304050"});
    qCDebug(hand) << "type" << text;
    // The window is looked up for each sign, because a single key can open or close one in the
    // middle of the text.
    for (const char* sign = text; *sign; ++sign)
        if (QWindow* where = desk().windowHandle()) QTest::keyClick(where, *sign);
}

void RandomHand::scan() {
    // Codes are taken from the records as they are now, so a scan can find items, jobs, devices
    // and gift cards that changeElsewhere() has not deleted.
    const QString code = oneOf<QString>({oneOf(store->items()).sku, oneOf(store->items()).barcode, oneOf(store->jobs()).number,
                                         oneOf(store->devices()).serial, oneOf(store->giftCards()).code, "5701234567899"});
    qCDebug(hand) << "scan" << code;
    drive::scan(desk(), code);
}

void RandomHand::resize() {
    // From 360 to 1759 wide and from 480 to 1079 high, so narrow and wide layouts both occur.
    const QSize size(360 + below(1400), 480 + below(600));
    qCDebug(hand) << "resize" << size;
    window->resize(size);
    // Half of the time the text size is drawn as well; it may turn out the same as before.
    if (maybe(50)) store->updateSettings([this](AppSettings& shop) { shop.largeText = maybe(50); });
}

void RandomHand::changeElsewhere() {
    const QString job = oneOf(store->jobs()).id, customer = oneOf(store->customers()).id, item = oneOf(store->items()).id;
    const int what = below(8);
    qCDebug(hand) << "elsewhere" << what;
    // The store may refuse a change by throwing, for instance a deletion. That is a proper answer
    // and is merely logged.
    try {
        switch (what) {
            case 0:
                return void(store->deleteJob(job));
            case 1:
                return void(store->deleteCustomer(customer));
            case 2:
                return store->deleteItem(item);
            case 3:
                return void(store->deleteDevice(oneOf(store->devices()).id));
            case 4:
                return store->deleteOrder(oneOf(store->orders()).id);
            case 5:
                return void(store->editJob(job, [&](Job& edited) { edited.problem += '!'; }));
            case 6:
                return store->setStatus(job, oneOf({JobStatus::diagnosing, JobStatus::repairing, JobStatus::ready}));
            default:
                // Puts a copy of the whole shop in place of the current one, as when new data
                // arrives at once and not record by record.
                return store->apply(ShopData(store->data())), store->changed();
        }
    } catch (const std::exception& refused) {
        qCDebug(hand) << refused.what();
    }
}

/// Where the data file first lacks what the screens show.
QByteArray RandomHand::unsaved() const {
    // Takes its own copy and evens out the time and id of the write, which would differ even when
    // the records agree.
    const auto written = [](ShopData data) {
        data.savedAt = DateTime::local(2026, 1);
        data.writeId.clear();
        JsonWriter json;
        writeShopData(json, data);
        return json.take();
    };
    QFile file(store->dataPath());
    // Any text that is not empty counts as unsaved, so a file that cannot be opened is tried again
    // by the caller's wait.
    if (!file.open(QIODevice::ReadOnly)) return "the file";
    ShopData restarted = readShopData(file.readAll());
    // A number that was given out is noted beside the file until the next save.
    const GivenNumbers given = FolderGuard(folder.path()).givenNumbers();
    // Notes that the file does not yet include are applied to the counters here, as otherwise a
    // number just given out would look like lost work.
    if (!given.areIn(restarted.writeId)) raiseCounters(restarted.settings, given.next);
    const QByteArray saved = written(restarted), shown = written(store->data());
    // Points to the first byte in the shown text that differs from the file.
    const auto differs = std::ranges::mismatch(saved, shown).in2;
    // An excerpt of up to 200 bytes that begins 100 before the difference. A difference at 250
    // gives bytes 150 to 349; one at 40 starts at 0. Empty means that nothing is missing.
    return saved == shown ? QByteArray() : shown.mid(std::max<qsizetype>(0, differs - shown.begin() - 100), 200);
}

TEST_F(RandomHand, FindsAWindowThatAnswersAndWorkThatIsSaved) {
    // Static, so that it goes on counting when the test is repeated in one program: HAND=123 plays
    // 123, then 124.
    static unsigned seed = qEnvironmentVariableIsSet("HAND") ? qgetenv("HAND").toUInt() : std::random_device()();
    std::printf("HAND=%u\n", seed);
    // Flushed before the first action, so that the seed is known even if the program ends
    // abruptly.
    std::fflush(stdout);
    m_random.seed(seed++);
    const int seconds = qEnvironmentVariableIsSet("HAND_SECONDS") ? qEnvironmentVariableIntValue("HAND_SECONDS") : 5;
    Watch watch;
    // The watch is told after each round, so the minute covers the actions, the saving and the
    // comparison together.
    for (const QDeadlineTimer end(seconds * 1000); !end.hasExpired() && !HasFailure(); watch.answered()) {
        for (int actions = 1 + below(20); actions > 0; --actions) {
            act();
            // In about three of ten cases events are left waiting, so that the next action meets a
            // window that has not caught up.
            if (maybe(70)) QCoreApplication::processEvents();
        }
        drive::settle();
        // Flushing and comparing are repeated until they agree or the wait gives up. The excerpt
        // then tells which records are missing from the file.
        EXPECT_TRUE(drive::waitUntil([&] { return await(store->flush()) && unsaved().isEmpty(); })) << unsaved().constData();
    }
}

}  // namespace
