#include "ui/frame/lock_screen.h"

#include <QDialog>

#include "support/ui_fixture.h"
#include "ui/frame/root.h"
#include "ui/shared/staff_lock.h"

using namespace std::chrono_literals;
using namespace ui;

namespace {

Task<> keep(Task<std::optional<QString>> answer, QString& into) { into = (co_await answer).value_or("dismissed"); }

class LockTest : public ScreenTest {
protected:
    LockTest() {
        store->updateSettings([](AppSettings& s) {
            s.setupDone = true;
            s.businessName = "Corner Repairs";
            s.technicians = {"Ada", "Ben", "Cem"};
            s.staff["Ada"].owner = true;
            s.staff["Ben"].permissions = {Permission::counter};
            s.staff["Cem"] = {};
            s.staffLock = true;
        });
        await(store->setPin("Ada", "1111"));
    }
    bool signedIn(const QString& person) {
        return drive::waitUntil([&] { return store->signedIn() == person; });
    }
};

}  // namespace

TEST_F(LockTest, onePersonSignsInByTypingThePin) {
    LockScreen screen;
    drive::show(screen);
    screen.setFocus();
    QTest::keyClicks(&screen, "11x119");
    drive::press(screen, Qt::Key_Backspace);
    drive::press(screen, Qt::Key_Return);
    EXPECT_TRUE(signedIn("Ada"));
}

TEST_F(LockTest, aPinIsTypedInTheTopRowOfEveryKeyboard) {
    const auto typeInFrance = [](QWidget& into, const QString& digits) {  // there, these keys alone write other signs
        static const QString signs = QStringLiteral("à&é\"'(-è_ç");
        for (const QChar digit : digits) {
            QKeyEvent event(QEvent::KeyPress, Qt::Key_Ampersand, Qt::NoModifier, 0, digit.unicode(), 0,
                            signs.mid(digit.digitValue(), 1));
            QCoreApplication::sendEvent(&into, &event);
        }
    };
    LockScreen screen;
    drive::show(screen);
    screen.setFocus();
    typeInFrance(screen, "1111");
    drive::press(screen, Qt::Key_Return);
    EXPECT_TRUE(signedIn("Ada"));

    QString pin;
    const Task<> answer = keep(askNewPin(&screen, "Ben"), pin);
    drive::settle();
    for (const char* field : {"New PIN (4 to 8 digits)", "Repeat the PIN"})
        typeInFrance(*drive::findField(screen, field), "40567");
    drive::click(screen, "Save");
    EXPECT_TRUE(drive::waitUntil([&] { return pin == "40567"; }));
}

TEST_F(LockTest, quickFingersAreNoScanner) {
    LockScreen screen;
    drive::show(screen);
    screen.setFocus();
    quint64 time = 1'000'000'000;
    for (const QChar sign : QString("1111\r"))
        drive::pressAt(time += 70, screen, sign == '\r' ? int(Qt::Key_Return) : sign.unicode(), sign, false, 45);
    EXPECT_TRUE(signedIn("Ada"));
}

TEST_F(LockTest, severalPeopleChooseWhoTheyAre) {
    await(store->signIn("Ada", "1111"));
    await(store->setPin("Ben", "22223333"));
    store->signOut();
    LockScreen screen;
    drive::show(screen);
    EXPECT_FALSE(drive::shows(screen, "Cem"));  // has no PIN
    EXPECT_FALSE(drive::shows(screen, "Unlock"));
    drive::click(screen, "Ben");
    for (const char* key : {"2", "2", "2", "2", "3", "3", "3", "3", "9"}) drive::click(screen, key);  // a ninth digit is too much
    drive::grab(screen, "lock_screen");
    drive::press(screen, Qt::Key_Return);  // after a click too it means: unlock
    EXPECT_TRUE(signedIn("Ben"));

    EXPECT_TRUE(allowed(&screen, Permission::counter));
    EXPECT_FALSE(allowed(&screen, Permission::refunds));
    EXPECT_TRUE(drive::shows(screen, "This needs the permission \"" + label(Permission::refunds) + "\". Ask the owner."));
}

