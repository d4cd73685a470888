/*
 * Plays random days in a shop of several linked PCs and then checks that they agree and that the
 * books add up. Each step either does work on one PC, passes messages, or brings trouble such as a
 * power cut or an older folder. Alongside, the fixture keeps its own account of what was typed,
 * saved, lost, deleted and printed. After the last step all PCs are connected and settled, and the
 * checks compare the main computer's records with that account. The random choices come from one
 * seed for each round.
 */
#include <QRegularExpression>
#include <QSet>

#include "link/named_records.h"
#include "link/not_saved.h"
#include "link/shop_network.h"
#include "models/money.h"
#include "store/data_folder.h"
#include "support/chance.h"
#include "util/files.h"
#include "util/numbers.h"

using namespace std::chrono_literals;

namespace {

// Does not derive from std::exception, so the handler for refused work cannot swallow it;
// EverybodyAgreesInTheEnd catches it by its own type and restarts the main computer.
struct PowerCut {};

// Files in the PC's folder that no record of its data names. Callers add them to m_lostFiles where
// such leftovers are expected, and checkPrivacy reports the others.
QSet<QString> unnamedFiles(const Pc& pc) {
    const QStringList named = mediaIn(pc->data());
    return pc.files() - QSet<QString>(named.begin(), named.end());
}

/// What an invoice said when it was issued.
struct Paper {
    // Lines, tax and due days are compared as a whole, so a change to one of them after the issue
    // counts as another paper.
    QList<LineItem> lines;
    std::optional<double> taxRate;
    std::optional<bool> pricesIncludeTax;
    int dueDays;

    template <class T>  // of a job that is billed, or was
    Paper(const QList<LineItem>& lines, const T& billed)
        : lines(lines), taxRate(billed.taxRate), pricesIncludeTax(billed.pricesIncludeTax), dueDays(billed.dueDays) {}
    bool operator==(const Paper&) const = default;
};

/// Five PCs whose people do anything at any time, while lines drop, disks fill up, PCs lose their power or get an older copy
/// of their folder back, and new ones take their place. Then all meet again. Run it long with --gtest_repeat: each round is
/// another shop; SHOPS_BEFORE=41 begins with the 42nd.
class RandomNetwork : public testing::Test, protected Chance {
protected:
    void setUpShop();
    void work(Pc& pc);
    void workOnJob(Pc& pc);
    void creditLines(Pc& pc, const Job& job);
    void note(Pc& pc);
    void keepPapers(Pc& pc);
    void checkIn(Pc& pc);
    void partFrom(Pc& pc, const Customer& customer);
    void happen();
    void save(Pc& pc);
    void cutPower(Pc& pc);
    void holdSave(Pc& pc);
    void bringIn();
    void putBack(Pc& pc);
    void loseData(MainPc& pc);
    void removeMember();
    MainPc& oneMain() { return m_shop.twin && maybe(50) ? *m_shop.twin : m_shop.main; }
    // The first two places follow the twin while there is one, the others the main computer. It
    // goes by the place in the list, so a PC that replaces a member follows the same one.
    MainPc& mainOf(const MemberPc& member) {  // each follows one
        const bool followsTwin = &member == m_shop.members[0].get() || &member == m_shop.members[1].get();
        return m_shop.twin && followsTwin ? *m_shop.twin : m_shop.main;
    }
    void makeTwin();
    void joinTwin();
    void takeBack(MemberPc& pc);
    static QSet<QString> notesIn(const ShopData& data);
    static QSet<QString> notesOn(const Pc& pc) { return notesIn(pc.store->data()); }
    void forget(QSet<QString> notes);

    void checkNumbers();
    void checkStock();
    void checkNotes();
    void checkPapers();
    void checkNames();
    void checkMoney();
    void checkDayReports();
    void checkPrivacy();

