/*
 * Checks text fields that are tied to a job in the store and write to it on each keystroke. The
 * same job is also edited directly in the store, as another window would do it. What is typed and
 * what changed elsewhere must both survive where they fit together; otherwise the record wins.
 */
#include "ui/shared/live_text.h"

#include "models/format.h"
#include "support/ui_fixture.h"

using namespace ui;

namespace {

// A screen with two text fields and a number, each bound to one value of the same job. The fields
// point to the LiveText members, so these live as long as the screen.
class Fields : public ShopScreen {
public:
    explicit Fields(const QString& id)
        : problem(this, textOf(id, &Job::problem)),
          title(this, textOf(id, &Job::repairTitle)),
          rate(this, numberOf(
                         id, [](const Job& job) { return fmtNum(job.taxRate.value_or(0)); },
                         [](Job& job, const QString& text) { job.taxRate = parseNum(text); })) {}
    LiveText problem, title, rate;

protected:
    View build() override {
        return Column{{Field{.value = &problem, .label = "Problem", .lines = 2}, Field{.value = &title, .label = "Title"},
                       Field{.value = &rate, .label = "Rate", .input = Input::Number}}};
    }
};

class LiveTexts : public ScreenTest {
protected:
    // The job is created first because the fields need its id. This relies on id being declared
    // before fields.
    LiveTexts() : id(store->createJob({}, {}, "Screen broken").id), fields(id) { drive::show(fields, {500, 400}); }
    // Edits the job past the fields and settles, so that they have heard of the change before the
    // test goes on.
    void elsewhere(const std::function<void(Job&)>& edit) {
        store->editJob(id, edit);
        drive::settle();
    }
    void keys(const QString& text) { QTest::keyClicks(fields.focusWidget(), text); }
    QString problem() { return store->job(id)->problem; }

    const QString id;
    Fields fields;
};

TEST_F(LiveTexts, aFieldFollowsItsRecordUnlessSomebodyIsTyping) {
    // Typing here puts the focus into the title, which leaves the problem field free to follow its
    // record.
    drive::type(fields, "Title", "Repair");
    elsewhere([](Job& job) { job.problem = "Battery"; });
    EXPECT_EQ(fields.problem.text(), "Battery");

    // Now the focus is in the field itself, so the change below stays hidden until Tab leaves it.
    // The record's text then replaces the typed one, which had already been stored.
    drive::type(fields, "Problem", "Battery is low");
    EXPECT_EQ(problem(), "Battery is low");
    elsewhere([](Job& job) { job.problem = "Another text"; });
    EXPECT_EQ(fields.problem.text(), "Battery is low");
    drive::press(fields, Qt::Key_Tab);
    EXPECT_EQ(fields.problem.text(), "Another text");
    EXPECT_EQ(problem(), "Another text");
}

// A keystroke is applied to the record's present text and not to the one still on screen. With
// "URGENT " put in front, the cursor moves from 13 to 20 and " again" still lands at the end. If
// the text around the cursor is gone, as in the last row, the keystroke is dropped.
TEST_F(LiveTexts, aKeystrokeNeverOverwritesWhatChangedElsewhere) {
    const struct {
        const char *field, *before, *elsewhere;
        int cursor;
        const char *typed, *after;
    } cases[] = {
        {"Problem", "Screen broken", "Screen broken. Called Anna", 13, "! Now", "Screen broken! Now. Called Anna"},
        {"Problem", "Screen broken", "URGENT Screen broken", 13, " again", "URGENT Screen broken again"},
        {"Title", "New screen", "New screen and battery", 3, " big", "New big screen and battery"},
        {"Title", "New screen", "Nothing of it", 3, "x", "Nothing of it"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.after);
        // The same loop serves both fields through a pointer to the job's member.
        const auto member = QString(c.field) == "Title" ? &Job::repairTitle : &Job::problem;
        drive::type(fields, c.field, c.before);
        QWidget* editor = fields.focusWidget();
        // Home and then single steps put the cursor at a known place, since typing the text left
        // it at the end.
        QTest::keyClick(editor, Qt::Key_Home);
        for (int i = 0; i < c.cursor; ++i) QTest::keyClick(editor, Qt::Key_Right);
        elsewhere([&](Job& job) { job.*member = c.elsewhere; });
        keys(c.typed);
        EXPECT_EQ(store->job(id)->*member, c.after);
        EXPECT_EQ((member == &Job::problem ? fields.problem : fields.title).text(), c.after);
    }

    // Numbers are not merged. The screen shows 25 and the record holds 20, so inserting the 5
    // would make a rate nobody meant.
    drive::type(fields, "Rate", "25");
    elsewhere([](Job& job) { job.taxRate = 20; });
    keys("5");
    EXPECT_EQ(store->job(id)->taxRate, 20) << "neither 255 nor 205";
    EXPECT_EQ(fields.rate.text(), "20");
}

TEST_F(LiveTexts, aHalfTypedNumberIsLeftAlone) {
    // The text "7." already reads as 7. If the field were rewritten from that number the point
    // would vanish, and the next key would make 75 instead of 7.5.
    drive::type(fields, "Rate", "7.");
    EXPECT_EQ(fields.rate.text(), "7.");
    keys("5");
    EXPECT_EQ(store->job(id)->taxRate, 7.5);
}

TEST_F(LiveTexts, nothingIsTypedThatWillNotBeSaved) {
    // The job must be written out before the other store takes over. checkLock() then makes this
    // store notice that it has lost the data.
    await(store->flush());  // whoever takes over has the job too
    auto other = open();
    await(other->takeOver());
    await(store->checkLock());
    drive::type(fields, "Problem", "Lost");
    // The refused text does not stay in the field, so nobody goes on typing into something that is
    // not kept.
    EXPECT_EQ(fields.problem.text(), "Screen broken");
    EXPECT_TRUE(drive::shows(fields, "The data is open on another computer. Nothing can be changed here."));
}

}  // namespace