TEST_F(LockTest, aLargeTeamNeedsNoScrolling) {
    await(store->signIn("Ada", "1111"));
    for (const char* name : {"Alexandra", "Benedikt", "Constanze", "Dorothea", "Emil", "Friederike", "Gunnar", "Henriette", "Ida",
                             "Johannes", "Katharina"}) {
        store->updateSettings([&](AppSettings& s) { s.technicians << name; });
        await(store->setPin(name, "2222"));
    }
    store->signOut();
    for (const double scale : {1.0, 1.3, 1.5}) {
        setTextScale(scale);
        LockScreen screen;
        drive::show(screen, {800, 600});
        drive::click(screen, "Gunnar");
        drive::grab(screen, QString("lock_team_%1").arg(scale * 10));
        for (const char* name : {"Alexandra", "0", "Unlock", "Forgot your PIN?"}) {
            const QWidget* control = drive::find(screen, name);
            EXPECT_EQ(control->visibleRegion().boundingRect(), control->rect()) << name << scale;
        }
    }
    setTextScale(1);
}

TEST_F(LockTest, aWrongPinIsToldWithTheWaitThatItCosts) {
    setNow(DateTime::local(2026, 3, 2, 9));
    LockScreen screen;
    drive::show(screen);
    for (const char* message : {"Wrong PIN", "Wrong PIN", "Wrong PIN. Try again in 3 s."}) {
        drive::click(screen, "5");
        drive::click(screen, "Unlock");
        EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(screen, message); })) << message;
    }
}

TEST_F(LockTest, theRecoveryCodeTurnsTheLockOff) {
    await(store->signIn("Ada", "1111"));
    const QString code = await(store->createRecoveryCode());
    store->signOut();
    LockScreen screen;
    drive::show(screen);
    screen.resize(800, 600);
    drive::settle();
    drive::grab(screen, "lock_low");
    const QWidget* forgot = drive::find(screen, "Forgot your PIN?");
    EXPECT_EQ(forgot->visibleRegion().boundingRect(), forgot->rect()) << "without scrolling";
    drive::click(screen, "Forgot your PIN?");
    const auto answer = [&](const QString& text) {
        drive::type(screen, "Recovery code", text);
        drive::press(screen, Qt::Key_Return);
    };
    answer("AAAA-BBBB-CCCC");
    QWidget* field = drive::findField(screen, "Recovery code");
    EXPECT_TRUE(drive::waitUntil([&] { return field->accessibleDescription() == "That code is not right."; }));
    EXPECT_EQ(qobject_cast<QLineEdit*>(field)->text(), "AAAA-BBBB-CCCC") << "to be corrected";
    answer(code.toLower());
    EXPECT_TRUE(drive::waitUntil([&] { return !store->locked(); }));
    EXPECT_EQ(store->activity().last().text, "PIN lock turned off from the lock screen");
    EXPECT_TRUE(drive::shows(screen, "The PIN lock is off for everybody. Turn it on again with a new PIN."));
    EXPECT_TRUE(ownersWithPin().isEmpty()) << "the forgotten one would lock the shop again";
}

TEST_F(LockTest, aNewPinIsTypedTwice) {
    LockScreen screen;
    drive::show(screen);
    QString pin;
    guarded(&screen, [&]() { return keep(askNewPin(&screen, "Ben"), pin); });
    drive::settle();
    const auto answer = [&](const QString& first, const QString& second) {
        drive::type(screen, "New PIN (4 to 8 digits)", first);
        drive::type(screen, "Repeat the PIN", second);
        drive::click(screen, "Save");
    };
    for (const auto& [first, second] : {std::pair{"1a2b3", "123"}, {"1234", ""}, {"1234", "12345"}}) {
        answer(first, second);
        EXPECT_TRUE(drive::shows(screen, "Repeat the PIN")) << first;
    }
    drive::grab(screen, "new_pin");
    answer("1234", "12x34");
    EXPECT_EQ(pin, "1234");
}

