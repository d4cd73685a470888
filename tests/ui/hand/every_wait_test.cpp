/*
 * Interrupts flows of the desk at different points and checks that the store then holds whole
 * steps. The fixture builds one shop and keeps a copy of it. The test puts that copy back, starts
 * a flow, takes the first so many steps and closes the pages, then collects the distinct texts
 * that stored() returns. A last run per flow closes the pages while the worker pool is blocked and
 * must end in the same records as the undisturbed run.
 */
#include <QRegularExpression>
#include <QSemaphore>
#include <set>

#include "support/check_in_fixture.h"
#include "support/desk_fixture.h"
#include "support/sample_records.h"
#include "ui/customers/combined_invoice.h"
#include "ui/pages.h"
#include "ui/purchases/purchase_dialog.h"
#include "ui/settings/panels.h"
#include "util/json_writer.h"
#include "util/worker.h"

using namespace ui;

namespace {

/// A page that shows what else lies in the shell, and can be left.
class Around : public Screen {
public:
    explicit Around(View (*view)()) : m_view(view) {}
    View build() override { return PageFrame{"Page", m_view()}; }

private:
    View (*const m_view)();
};

/// Nothing that needs a worker ends while this is there.
class BusyWorkers {
public:
    // Starts as many tasks as the pool has threads, each blocked on the semaphore, so work started
    // later has to queue behind them.
    BusyWorkers() {
        for (int i = 0; i < m_all; ++i) workers()->start([this] { m_end.acquire(); });
    }
    // The permits come first, or waitForDone() would never return. The wait is needed because the
    // tasks use this object's semaphore, which is destroyed right after.
    ~BusyWorkers() {
        m_end.release(m_all);
        workers()->waitForDone();
    }

private:
    // Read once, so that as many permits are released as tasks were started.
    const int m_all = workers()->maxThreadCount();
    QSemaphore m_end;
};

/// Somebody whose page closes amid their work, as when the shop is locked or another PC replaces its data.
class EveryWait : public DeskTest {
protected:
    EveryWait() {
        setNow(DateTime::local(2026, 3, 18, 11));
        store->updateSettings([](AppSettings& shop) {
            useKroner(shop);
            shop.technicians = {"Ada"};
            // The quote of 250 lies above this limit, which is what makes its approval ask for a
            // deposit.
            shop.depositAbove = 100;
            shop.depositPercent = 20;
        });
        store->upsertCustomer({.id = "anna", .kind = CustomerKind::business, .name = "Anna Berg"});
        addAnnasPhone(*store, "Apple", "iPhone 15");
        quoted = addRepair(*store, JobStatus::awaitingApproval, 250);
        paid = addRepair(*store, JobStatus::repairing, 80);
        // The repair costs 80 and 50 of it is paid, hence the button "Give back 50,00 kr." when it
        // is cancelled.
        store->addPayment(paid, paying(50, "Card"));
        ready = addRepair(*store, JobStatus::ready, 250);
        // A second finished job for the same customer, so that the combined invoice has two to put
        // together.
        addRepair(*store, JobStatus::ready, 90);
        // A copy of the finished setup. Runs start from it, so it has to be taken after the last
        // record is added.
        shop = ShopData(store->data());
        showDesk();
    }
    /// Goes so many steps, and closes the page at the next question, or before any worker has done its part of the last one.
    void closeAfter(const QStringList& steps, bool amidWork = false) {
        std::optional<BusyWorkers> busy;
        for (const QString& step : steps) {
            // "Address=Havnegade 1" means typing "Havnegade 1" into the field "Address". A step
            // without "=" is a press, or a drawing if it ends in " signature".
            const QStringList typed = step.split('=');
            // The step before may still be at work, so its follow-up can appear late.
            drive::waitUntil([&] { return shows(typed[0]); });
            // Compares addresses, not texts: the hand-over by invoice has "Save" twice, and the
            // workers may be blocked only at the second. They are blocked before the press, so
            // that nothing it starts can get ahead.
            if (amidWork && &step == &steps.last()) busy.emplace();
            if (step.endsWith(" signature"))
                drag(*drive::find(desk, step), {{60, 200}, {120, 120}, {200, 220}, {260, 150}});
            else
                typed.size() > 1 ? type(typed[0], typed[1]) : click(step);
        }
        // Normally the last step's work ends before the pages close. With amidWork the pages close
        // first, and the reset below then lets the queued work run.
        if (!amidWork) finishWork();
        Navigator::of(&desk).closeAll();
        drive::settle();
        busy.reset();
        finishWork();
    }
    void finishWork() {
        // A worker's result, once handled in settle(), can start more work, so one wait would not
        // be enough.
        for (int i = 0; i < 3; ++i) {
            workers()->waitForDone();
            drive::settle();
        }
    }
    /// Without what differs each time: ids, salts and given numbers.
    QByteArray stored() const {
        // Removes runs of 12 or more letters, digits and base64 signs, numbers such as 2026-0001
        // with or without a prefix, and the "next…" counters. A difference within such text alone
        // goes unnoticed.
        static const QRegularExpression chance(R"([0-9A-Za-z+/=]{12,}|[A-Z]*-?\d{4}-\d{4}|"next[^,]*,)");
        ShopData data = store->data();
        data.writeId.clear();
        data.settings.printedOnce = false;   // papers come only while their page is there
        data.settings.checkInDraft.clear();  // what was begun goes on later
        JsonWriter json;
        writeShopData(json, data);
        return QString::fromUtf8(json.take()).remove(chance).toUtf8();
    }

