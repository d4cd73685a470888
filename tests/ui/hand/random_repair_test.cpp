/*
 * Presses random controls on a job's page and checks that the money named on them agrees with the
 * records afterwards. The loop in the test picks a control with choose(), clicks it in press() and
 * hands what was read before the click to compare(). In about half of the hands changeElsewhere()
 * alters the same job in between. The trail of presses is printed with the seed when something
 * fails.
 */
#include <QPlainTextEdit>
#include <QRegularExpression>

#include "models/format.h"
#include "models/money.h"
#include "nobody.h"
#include "support/chance.h"
#include "support/check_in_fixture.h"
#include "support/desk_fixture.h"
#include "support/sample_records.h"
#include "ui/pages.h"

using namespace ui;

namespace {

/// Somebody presses whatever a job's page offers next, in one shop alone, in another while a second PC changes the same job.
/// What is offered goes through, and what a button or a message says of money is what the books say then.
/// --gtest_repeat tries further repairs; HAND=123 begins with that one.
class RandomRepair : public DeskTest, protected Chance {
protected:
    RandomRepair() {
        store->updateSettings([](AppSettings& s) {
            useKroner(s);
            s.address = "Havnegade 12";
            s.paymentInfo = "Reg. 1234, konto 12345678";
            // Neither 899.95 nor 12.34 is a multiple of 0.5, so an amount in cash can differ from
            // the exact price.
            s.cashRounding = 0.5;
            s.diagnosisFee = 200;
            // Of the two prices that takeRepair() gives, 499.9 lies above this limit and 0 does
            // not, so repairs with and without a deposit occur.
            s.depositAbove = 400;
            s.depositPercent = 30;
        });
        addAnna(*store);
        addAnnasPhone(*store, "Fairwind", "Pocket 5");
        store->addPriceItems({{.name = "Screen", .price = 899.95}, {.name = "Cable", .price = 12.34}});
    }
    // Closes the pages of the job before, then sets the new id. The caller has to open the new
    // job's page.
    void takeRepair() {
        Navigator::of(&desk).closeAll();
        drive::settle();
        m_id = addRepair(*store, JobStatus::intake, maybe(50) ? 499.9 : 0);
    }
    // Refers to the record in the store, so whoever needs the state before a change must copy it.
    const Job& job() const { return *store->job(m_id); }
    QString price() const { return fmtMoney(job().total(store->settings())); }

    QPointer<QWidget> choose();
    bool press();
    void compare(const QString& pressed, const QString& message, const Job& before);
    void changeElsewhere();