TEST_F(LockTest, theRecoveryCodeIsShownUntilItIsWrittenDown) {
    await(store->signIn("Ada", "1111"));
    LockScreen screen;
    drive::show(screen);
    guarded(&screen, [&] { return showNewRecoveryCode(&screen); });
    ASSERT_TRUE(drive::waitUntil([&] { return drive::shows(screen, "Your recovery code"); }));
    drive::press(screen, Qt::Key_Escape);
    EXPECT_TRUE(drive::shows(screen, "Your recovery code"));
    drive::grab(screen, "recovery_code");
    drive::click(screen, "I wrote it down");
    EXPECT_FALSE(drive::shows(screen, "Your recovery code"));
}

TEST_F(LockTest, aRecoveryCodeThatNobodySawIsForgotten) {
    await(store->signIn("Ada", "1111"));
    auto screen = std::make_unique<LockScreen>();
    drive::show(*screen);
    guarded(screen.get(), [&] { return showNewRecoveryCode(screen.get()); });
    screen.reset();  // before the code is made
    ASSERT_TRUE(drive::waitUntil([&] { return store->activity().last().text == "Recovery code created"; }));
    drive::settle();
    EXPECT_EQ(store->settings().recoveryHash, QString());
}

TEST_F(LockTest, theActivityLogShowsTheNewestFirst) {
    for (int i = 1; i <= 700; ++i) store->log("Line " + QString::number(i));
    LockScreen screen;
    drive::show(screen);
    showActivityLog(&screen);
    drive::settle();
    EXPECT_TRUE(drive::shows(screen, "Line 700"));
    EXPECT_FALSE(drive::shows(screen, "Line 600"));
    drive::grab(screen, "activity_log");
}

// ---- on a locked window --------------------------------------------------------------------------

TEST_F(LockTest, theBenchGoesOnWithAJobOnlyForWhoeverWorkedOnIt) {
    await(store->signIn("Ada", "1111"));
    await(store->setPin("Ben", "2222"));
    Root root;
    drive::show(root);
    focusedJob().set("adas");
    const struct { const char *person, *pin, *job; } cases[] = {{"Ada", "1111", "adas"}, {"Ben", "2222", ""}};
    for (const auto& next : cases) {
        store->signOut();
        drive::settle();
        await(store->signIn(next.person, next.pin));
        drive::settle();
        EXPECT_EQ(focusedJob().get(), next.job);
    }
}

TEST_F(LockTest, nothingOfTheShopAppearsOverTheLockScreen) {
    await(store->signIn("Ada", "1111"));
    Root root;
    drive::show(root);
    QDialog preview;
    preview.show();
    snack(&root, {.text = "Anna's phone is ready", .actionLabel = "Tell her"});
    store->signOut();
    EXPECT_FALSE(preview.isVisible());
    EXPECT_FALSE(drive::shows(root, "Anna's phone is ready"));

    // What was begun before goes on meanwhile, and holds nothing but the window.
    const auto goOn = [&] {
        confirm(&root, {.title = "Tell Anna?"});
        snack(&root, {.text = "Anna's phone is ready", .actionLabel = "Tell her"});
        showMenu(&root, {{"Call Anna", [] {}}});
        preview.show();
        drive::settle();
        EXPECT_FALSE(preview.isVisible());
        for (const char* text : {"Tell Anna?", "Anna's phone is ready", "Call Anna"})
            EXPECT_FALSE(drive::shows(root, text)) << text;
    };
    goOn();  // the lock screen is not even there yet
    ASSERT_TRUE(drive::waitUntil([&] { return drive::shows(root, "Who is working?"); }));
    goOn();

    drive::click(root, "Forgot your PIN?");
    EXPECT_TRUE(drive::shows(root, "Recovery code"));
    drive::press(root, Qt::Key_Escape);
    await(store->signIn("Ada", "1111"));
    drive::settle();
    snack(&root, {.text = "Anna's phone is ready"});
    EXPECT_TRUE(drive::shows(root, "Anna's phone is ready"));
}