    QString quoted, paid, ready;
    ShopData shop;
    Printer printer;
};

TEST_F(EveryWait, storesWholeStepsWheneverItsPageCloses) {
    // The purchase flow attaches this picture, so the file must exist before the flow runs.
    QImage(90, 160, QImage::Format_RGB32).save(path("receipt.png"));
    const Chooser chooser({path("receipt.png")});
    const struct {
        const char* flow;
        std::function<void()> begin;
        QStringList steps;
        size_t stored;  // how often something whole is stored
    } cases[] = {
        {"a signed check-in",
         [&] { start(startNewJob(&desk, "anna", "phone")); },
         {"Battery", "Customer signs and finish", "Customer signature", "Done"},
         1},
        {"a yes and its deposit", [&] { start(approveQuoteFlow(&desk, quoted)); }, {"Take the deposit", "Card", "Save"}, 2},
        {"the end of a paid job",
         [&] { start(changeStatusFlow(&desk, paid, JobStatus::cancelled)); },
         {"Cancel job", "Give back 50,00 kr."},
         2},
        {"a hand-over by invoice",
         [&] { start(showCollectPage(&desk, ready)); },
         {"Pays later (invoice)", "Hand over", "Address=Havnegade 1", "Save", "Bank details=1234", "Save"},
         2},
        {"a signed hand-over",
         [&] { start(showCollectPage(&desk, ready)); },
         {"Card", "Tap to sign", "Collection signature", "Done", "Paid 250,00 kr.: hand over", "Address=Havnegade 1", "Save"},
         1},
        {"an invoice for two jobs",
         [&] { start(showCombinedInvoiceDialog(&desk, "anna")); },
         {"Address=Havnegade 1", "Save", "Bank details=1234", "Save", "Issue invoice"},
         3},
        {"a purchase with its receipt",
         [&] { start(showPurchaseDialog(&desk)); },
         {"Attach receipt", "Total amount incl. VAT (DKK)=50", "Save"},
         1},
        {"the PIN lock",
         [&] { pushPage<Around>(&desk, &staffPanel), drive::settle(); },
         {"Ask who is working (PIN lock)", "Ada", "New PIN (4 to 8 digits)=2468", "Repeat the PIN=2468", "Save",
          "I wrote it down"},
         2},
    };
    for (const auto& c : cases) {
        std::set<QByteArray> states;
        // Signs out and restores the records, so that no run builds on the one before. The
        // starting state goes into the set too; repeated insertions of the same text count once.
        const auto begin = [&] {
            store->signOut();
            store->apply(ShopData(shop));
            store->changed();
            states.insert(stored());
            c.begin();
        };
        // Starts at 0, which closes the page at its first question, and includes the full number
        // of steps. Three steps thus make four runs.
        for (qsizetype done = 0; done <= c.steps.size(); ++done) {
            begin();
            closeAfter(c.steps.first(done));
            states.insert(stored());
        }
        // The one more is the starting state. The deposit flow stores twice, so its four runs must
        // leave exactly three different states: a fourth would be half a step, and fewer would
        // mean that something was not stored.
        EXPECT_EQ(states.size(), c.stored + 1) << c.flow << " stores half a step, or none";
        // The last run above took the full list of steps. Its result must be read before begin()
        // puts the old records back.
        const QByteArray whole = stored();
        begin();
        closeAfter(c.steps, true);
        // Compared inside EXPECT_TRUE so that a failure does not print two whole shops.
        EXPECT_TRUE(stored() == whole) << c.flow << " loses what the last press began";
    }
}

}  // namespace