    const Nobody nobody;
    const Printer printer;
    QStringList m_pressed;

private:
    QString m_id;
};

/// A control in sight, mostly one that moves the repair or its money on.
QPointer<QWidget> RandomRepair::choose() {
    // Searched anywhere in a name: "kr\\." finds buttons that name an amount, and "harge" fits
    // with a large or small first letter.
    static const QRegularExpression onward(
        "kr\\.|Customer said|Yes|Collect|ready|Record payment|Give|Issue|Card|Cash|Custom line|"
        "Screen|Price list|harge|Start|credit|Part payment|WhatsApp|again|Reopen|Money|Later|OK|Save"),
        away(
            "^(Back|Delete job|Open .*|Schematic|Share|Add photos|.*on the web|Anna.*|Fairwind.*|iFixit.*|Find "
            ".*|Technician|Template .*)$");
    // Guarded pointers, because the page may delete a control while it is being brought into view
    // or clicked.
    QList<QPointer<QWidget>> all, next;
    for (QWidget* control : desk.findChildren<QWidget*>()) {
        const QString name = control->accessibleName();
        if (!control->isVisible() || !control->isEnabled() || !control->focusPolicy() || name.isEmpty() || name.contains(away))
            continue;
        all << control;
        if (name.contains(onward)) next << control;
    }
    // About a quarter of the draws take any permitted control, so that side paths are tried too.
    // If nothing leads onward, the whole list is used.
    const auto& some = next.isEmpty() || maybe(25) ? all : next;
    return some.isEmpty() ? nullptr : some[below(int(some.size()))];
}

/// False when nothing was: the control lies below a dialog.
bool RandomRepair::press() {
    const QPointer<QWidget> control = choose();
    if (!control) return false;
    reveal(control);
    drive::settle();
    // Scrolling and settling can rebuild the page and delete the control chosen above.
    if (!control) return false;
    const QPoint middle = control->mapTo(&desk, control->rect().center());
    QWidget* hit = desk.childAt(middle);
    // The topmost widget at that point must be the control, a part of it or something that
    // contains it. Otherwise something else covers it and a click would miss.
    if (!hit || !(hit == control || control->isAncestorOf(hit) || hit->isAncestorOf(control))) return false;

    // Name, message and job are read before the click, which may delete the control, close the
    // dialog and change the record.
    const QString name = control->accessibleName();
    const auto* text = qobject_cast<QPlainTextEdit*>(drive::findField(desk, "Message"));
    const QString message = text ? text->toPlainText() : QString();
    const Job before = job();
    m_pressed << name;
    drive::look();
    QTest::mouseClick(hit, Qt::LeftButton, {}, hit->mapFrom(&desk, middle));
    drive::settle();
    compare(name, message, before);
    // If the field outlived the click, its content is selected and replaced by an amount, among
    // them a negative one and one with three decimals. A later press then uses it.
    if (control && control->inherits("QLineEdit")) {
        QTest::keyClick(control, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(control, oneOf<const char*>({"100", "50", "1000", "0.25", "2", "-20", "333.335"}));
        drive::settle();
    }
    return true;
}

void RandomRepair::compare(const QString& pressed, const QString& message, const Job& before) {
    const AppSettings& settings = store->settings();
    // The label is checked only if the press changed the status; a press that led to a question
    // has booked nothing yet.
    if (pressed.startsWith("Paid ") && job().status != before.status) {
        EXPECT_TRUE(pressed.contains(fmtMoney(job().payments.last().amount)));
        const double left = store->balance(job());
        // If 200 of 500 is paid, the label must have named 200 and the remaining 300. If nothing
        // is owed, it must not have spoken of a rest.
        EXPECT_TRUE(isOwed(left) ? pressed.contains(fmtMoney(left)) : !pressed.contains("still to pay")) << left;
    }
    // Money given back is booked as a negative payment: -50 in the records is 50 on the button,
    // hence the minus sign.
    if (pressed.startsWith("Give back ") && job().payments.size() > before.payments.size())
        EXPECT_TRUE(pressed.contains(fmtMoney(-job().payments.last().amount)));
    // A message that names money and was sent as a quote must hold the job's total as it stands
    // after the press.
    if (job().quoteSentAt != before.quoteSentAt && message.contains(settings.currencySymbol))
        EXPECT_TRUE(job().quoteSentAt && message.contains(price())) << message.toStdString();
}

void RandomRepair::changeElsewhere() {
    // A default line if the job has none, so changing or removing it then concerns a line the job
    // does not have.
    const LineItem line = job().lineItems.value(0);
    LineItem dearer = line;
    dearer.unitPrice += 100;
    m_pressed << "(elsewhere)";
    switch (below(5)) {
        case 0:
            store->addLine(m_id, {.description = "Glue", .qty = 1, .unitPrice = oneOf({35.0, 0.25, 400.0})});
            break;
        case 1:
            // Passes the line as it was seen along with the dearer one, so the store can tell
            // which line is meant.
            store->changeLine(m_id, line, dearer);
            break;
        case 2:
            store->removeLine(m_id, line);
            break;
        case 3:
            store->addPayment(m_id, paying(oneOf({50.0, 100.5}), "Card"));
            break;
        default:
            // The tax rate is left alone once the lines are frozen, since it would change a
            // settled total.
            if (!job().linesFrozen()) store->editJob(m_id, [&](Job& edited) { edited.taxRate = oneOf({25.0, 7.0}); });
    }
    drive::settle();
}

TEST_F(RandomRepair, goesThroughAsItsPageSays) {
    // Without HAND the first hand is 1, so an ordinary run does the same each time. Repeats count
    // on from there.
    static unsigned seed = qEnvironmentVariableIsSet("HAND") ? qgetenv("HAND").toUInt() : 1;
    m_random.seed(seed++);
    const bool isAlone = maybe(50);
    showDesk({1280, 1000});
    takeRepair();
    start(openJob(&desk, job().id));
    for (int i = 0; i < 150 && !HasFailure(); ++i) {
        // A finished repair stays open for a while, so that reopening and giving money back are
        // tried as well.
        if (!isOpen(job().status) && maybe(10)) takeRepair();
        // The page's task ends when the page is left, or when takeRepair() closes it. It is opened
        // again before the next press.
        if (ended) start(openJob(&desk, job().id));
        if (!isAlone && maybe(12)) changeElsewhere();
        // Up to 30 tries, because press() fails when the chosen control is covered or has gone.
        for (int attempts = 30; attempts > 0 && !press(); --attempts) continue;
        EXPECT_FALSE(shows("Something went wrong. Try again."));
        // The conflict message is a fair answer while a second PC changes the job. Alone, it would
        // mean that the page conflicts with itself.
        EXPECT_FALSE(isAlone && shows("Someone changed this meanwhile. Check it and try again."));
    }
    // The seed was already counted on for the next hand, so the one that failed is one lower.
    if (HasFailure()) ADD_FAILURE() << "HAND=" << seed - 1 << ": " << m_pressed.join(" → ").toStdString();
}

}  // namespace