    ShopNetwork m_shop{4};
    QList<Pc*> m_pcs;
    using Notes = QMap<QString, QString>;  ///< the job of each
    // Notes typed since the last save of each PC. The key is a pointer, so the entry has to be
    // taken out before its PC is replaced.
    QHash<Pc*, Notes> m_unsaved;
    // Notes that checkNotes expects on the main computer at the end, unless their job was deleted
    // or they are only in a backup.
    Notes m_saved;
    // What a save would have written, with the state of the data file before it. The PC is known
    // by its id and not by a pointer, as it may have been replaced before somebody brings this in.
    struct Held {
        QString pcId;
        ShopData before, data;
        Notes notes;
    };
    QList<Held> m_held;       ///< saves that never replaced the data file
    QSet<QString> m_kept;     ///< in the backups of PCs that were taken out
    QSet<QString> m_lost;     ///< on the main computer, with an older copy of a folder
    QTemporaryDir m_backups;  ///< of the main computer
    int m_backupsMade = 0;
    QSet<QString> m_deleted;  ///< jobs, on any PC
    int m_notes = 0;
    // The date is part of the key because a job whose invoice was credited can be billed again,
    // and each of its invoices has to keep its own content.
    std::map<std::pair<QString, DateTime>, Paper> m_papers;  ///< by the job and the date
    int m_visitors = 0;                   ///< who came by the counter tablet; each has a name and phone of their own
    QMap<QString, QString> m_anonymised;  ///< their customers' ids, by the name
    QSet<QString> m_deletedVisitors, m_lostFiles;
    QSet<QString> m_lostCustomers;  ///< with the main computer's folder: one that comes back may have a name that was lost
    // The furthest that a member's clock was set ahead during the steps; checkNames looks at the
    // visits as of that clock.
    std::chrono::seconds m_fastest{};  ///< clock of all
    bool m_forgot = false;          ///< a main computer went on without what members had sent to it, or to its twin
};

void RandomNetwork::setUpShop() {
    m_pcs << &m_shop.main;
    for (const auto& member : m_shop.members) m_pcs << member.get();
    // The clocks differ by up to 199 seconds, so the times on records from two PCs need not tell
    // which was made first.
    for (Pc* pc : m_pcs) pc->ahead = std::chrono::seconds(below(200));
    m_shop.main->updateSettings([&](AppSettings& s) {
        s.loyaltyEvery = 10;
        s.pointValue = 0.5;
        s.creditNoteSeries = oneOf<QString>({"own", "invoice"});
    });
    for (const char* name : {"Anna", "Ben"}) m_shop.main->upsertCustomer({.name = name, .email = "a@b.c"});
    m_shop.main->addPriceItems({{.name = "Screen", .price = 89.95}, {.name = "Cable", .price = 12.34}});
    m_shop.main.save();
    // In the other rounds work begins before the members have caught up with the main computer's
    // first records.
    if (maybe(80)) m_shop.settle();
}

/// Somebody types what nobody else does, at one of the places for it.
void RandomNetwork::note(Pc& pc) {
    // The number is new in each call and the full stop ends it, so that "note 1." is not found
    // within "note 12.". An empty list of jobs gives an id that no job has, and the next check
    // returns.
    const QString id = oneOf(pc->jobs()).id, text = "note " + QString::number(++m_notes) + ".";
    const Job* job = pc->job(id);
    if (!job) return;
    const int where = below(4);
    // Appends to what is there, as somebody typing would, so that two PCs can extend the same text
    // and their additions have to be joined.
    const auto add = [&](QString& written) { written += written.isEmpty() ? text : " " + text; };
    if (where == 0)
        pc->addNote(id, text);
    else if (where == 1)
        pc->editJob(id, [&](Job& edited) { add(edited.findings); });
    else if (where == 2)
        pc->editJob(id, [&](Job& edited) { add(edited.checks[0].detail); });
    else if (!pc->addLine(id, {.description = text, .qty = 1, .unitPrice = 10}))
        return;
    // Reached only when the note was taken: a line that addLine refuses returns before this, and
    // checkNotes must not look for it. The job is kept too, because deleting it excuses its notes.
    m_unsaved[&pc][text] = id;
}

// Runs after each piece of work. try_emplace keeps the first content seen for a job and date, so a
// billed job that changes later no longer matches its paper in checkPapers.
void RandomNetwork::keepPapers(Pc& pc) {
    for (const Job& job : pc->jobs())
        if (!job.invoiceNumber.isEmpty()) m_papers.try_emplace({job.id, *job.invoiceDate}, job.lineItems, job);
}

void RandomNetwork::workOnJob(Pc& pc) {
    const QString id = oneOf(pc->jobs()).id;
    if (!pc->job(id)) return;
    // A copy, since the calls below change or delete the job in the store; the hand-over for
    // nothing removes lines while it goes through this list.
    const Job job = *pc->job(id);
    // Taken as the screen shows it. A job without lines gives an empty line, so removing or
    // changing something that is not there is tried as well.
    const LineItem line = job.lineItems.isEmpty() ? LineItem() : job.lineItems[below(int(job.lineItems.size()))];
    switch (below(20)) {
        case 17:
            creditLines(pc, job);
            break;
        case 18:
            pc->noteReceiptPrinted(id);
            break;
        // Lines that hold a note stay, here and in case 1, because checkNotes expects each saved
        // note to be found.
        case 19:  // handed over for nothing; somebody may give it a price later
            for (const LineItem& free : job.lineItems)
                if (!free.description.startsWith("note")) pc->removeLine(id, free);
            pc->setStatus(id, JobStatus::collected);
            break;
        case 15:
            await(pc->addPhoto(id, "a photo", "jpg"));
            break;
        case 16:
            if (!job.photos.isEmpty()) pc->removePhoto(id, job.photos.first().file);
            break;
        case 0:
        case 9:
            pc->addItemToJob(id, oneOf(pc->items()).id);
            break;
        case 10: {
            // Both the line as shown and the changed one are handed over, so the store can find
            // which line is meant.
            LineItem changed = line;
            changed.qty += 1;
            pc->changeLine(id, line, changed);
            break;
        }
        // A declined quote may move lines out of the job, which is why typedOn also reads the
        // declined ones. A job is noted as deleted only when deleteJob says that it did so.
        case 11:
            if (maybe(70))
                pc->declineQuote(id, false);
            else if (job.status < JobStatus::ready && pc->deleteJob(id))  // the parts of others have left the shop
                m_deleted << id;
            break;
        case 12: {
            QStringList jobs;
            for (const Job* open : pc->invoiceableJobs(job.customerId)) jobs << open->id;
            pc->issueCombinedInvoice(job.customerId, jobs);
            break;
        }
        case 13:
            pc->handOver(id);
            break;
        case 14:
            pc->payWithGiftCard(id, oneOf(pc->giftCards()).code);
            break;
        case 1:
            if (!line.description.startsWith("note")) pc->removeLine(id, line);
            break;
        case 2:
        case 3:
            pc->setStatus(id, oneOf({JobStatus::diagnosing, JobStatus::repairing, JobStatus::ready, JobStatus::collected,
                                     JobStatus::cancelled}));
            break;
        case 4:
            pc->issueInvoice(id);
            break;
        // Some payments are dated a day back, so money can come in for a day that is closed
        // already; checkDayReports must find it in a report nevertheless. A half payment is
        // rounded to whole cents.
        case 5:
            if (const double due = pc->payable(job.balance(pc->settings())); due > 0)
                pc->addPayment(id, {.at = DateTime::now() - std::chrono::hours(maybe(40) ? 24 : 0),
                                    .amount = maybe(50) ? due : round2(due / 2),
                                    .method = oneOf<QString>({"Cash", "Card", "Customer credit"})});
            break;
        case 6:
            if (!job.payments.isEmpty()) pc->removePayment(id, job.payments[below(int(job.payments.size()))].id);
            break;
        case 7:
            pc->creditJob(
                id, {.amount = round2(job.creditable(pc->settings())), .reason = "Complaint", .settlement = Settlement::credit});
            break;
        // Of the twenty numbers only 8 has no case of its own and comes here.
        default:
            pc->editJob(id, [&](Job& edited) { edited.repairTitle = "Repair " + QString::number(below(1000)); });
    }
}

/// Some or all of what an invoice billed, for each reason that means something else for the repair.
void RandomNetwork::creditLines(Pc& pc, const Job& job) {
    CreditRequest request{.reason = oneOf<QString>({"Goodwill", "Repair not done", "Part returned"}),
                          .settlement = Settlement::credit};
    for (int i = 0; i < job.lineItems.size(); ++i) {
        if (!maybe(70)) continue;
        // Asks for what is still creditable, which may be less than the line's quantity after an
        // earlier credit note.
        request.quantities[i] = job.creditableQty(i);
        // Goodwill gives back money but no goods. For the other two reasons each credited line is
        // to return to stock, which checkStock then counts through qtyOut.
        if (request.reason != "Goodwill") request.restock << i;
    }
    pc->creditJob(job.id, request);
}

void RandomNetwork::checkIn(Pc& pc) {
    // The counter gives each visitor another number: the first is Cleo70000000, the next
    // Cleo70000001. All have the same length, so no name is part of another and checkPrivacy can
    // search for them in plain text.
    const QString phone = QString::number(70'000'000 + m_visitors++), name = "Cleo" + phone;
    pc->addSelfCheckIn({.name = name, .phone = phone, .brand = "Acme", .problem = "Broken"});
}

void RandomNetwork::partFrom(Pc& pc, const Customer& customer) {
    // Copies, because the customer is a reference into the store, where anonymising or deleting
    // changes what it refers to.
    const QString id = customer.id, name = customer.name;
    if (maybe(60)) {
        m_anonymised[name] = id;
        return pc->anonymiseCustomer(id);
    }
    const QList<const Job*> jobs = pc->jobsOfCustomer(id);
    // A customer with a job that is ready or further on is not deleted, in line with the condition
    // for deleting a single job in workOnJob.
    if (std::ranges::any_of(jobs, [](const Job* job) { return job->status >= JobStatus::ready; })) return;
    // These pointers lead into the store, so the ids are noted before the customer and the jobs
    // are deleted.
    for (const Job* job : jobs) m_deleted << job->id;
    m_deletedVisitors << name;
    pc->deleteCustomer(id);
}

// One thing that somebody does on this PC. A list without records yields an id of "none", which
// several cases check before they go on. The numbers 22 to 27 have no case, so six of 33 draws go
// to a job.
void RandomNetwork::work(Pc& pc) {
    const QString customer = oneOf(pc->customers()).id;
    const PriceItem item = oneOf(pc->items());
    // One to three pieces at 10 each. The item's id ties the line to the stock, so sales and
    // purchases made with it count in checkStock.
    const LineItem line{.description = item.name, .qty = double(1 + below(3)), .unitPrice = 10, .itemId = item.id};
    switch (below(33)) {
        case 29:
            pc->createSale({line}, "Customer credit", customer);
            break;
        case 30:
            // A sale whose first line names no item is left alone, as the credit note below puts
            // goods back into stock.
            if (const Sale sale = oneOf(pc->sales()); sale.id != "none" && !sale.lines.first().itemId.isEmpty())
                pc->creditSale(sale.id, {.quantities = {{0, sale.creditableQty(0)}},
                                         .restock = {0},
                                         .reason = "Part returned",
                                         .settlement = Settlement::refund});
            break;
        case 31:
            // A repair of the shop's own device, with no customer. checkMoney expects that such a
            // job does not count as a sale, even when the device is sold while the job is open.
            if (const UsedDevice used = oneOf(pc->usedDevices()); used.id != "none" && used.inStock()) {
                const QString own = pc->createJob({}, used.deviceId, "Clean").id;
                if (maybe(50)) pc->setStatus(own, JobStatus::ready);
                if (maybe(30)) pc->sellUsedDevice(used.id, "Card", 50);
            }
            break;
        case 32:
            if (const Device device = oneOf(pc->devices()); pc->customer(device.customerId))
                pc->checkIn(*pc->customer(device.customerId), device, {.problem = "Broken again"});
            break;
        case 28:
            // Counts up to two pieces fewer than this PC shows. Other PCs may have sold some
            // meanwhile, and their sales must still come off the counted stock in the right order.
            pc->applyStocktake({{item.id, item.stock - below(3)}});
            break;
        case 0:
        case 1:
            pc->createJob(customer, {}, "Broken");
            break;
        case 2:
        case 3:
            pc->createSale({line}, "Cash", customer);
            break;
        case 4: {
            const Purchase shown = oneOf(pc->purchases());
            // The purchase as shown goes along with the edited one, so the store can tell what was
            // changed from what another PC changed meanwhile.
            Purchase edited = shown;
            edited.lines = {line};
            if (shown.id == "none" || maybe(50))
                pc->savePurchase({.lines = {line}, .method = "Card"});
            else
                maybe(50) ? pc->savePurchase(edited, shown) : pc->deletePurchase(shown.id);
            break;
        }
        case 5:
            pc->upsertDevice({.customerId = customer, .brand = "Acme"});
            break;
        case 6:
            pc->addAppointment(DateTime::now(), customer, {}, 30, "Visit");
            break;
        case 7:
            if (const TodayNote& today = oneOf(pc->data().todayNotes); today.id != "none" && maybe(60))
                maybe(50) ? pc->toggleTodayNote(today.id) : pc->removeTodayNote(today.id);
            else
                pc->addTodayNote("Buy milk", DateTime::now());
            break;
        case 8:
            // The same name is used on each PC, so two of them can clock the same person in or out
            // before they hear of each other.
            pc->openTimeEntry("Kim") ? (void)pc->clockOut("Kim") : (void)pc->clockIn("Kim");
            break;
        case 9:
            pc->sellGiftCard("Cash", 50);
            break;
        case 10: {
            // The books keep the name of who sells a device.
            if (const Customer* seller = pc->customer(customer); seller && seller->name.startsWith("Cleo")) break;
            // Sometimes a device that the shop has had before is bought in again, so one device
            // can have several buy-ins.
            const Device* known = maybe(40) ? pc->device(oneOf(pc->usedDevices()).deviceId) : nullptr;  // it comes back
            const Device phone = known ? *known : Device{.customerId = customer, .brand = "Acme"};
            pc->upsertDevice(phone);
            // Paid as customer credit: checkMoney adds the price to the seller's credit unless the
            // purchase is undone.
            const UsedDevice used = pc->buyInDevice(phone.id, "Passport", "Customer credit", customer, 0, 25);
            if (maybe(50)) pc->sellUsedDevice(used.id, "Card", 50);
            break;
        }
        case 11: {
            PurchaseOrder order = pc->newOrder("Parts Ltd");
            order.lines = {{.itemId = item.id, .description = item.name, .qty = 5}};
            pc->saveOrder(order);
            break;
        }
        case 12:
            // One or two of the five ordered pieces arrive at a time, so an order is open through
            // several deliveries, possibly booked on different PCs.
            if (const PurchaseOrder& order = oneOf(pc->orders()); order.id != "none")
                pc->receiveOrder(order.id, {{0, 1 + below(2)}}, {});
            break;
        case 13:
            pc->updateSettings([&](AppSettings& s) { s.phone = QString::number(below(1000)); });
            break;
        case 14:
            pc->addManualLink("https://example.org/" + QString::number(below(9)), "Acme", {}, "Manual");
            break;
        case 15:
        case 16:
            note(pc);
            break;
        case 17:
            if (const SelfCheckIn waiting = oneOf(pc->data().selfCheckIns); waiting.id != "none" && maybe(60))
                maybe(50) ? (void)pc->confirmSelfCheckIn(waiting.id) : pc->dismissSelfCheckIn(waiting.id);
            else
                checkIn(pc);
            break;
        case 18:
            if (const Appointment visit = oneOf(pc->data().appointments); visit.id != "none")
                maybe(50) ? (void)pc->startJobFromAppointment(visit.id) : pc->cancelAppointment(visit.id);
            break;
        case 19:
            // Closes today or yesterday while other PCs may still book money for that day.
            pc->closeDay(DateTime::now() - std::chrono::hours(maybe(30) ? 24 : 0), {}, {});
            break;
        case 20:
            if (const Customer* known = pc->customer(customer); known && known->name.startsWith("Cleo")) partFrom(pc, *known);
            break;
        case 21:
            if (const Customer* known = pc->customer(customer); known && known->name.startsWith("Cleo")) {
                // Saves the whole customer as this PC knows them, name included. If another PC has
                // anonymised them meanwhile, the name must not come back with the edit.
                Customer edited = *known;
                edited.notes = "Calls often " + QString::number(below(1000));
                pc->upsertCustomer(edited);
            }
            break;
        default:
            workOnJob(pc);
    }
}

void RandomNetwork::save(Pc& pc) {
    // Only a save that succeeds moves the notes from unsaved to saved. With a full disk they stay
    // where they are and a power cut may still take them.
    if (pc.save()) m_saved.insert(m_unsaved.take(&pc));
}

void RandomNetwork::cutPower(Pc& pc) {
    // Taken before the PC goes down, since afterwards its memory is gone. Only notes that the main
    // computer has lost matter here; forget is told which of them this PC no longer has after its
    // start.
    const QSet<QString> before = notesOn(pc) & m_lost;  // it may be the last that had heard of them
    pc.kill();
    m_unsaved.remove(&pc);
    pc.diskFull = false;
    pc.start();
    forget(before - notesOn(pc));
    m_lostFiles += unnamedFiles(pc);  // saved for a record that was not
}

/// Another program holds the data file while the PC goes down, and an earlier version starts next.
void RandomNetwork::holdSave(Pc& pc) {
    // The file is read and the memory copied before the power goes, so the two differ by exactly
    // what the save would have brought. The notes are copied too, because cutPower drops them from
    // m_unsaved.
    m_held << Held{pc.id, readDataFile(pc->dataPath()), pc->data(), m_unsaved.value(&pc)};
    cutPower(pc);
}

/// Somebody presses the button, perhaps twice.
void RandomNetwork::bringIn() {
    // Taken out of the list, so a held save is brought in on one occasion only. If its PC has left
    // the shop, it is dropped with its notes.
    const Held held = m_held.takeAt(below(int(m_held.size())));
    const auto pc = std::ranges::find(m_pcs, held.pcId, &Pc::id);
    if (pc == m_pcs.end()) return;
    for (int times = maybe(30) ? 2 : 1; times > 0; --times)
        NotSaved(held.before, held.data, (**pc)->data()).bringInto(*(*pc)->store);
    // The notes are on the PC again but not on its disk, so they count as unsaved until its next
    // save.
    m_unsaved[*pc].insert(held.notes);
}

/// What was typed on a job, wherever it stands by now.
static QStringList typedOn(const Job& job) {
    QStringList texts{job.findings};
    for (const CheckResult& check : job.checks) texts << check.detail;
    // Joined texts may keep the word only once: "note 12, 15." becomes "note 12, note 15.", from
    // which both numbers are found. At this point the list holds only findings and check details,
    // so other texts stay as they are.
    for (QString& joined : texts) joined.replace(QRegularExpression(", (?=\\d)"), ", note ");  // they may share that word
    for (const NoteEntry& note : job.notes) texts << note.text;
    // A note typed as a line goes where the line goes: to the declined lines, or onto an invoice
    // that was credited.
    for (const LineItem& line : job.lineItems + job.declinedLines) texts << line.description;
    for (const CreditedInvoice& invoice : job.creditedInvoices)
        for (const LineItem& line : invoice.lines) texts << line.description;
    static const QRegularExpression note("note \\d+");  // two texts that are joined share their last full stop
    QStringList found;
    // The match ends with the last digit, and the full stop is put back so that the result equals
    // the text that note() has recorded.
    for (auto all = note.globalMatch(texts.join('\n')); all.hasNext();) found << all.next().captured() + ".";
    return found;
}

QSet<QString> RandomNetwork::notesIn(const ShopData& data) {
    QSet<QString> notes;
    for (const Job& job : data.jobs)
        for (const QString& note : typedOn(job)) notes << note;
    return notes;
}

/// Of notes that a PC lost, those that nobody else has are gone. Others may only be in a backup by the time the main computer
/// hears of them.
void RandomNetwork::forget(QSet<QString> notes) {
    // The order counts. What the main computer lacks goes into m_lost first, even if a member
    // still has it. Only then are the notes dropped that another PC holds or has put aside. Those
    // left over exist nowhere and are no longer expected: a note still on one member is thus in
    // m_lost and in m_saved.
    notes -= notesOn(m_shop.main);
    m_lost += notes;
    for (const Pc* pc : m_pcs) notes -= notesOn(*pc);
    for (const auto& member : m_shop.members) notes -= notesIn(member->sync->withAside());
    const auto isLost = [&](const Notes::iterator& note) { return notes.contains(note.key()); };
    m_saved.removeIf(isLost);
    for (Notes& unsaved : m_unsaved) unsaved.removeIf(isLost);
}

void RandomNetwork::putBack(Pc& pc) {
    // A main computer that is replaced while its twin works has no journal from which to tell what is older.
    if (!pc.copy || (m_shop.twin && &pc == &m_shop.main) || !m_shop.main.publish()) return;
    // Notes and records are taken before the folder is replaced; afterwards only the older state
    // can be read.
    const QSet<QString> before = notesOn(pc);
    const ShopData all = pc->data();
    pc.putBack();
    m_lostFiles += unnamedFiles(pc);
    m_unsaved.remove(&pc);
    // With an older folder the main computer may lack what members had sent it. That excuses
    // missing names in checkNames and lost edits at the end, and its missing customers are listed
    // for checkPrivacy.
    if (&pc == &m_shop.main) {
        m_forgot = true;
        if (maybe(30)) m_shop.main.replace();
        for (const Customer& customer : all.customers)
            if (!pc->customer(customer.id)) m_lostCustomers << customer.id;
    }
    // Called after the replacement, so that forget sees what is left on each PC.
    forget(before - notesOn(pc));
}

void RandomNetwork::takeBack(MemberPc& pc) {
    pc.atWork();
    pc.sync->takeBack();
}

/// The owner restores a backup, or gets back what the shop network has, perhaps after work in an empty shop.
void RandomNetwork::loseData(MainPc& pc) {
    // Everything is published and saved before the data file goes, so nothing may be lost by this:
    // no note is forgotten here, and checkNotes still expects them all.
    if (pc.diskFull || !pc.publish()) return;
    save(pc);
    // While there is no backup yet, the upper bound of 1 still allows a draw; it names 0.zip,
    // which does not exist, and the import below is skipped.
    const QString backup = m_backups.filePath(QString::number(below(std::max(m_backupsMade, 1))) + ".zip"), data = pc->dataPath();
    pc.kill();
    QFile::remove(data);
    // Otherwise there is no data file at all. The start has to cope with both: a missing file and
    // one that cannot be read.
    if (maybe(50)) writeFile(data, "{ broken");
    pc.start();
    const Customer dora{.name = "Dora"};
    if (maybe(50)) pc->upsertCustomer(dora), pc->createJob(dora.id, {}, "Wet");
    if (maybe(50)) pc.save();
    if (QFile::exists(backup) && maybe(70)) await(pc->importBackup(backup));
    // Comes after the import, so that what the network has is added to the backup's older state,
    // or to the nearly empty shop.
    pc.sync->bringBack();
    pc.save();
    m_lostFiles += unnamedFiles(pc);  // a backup has all that there were
}

void RandomNetwork::removeMember() {
    if (!m_shop.main.save()) return;
    auto& member = m_shop.members[size_t(below(int(m_shop.members.size())))];
    // A member with edits put aside does not leave; it takes them back instead, as they would go
    // with it.
    if (member->sync->putAside() > 0) return takeBack(*member);
    // A reference to the place in m_pcs, which is filled again below: the old pointer is invalid
    // once the member is replaced.
    Pc*& known = *std::ranges::find(m_pcs, member.get());
    const bool comesBack = !m_shop.twin && maybe(50);
    // Has to be taken before the replacement, while the pointer still names this PC.
    const Notes unsaved = m_unsaved.take(known);
    if (comesBack)
        m_saved.insert(unsaved);  // all that it did comes along
    else
        m_kept += notesIn(member->sync->withAside());
    // Older copies of the member's folder may hold the last trace of notes that the main computer
    // has lost. They are collected now because the backups leave with the PC.
    for (const ShopData& backup : member->kept) m_kept += notesIn(backup) & m_lost;
    m_shop.replace(member, comesBack);
    known = member.get();
}

void RandomNetwork::makeTwin() {
    if (!m_shop.main.publish()) return;  // else its journal may not have begun
    // Two main computers work from here on, so checkNames is skipped and members may report lost
    // edits.
    m_forgot = true;
    m_shop.makeTwin();
    m_pcs << m_shop.twin.get();
    m_lostFiles += unnamedFiles(*m_shop.twin);
}

void RandomNetwork::joinTwin() {
    Pc*& known = *std::ranges::find(m_pcs, m_shop.twin.get());
    // Everything the twin holds comes along when it joins, so its unsaved notes are expected from
    // now on. This and the leftover files are read before the join, after which the place in m_pcs
    // stands for the PC that joinTwin returns.
    m_saved.insert(m_unsaved.take(known));
    m_lostFiles += unnamedFiles(*known);
    known = &m_shop.joinTwin();
}

void RandomNetwork::happen() {
    MemberPc& member = *m_shop.members[size_t(below(int(m_shop.members.size())))];
    // Of 100 draws 55 are work, 15 carry something to a main computer, 12 back to a member, 8
    // change a connection, 4 publish, 2 save, 3 bring trouble, and the last one fills or empties a
    // disk.
    const int what = below(100);
    if (what < 55) {
        Pc& pc = *m_pcs[below(int(m_pcs.size()))];
        work(pc);
        // Directly after the work, so that an invoice is noted as issued before another step can
        // touch its job.
        keepPapers(pc);
    } else if (what < 70) {
        member.push();
        MainPc& main = oneMain();
        // The line is drawn at random, so messages of several members reach the main computer in
        // any mixture, though each line is heard in its own turn.
        if (!main.lines.isEmpty()) main.hear(main.lines[below(int(main.lines.size()))]);
    } else if (what < 82) {
        member.hear();
    } else if (what < 87) {
        m_shop.connect(member, mainOf(member));
    } else if (what < 90) {
        m_shop.disconnect(member);
    } else if (what < 94) {
        oneMain().publish();
        if (member.line && member.line->welcomed && member.sync->putAside() > 0 && maybe(30)) takeBack(member);
    } else if (what < 96) {
        Pc& pc = *m_pcs[below(int(m_pcs.size()))];
        if (maybe(50))
            save(pc);
        else if (!pc.diskFull)
            pc->flush();  // people work on meanwhile
    } else if (what < 99) {
        Pc& pc = *m_pcs[below(int(m_pcs.size()))];
        // Of these 30 draws 7 cut the power, 6 keep a copy, 6 put one back, 2 make a backup, 2
        // lose the data, 1 removes a member, 3 hold a save and 3 bring one in. A member therefore
        // leaves about once in 1000 steps.
        const int how = below(30);
        if (how < 7)
            cutPower(pc);
        else if (how < 13)
            pc.keepCopy();
        else if (how < 19)
            putBack(pc);
        else if (how < 21) {
            // Only sometimes, so that a backup may also hold work that members have not heard of.
            if (maybe(50)) m_shop.main.publish();
            const QString backup = m_backups.filePath(QString::number(m_backupsMade++) + ".zip");
            await(m_shop.main->exportBackup(backup, {.record = false}));
        } else if (how < 23)
            loseData(oneMain());
        else if (how < 24)
            removeMember();
        else if (how < 27)
            holdSave(pc);
        else if (!m_held.isEmpty())
            bringIn();
    } else {
        Pc& pc = *m_pcs[below(int(m_pcs.size()))];
        // The same draw fills a disk and empties it again, so a PC can work for many steps without
        // being able to save.
        pc.diskFull = !pc.diskFull;
        // Somebody sets a clock: not just after a power cut, when that PC has yet to learn what it did last.
        if (member.line && member.line->welcomed && member.save())
            m_fastest = std::max(m_fastest, member.ahead = maybe(20) ? std::chrono::hours(24) : std::chrono::seconds(below(200)));
    }
}

void RandomNetwork::checkNumbers() {
    QStringList numbers;
    const auto add = [&](const auto& records) {
        for (const auto& record : records) numbers << record.number;
    };
    const AppStore& store = *m_shop.main.store;
    add(store.jobs());
    add(store.sales());
    add(store.orders());
    add(store.invoices());
    for (const Sale& sale : store.sales()) add(sale.creditNotes);
    QSet<QString> lostInvoices;
    for (const Job& job : store.jobs()) {
        add(job.creditNotes);
        // The jobs on a combined invoice all carry its number. It is counted once, from the
        // invoice itself, and left out wherever a job repeats it.
        const auto isCombined = [&](const QString& number) {
            return std::ranges::find(store.invoices(), number, &CombinedInvoice::number) != store.invoices().end();
        };
        for (const CreditedInvoice& credited : job.creditedInvoices)
            if (!isCombined(credited.number)) numbers << credited.number;
        // With the main computer's folder a combined invoice may be lost that its jobs still name.
        const bool isNamedAgain = !job.combinedInvoiceId.isEmpty() && lostInvoices.contains(job.combinedInvoiceId);
        // If two jobs name the same lost invoice, the first adds its number and the second is
        // skipped, since the invoice's id is then in the set. Without this the number would seem
        // to stand twice.
        if (!job.invoiceNumber.isEmpty() && !isCombined(job.invoiceNumber) && !isNamedAgain) numbers << job.invoiceNumber;
        lostInvoices << job.combinedInvoiceId;
    }
    // By now the main computer has heard of every record, so each must have its real number.
    for (const QString& number : numbers) EXPECT_FALSE(AppStore::isTempNumber(number)) << qPrintable(number);
    QSet<QString> seen;
    for (const QString& number : numbers) {
        EXPECT_FALSE(seen.contains(number)) << qPrintable(number) << " stands twice";
        seen << number;
    }
}

void RandomNetwork::checkStock() {
    const AppStore& store = *m_shop.main.store;
    // Pieces that have left the shop, by item. A purchase of 3 and a sale of 1 give -3 + 1 = -2,
    // so the item must show 2 by its documents.
    QMap<QString, double> out;
    for (const Job& job : store.jobs())
        for (int i = 0; i < job.lineItems.size() && !job.stockReturned; ++i) out[job.lineItems[i].itemId] += job.qtyOut(i);
    for (const Sale& sale : store.sales())
        for (int i = 0; i < sale.lines.size(); ++i) out[sale.lines[i].itemId] += sale.qtyOut(i);
    for (const Purchase& purchase : store.purchases())
        for (const LineItem& line : purchase.lines) out[line.itemId] -= line.qty;
    for (const PriceItem& item : store.items()) EXPECT_EQ(item.byDocuments(), -out[item.id]) << qPrintable(item.name);
}

void RandomNetwork::checkNotes() {
    QHash<QString, int> written;
    for (const Job& job : m_shop.main->jobs())
        for (const NoteEntry& note : job.notes)
            if (note.text.startsWith("note")) ++written[note.text];
    // A note sent twice, or brought in from a held save twice, must still be there once.
    for (const int times : written) EXPECT_EQ(times, 1);
    for (const auto& member : m_shop.members)
        for (const ShopData& backup : member->kept) m_kept += notesIn(backup) & m_lost;
    const QSet<QString> found = notesOn(m_shop.main);
    // A saved note has to be on the main computer, unless its job was deleted on some PC or the
    // note is only in a backup that has left or was never sent.
    for (auto note = m_saved.begin(); note != m_saved.end(); ++note)
        if (!m_deleted.contains(*note) && !m_kept.contains(note.key()))
            EXPECT_TRUE(found.contains(note.key())) << qPrintable(note.key());
}

/// Each invoice says what it said to whoever got it.
void RandomNetwork::checkPapers() {
    const auto expectSame = [&](const Job& job, const QString& number, DateTime date, const Paper& now) {
        const auto issued = m_papers.find({job.id, date});
        // This ASSERT ends only the lambda's call; the other invoices are still checked. It fails
        // when an invoice has a date under which no PC ever showed it.
        ASSERT_NE(issued, m_papers.end()) << qPrintable(number) << " has a date of its own";
        EXPECT_TRUE(issued->second == now) << qPrintable(number);
    };
    for (const Job& job : m_shop.main->jobs()) {
        if (!job.invoiceNumber.isEmpty()) expectSame(job, job.invoiceNumber, *job.invoiceDate, {job.lineItems, job});
        for (const CreditedInvoice& invoice : job.creditedInvoices)
            expectSame(job, invoice.number, invoice.date, {invoice.lines, invoice});
    }
}

/// Whom and what a record names is there, unless it was lost with a main computer's folder.
void RandomNetwork::checkNames() {
    if (m_forgot) return;
    const ShopData& data = m_shop.main->data();
    ShopNetwork::ahead = m_fastest;  // there a visit was over when its customer was deleted
    // Looks up in the data whatever the same data names. "none" is passed over, because work()
    // hands that id on when it draws from an empty list.
    for (const RecordKey& key : lackingFor(data, data))
        if (key.id != "none") ADD_FAILURE() << qPrintable(key.name()) << " is missing";
}

// Adds up credit and gift cards from the documents alone and compares them with the balances that
// customers and cards carry. A device bought in for 25 and a sale for 10 on credit must leave 15.
// A payment booked twice, or lost while PCs were apart, shows here as a difference.
void RandomNetwork::checkMoney() {
    const AppStore& store = *m_shop.main.store;
    QMap<QString, double> credit, cards;
    for (const GiftCard& card : store.giftCards()) cards[card.code] += card.amount;
    for (const UsedDevice& used : store.usedDevices())
        if (!used.isUndone()) credit[used.sellerId] += used.price;
    const auto returned = [&](const auto& documents) {
        for (const auto& document : documents)
            for (const CreditNote& note : document.creditNotes) credit[document.customerId] += note.movedToCredit;
    };
    returned(store.jobs());
    returned(store.sales());
    for (const Job& job : store.jobs())
        for (const Payment& payment : job.payments) {
            if (store.isCreditMethod(payment.method)) credit[job.customerId] -= payment.amount;
            // The note of a gift card payment holds the card's code, which is how the payment
            // finds its card.
            if (store.isGiftCardMethod(payment.method)) cards[payment.note] -= payment.amount;
        }
    for (const Sale& sale : store.sales())
        if (store.isCreditMethod(sale.method)) credit[sale.customerId] -= sale.amountPaid(store.settings());
    for (const Job& job : store.jobs()) {
        EXPECT_TRUE(job.isUnbilled() || !job.pricedAt) << qPrintable(job.number);
        EXPECT_FALSE(job.isOwnRepair() && job.soldAt()) << qPrintable(job.number) << " is nobody's, and no sale";
        const auto isOfInvoice = [&](const CreditNote& note) { return note.originalNumber == job.invoiceNumber; };
        EXPECT_TRUE(job.invoiceNumber.isEmpty() || std::ranges::none_of(job.creditNotes, isOfInvoice) ||
                    isOwed(job.creditable(store.settings())))
            << qPrintable(job.invoiceNumber) << " was credited in full, and holds its job";
        const auto isTakenBack = [&](const Payment& payment) { return job.returnOf(payment) != nullptr; };
        const auto takesBack = [](const Payment& payment) { return payment.note.startsWith("Booked wrongly"); };
        // Each payment that is taken back must have one counter-payment, so both counts are equal.
        // Two PCs that remove the same payment must not leave two.
        EXPECT_EQ(std::ranges::count_if(job.payments, isTakenBack), std::ranges::count_if(job.payments, takesBack))
            << qPrintable(job.number);
    }
    // Sums of doubles carry rounding errors; half a cent is allowed.
    for (const Customer& customer : store.customers())
        EXPECT_NEAR(customer.credit, credit[customer.id], 0.005) << qPrintable(customer.name);
    for (const GiftCard& card : store.giftCards()) EXPECT_NEAR(card.balance, cards[card.code], 0.005);
}

/// Whoever closed which day, and whatever came in since: once all are closed again, each amount is in one report.
void RandomNetwork::checkDayReports() {
    ShopNetwork::now = ShopNetwork::now + std::chrono::hours(72);
    AppStore& store = *m_shop.main.store;
    m_shop.main.atWork();
    // Read before any day is closed again: these are the amounts that the reports have to cover.
    const std::map<DateTime, double> days = store.moneyInByDay({}, DateTime::now());
    // Goes through a copy, since closeDay may add to the list that it would otherwise be walking.
    for (const CashUp& closed : QList<CashUp>(store.cashUps().begin(), store.cashUps().end())) store.closeDay(closed.day, {}, {});
    for (const auto& [day, money] : days) store.closeDay(day, {}, {});
    double moved = 0, reported = 0;
    for (const auto& [day, money] : days) moved += money;
    // A day can have several reports. Only the one that cashUpFor gives for its day is counted,
    // told by its address in the list, so that money is not added twice.
    for (const CashUp& closed : store.cashUps())
        if (&closed == store.cashUpFor(closed.day)) reported += closed.total();
    EXPECT_NEAR(reported, moved, 1e-6);
}

/// Nothing is left of who was anonymised, and no file that nothing names.
void RandomNetwork::checkPrivacy() {
    // Names that must be gone everywhere. A name is left out if its customer is not anonymised on
    // the main computer, was deleted or lost, or if a second customer or a waiting check-in from
    // the same visit still carries it.
    QStringList gone;
    for (auto visitor = m_anonymised.begin(); visitor != m_anonymised.end(); ++visitor) {
        const Customer* customer = m_shop.main->customer(*visitor);
        const auto isSame = [&](const auto& other) { return other.name == visitor.key(); };  // made of the same check-in
        // Again, or did until it was dismissed: that may be somebody else.
        const auto waits = [&](const SelfCheckIn& checkIn) { return isSame(checkIn) && checkIn.jobId.isEmpty(); };
        if (customer && customer->anonymised && !m_deletedVisitors.contains(visitor.key()) &&
            !m_lostCustomers.contains(*visitor) && std::ranges::none_of(m_shop.main->customers(), isSame) &&
            std::ranges::none_of(m_shop.main->selfCheckIns(), waits))
            gone << visitor.key();
    }
    for (Pc* pc : m_pcs) {
        const ShopData& data = (*pc)->data();
        // A photo whose record went has to go too, on each PC. Files left behind by a power cut or
        // an older folder were noted when it happened and do not count.
        for (const QString& file : unnamedFiles(*pc) - m_lostFiles) ADD_FAILURE() << qPrintable(pc->id + " keeps " + file);
        QStringList texts;
        for (const ActivityEntry& line : data.activity) texts << line.text;
        for (const SelfCheckIn& checkIn : data.selfCheckIns) texts << "self check-in, job " + checkIn.jobId + ": " + checkIn.name;
        for (const Customer& customer : data.customers) texts << "customer " + customer.id + ": " + customer.name;
        for (const QString& name : gone)
            for (const QString& text : texts.filter(name)) ADD_FAILURE() << qPrintable(pc->id + ": " + text);
    }
}

TEST_F(RandomNetwork, EverybodyAgreesInTheEnd) {
    // Static, so that repeats in one process go on to the next seed instead of playing the same
    // shop again.
    static unsigned seed = unsigned(qEnvironmentVariableIntValue("SHOPS_BEFORE"));
    m_random.seed(++seed);
    SCOPED_TRACE(testing::Message() << "shop " << seed);
    setUpShop();
    // Set after setUpShop, which runs outside the try block below. About one in 400 calls ends
    // with the power gone in the middle of the main computer's work.
    m_shop.main.moment = [&] {
        if (below(400) == 0) throw PowerCut();
    };
    // With -1 no step matches and no twin is made. If it starts at step 600 and should last 250,
    // step 850 is never reached, and the twin joins after the loop.
    const int twinFrom = maybe(50) ? below(700) : -1, twinUntil = twinFrom + below(300);
    for (int i = 0; i < 700; ++i) {
        // Mostly less than 20 seconds pass, so that work on different PCs falls close together;
        // now and then nine hours do, which brings new days.
        ShopNetwork::now = ShopNetwork::now + (maybe(1) ? std::chrono::hours(9) : std::chrono::seconds(below(20)));
        try {
            if (i == twinFrom) makeTwin();
            if (m_shop.twin && i == twinUntil) joinTwin();
            happen();
        } catch (const PowerCut&) {
            cutPower(m_shop.main);
        } catch (const std::exception&) {  // refused
        }
    }
    // From here on nothing would catch a power cut.
    m_shop.main.moment = [] {};
    m_shop.main.sync->bringBack();  // the power may have gone before somebody did
    if (m_shop.twin) joinTwin();
    for (Pc* pc : m_pcs) {
        pc->diskFull = false;
        save(*pc);
    }
    m_shop.settle();
    // Edits that members had put aside become new work, which has to travel once more; hence the
    // second settling.
    for (const auto& member : m_shop.members) takeBack(*member);
    m_shop.settle();
    for (Pc* pc : m_pcs) pc->save();

    for (const auto& member : m_shop.members) {
        // Comes before the checks: most of them look at the main computer alone, which tells about
        // the members only when there is no difference. An edit may be lost only if a main
        // computer forgot something.
        ASSERT_EQ(m_shop.difference(*member), "");
        EXPECT_TRUE(m_forgot || !member->lostEdits) << qPrintable(member->id);
    }
    checkNumbers();
    checkStock();
    checkNotes();
    checkPapers();
    checkNames();
    checkMoney();
    checkPrivacy();
    // Has to be last, as it moves the clock and closes days on the main computer.
    checkDayReports();
}

}  // namespace
