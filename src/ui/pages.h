#pragma once
#include "models/credit_note.h"
#include "models/job_parts.h"
#include "ui/kit/kit.h"
#include "ui/shared/notifier.h"

class JobDoc;        // reports/job_documents.h
struct Appointment;  // models/appointment.h
struct BenchTarget;  // bench/bench_meter.h
struct Customer;     // models/customer.h
struct Device;       // models/device.h
struct Job;          // models/job.h
struct Sale;         // models/sale.h
struct ShopData;     // models/data_file.h
struct UpdateInfo;   // messaging/updates.h
class ShopLink;      // link/shop_link.h

/// How one area of the program reaches the screens of another. Each area defines its own
/// entries in its folder.
/// `from` is the screen that asks. Records are named by their ids.
namespace ui {

struct Acceptance;  // ui/shared/signature_pad.h

/// What the sidebar leads to.
enum class Destination {
    today,
    customers,
    devices,
    jobs,
    reports,
    settings,
    usbVerification,
    priceList,
    counter,
    purchases,
    bench,
    schematics,
};

// ── Requests and choices that screens share ─────────────────────────────────────────

/// Set it to show a destination: shellGoTo().set(Destination::jobs).
Notifier<std::optional<Destination>>& shellGoTo();
/// What the Jobs page shall open with, such as "late"; it takes the request when it is shown.
Notifier<QString>& jobFilterRequest();
/// Set it to true before the Purchases page is shown: it opens with the orders and what is to be ordered.
Notifier<bool>& ordersRequest();
/// The groups of the Settings page, in its order.
enum class SettingsTopic { shop, money, documents, team, repairs, data, advanced };
/// The one that it shall open.
Notifier<std::optional<SettingsTopic>>& settingsRequest();
/// The id of the job that the user looks at; empty: none.
Notifier<QString>& focusedJob();
/// What the shop's customer screen shows of the sale at the counter; none when there is no sale.
struct CounterSale {
    QList<LineItem> lines;
    double total = 0;
    bool operator==(const CounterSale&) const = default;
};
Notifier<std::optional<CounterSale>>& counterScreen();
/// The id of the sale or the job that is paid for. Once it is another one, what the last customer was told has gone: the
/// change to give, for example.
Notifier<QString>& payingFor();
/// A newer version of the program, once one was found.
Notifier<std::optional<UpdateInfo>>& availableUpdate();

// ── Pages in the shell ──────────────────────────────────────────────────────────────

View destinationPage(Destination destination);
View setupPage();  ///< of a shop that is not set up yet
View todayPage();
View jobsPage();
View customersPage();
View devicesPage();
View priceListPage();
View counterPage();
View purchasesPage();
View reportsPage();
View settingsPage();
View benchPage();       ///< the user's jobs, and the bench of each
View schematicsPage();  ///< every board file, manual and link of the shop
View usbPage();         ///< phones on a cable, and what they tell of themselves

/// Workers read what lists, searches and reports look through before the first page is there: in a large shop each would
/// hold up the window on its first visit.
Task<> readAhead();
using ShopCopy = std::shared_ptr<const ShopData>;
using ReadPart = Task<std::function<void()>>;  ///< gives what puts it to use
ReadPart readJobsAhead(ShopCopy shop);
ReadPart readSearchAhead(ShopCopy shop);
ReadPart readCustomersAhead(ShopCopy shop);
ReadPart readDevicesAhead(ShopCopy shop);
ReadPart readReportsAhead(ShopCopy shop);

// ── Controls in the shell's bars ────────────────────────────────────────────────────

View attentionBell();
View clockButton(bool compact);     ///< the signed-in person's time clock
/// Clocks this person out. Who clocked in on an earlier day says when they left; false: nobody did.
Task<bool> endShift(Caller from, QString person);
View networkStatus(bool labelled);  ///< of the shop's other computers
Task<> showNetworkStatus(Caller from);

// ── Cards and panels on the pages of others ─────────────────────────────────────────

View appointmentsCard();  ///< on the Today page
/// A booked visit with its reminder, arrival and menu; `page` is the screen that shows it.
View appointmentRow(QWidget* page, const Appointment& visit, bool namesCustomer, bool showsDate);
/// A device's board files, schematics, manuals and links; what is opened there belongs to the job, if one is given.
View manualsPanel(const QString& deviceId, const QString& jobId = {});
/// The way from a job to its board, its schematic and the bench.
View benchPanel(const QString& jobId);
View networkPanel();                          ///< the shop's computers; on the settings page
View hoursPanel(DateTime from, DateTime to);  ///< the staff's hours of a period
View usedDevicesView();                       ///< bought in to be sold again; on the purchases page
View ordersView();                            ///< to suppliers, with what is low on stock; on the purchases page
/// Everything about a job's money: quote, invoice, payments, credit notes and hand-over. It scrolls by itself.
View moneyTab(const QString& jobId);
View documentCard(const QString& jobId, JobDoc document, bool enabled = true, const QString& note = {});

// ── The one way in which any screen starts a job, opens a record and moves a job on ─────
// A flow ends when the user has answered or left, and touches nothing more once the
// screen that asked is gone.

/// The tabs of the job page.
enum class JobTab { overview, checkIn, diagnose, repair, money };

/// Checks a device in, then shows the new job and prints its papers. Where nothing can be saved, the user is told at once.
/// A customer or device that is known already is chosen from the start; a booked visit gets the job.
Task<> startNewJob(Caller from, QString customerId = {}, QString deviceId = {}, QString appointmentId = {});

Task<> openJob(Caller from, QString jobId, JobTab tab = JobTab::overview);
Task<> openCustomer(Caller from, QString customerId);
Task<> openDevice(Caller from, QString deviceId);

/// What a button says beside the status that it leads to.
enum class Said {
    nothing,
    tellCustomer,  ///< at once that the job is ready; others are offered to
    needsNoQuote,  ///< nobody asks the customer, and so no answer is noted
    reopen,
};
/// Moves a job to another status, with the questions that belong to the step. No screen does it in another way.
Task<> changeStatusFlow(Caller from, QString jobId, JobStatus target, Said said = Said::nothing);
/// The customer gets the job's quote, a first time or again; it holds from today on. Without parts and labour the job
/// opens where these are added.
Task<> sendQuoteFlow(Caller from, QString jobId);
Task<> approveQuoteFlow(Caller from, QString jobId);  ///< the customer said yes
Task<> declineQuoteFlow(Caller from, QString jobId);  ///< the customer said no
Task<> pickPickupTime(Caller from, QString jobId);    ///< when the customer comes today

// ── Messages to a job's customer; what went out is noted on the job ─────────────────────

/// The dialog in which a ready-made message is edited and sent.
Task<> showMessageDialog(Caller from, QString jobId, MessageKind kind = MessageKind::custom);
/// The same with the message that the customer most likely gets now.
Task<> messageCustomer(Caller from, QString jobId);
/// Somebody wants the customer to know: sends the message by itself when the shop wants that for its kind, else opens it.
/// What is doubtful somebody reads first.
Task<> tellCustomer(Caller from, QString jobId, MessageKind kind, bool isDoubtful = false);
/// The same after something happened to a job; but who only changed it is merely offered the message.
Task<> announce(Caller from, QString jobId, MessageKind kind, bool isDoubtful = false);
/// Offers the message in a bar that stays until it is used or closed, below what was `told` first; false: nobody can be reached.
bool offerMessage(Caller from, QString jobId, MessageKind kind, QString told = {});
/// For a message that failed: to send it again, or to say that somebody told the customer.
View untoldButtons(QWidget* page, const Job& job);

// ── Pages and dialogs over the shell; each task ends when the user has left ─────────

Task<> showGlobalSearch(Caller from, QString text = {});
/// The job that has or had this number, as its label says it, or nullptr.
const Job* jobOfLabel(const QString& code);
/// Opens the job of a scanned label, or the search with the jobs of a scanned device; any other code opens nothing.
Task<> showScanned(Caller from, QString code);
/// What a gift card is worth, or why nothing can be paid with it; empty: no card has this code.
QString aboutGiftCard(const QString& code);
/// Hands over the one repair that waits for its customer; among several, or without any, the search opens.
Task<> collectRepair(Caller from);
/// The text of a code that the camera saw; none when the user gave up. Only where Cameras (ui/shared/camera.h) has any.
Task<std::optional<QString>> scanCode(Caller from, QString title = {}, QString hint = {});
Task<> showWhatsNew(Caller from);
/// Whoever works here knows this version: to a new shop everything is new.
void markWhatsNewSeen();
/// Where this computer joins an existing shop; possible while the shop network runs.
Task<> openJoinPage(Caller from);
bool canJoinShop();
/// The one form for a customer: a new one, or the stored one with this id. Gives the id
/// of the customer that was saved, or chosen as the one who is a customer already.
Task<std::optional<QString>> showCustomerDialog(Caller from, QString customerId = {});
/// Shows who may be the same as a new customer: the id of the one to use instead, an empty one when they are new after all,
/// none to go on typing.
Task<std::optional<QString>> askWhetherKnown(Caller from, Customer typed);
/// Books a visit of this customer, or changes the one with this id.
Task<> showAppointmentDialog(Caller from, QString customerId, QString appointmentId = {});

// Of a job
/// The customer confirms what was handed in, and accepts those of the job's terms that they can.
Task<Acceptance> signCheckIn(Caller from, Job job, Device device);
/// Before the program ends: false when the user goes on with a check-in of which a part would be lost.
Task<bool> mayEndCheckIns(Caller from);
/// Hand-over or sending back, with payment and signature.
Task<> showCollectPage(Caller from, QString jobId);
Task<> issueInvoice(Caller from, QString jobId);  ///< with the questions that belong to it
/// Takes a payment for a job, or for the combined invoice that it is on; the amount is only proposed.
Task<> recordPayment(Caller from, QString jobId, std::optional<double> amount = {});
Task<> recordInvoicePayment(Caller from, QString invoiceId);
Task<> printCombinedInvoice(Caller from, QString invoiceId);
Task<> shareCombinedInvoice(Caller from, QString invoiceId);
/// A new part or labour line, or the edited copy of `existing`; none when dismissed.
Task<std::optional<LineItem>> showLineItemDialog(Caller from, QString title, bool pricesIncludeTax,
                                                 std::optional<LineItem> existing = {});
Task<> showPhoto(Caller from, QString jobId, QString file);
Task<bool> deletePhoto(Caller from, QString jobId, QString file);  ///< false when the user keeps it
Task<> printJobLabel(Caller from, QString jobId);

// Money
Task<> payWithGiftCard(Caller from, QString jobId, QString code = {});  ///< the code, if it was scanned
/// Gives back today what was paid for the job: too much, a deposit, or for a job that was cancelled.
Task<> giveMoneyBack(Caller from, QString jobId);
Task<std::optional<CreditNote>> showCreditNoteSheet(Caller from, Credited of);
Task<> printCreditNote(Caller from, Credited of, QString creditNoteId);
Task<> printSaleReceipt(Caller from, QString saleId);
/// A counter sale in a list, with what can be done about it.
View saleRow(QWidget* page, const Sale& sale, bool showsDate = true);
/// Before the program ends: false when the user goes on with the sale at the counter.
Task<bool> mayEndSale(Caller from);
void endLeftSale();  ///< puts aside the one at the counter that nobody goes on with
void dropSale();     ///< when the shop's data was replaced

// Stock and data
/// An item of the price list, those for this kind of device first; its id, or none. The dialog offers the `others`, too:
/// the answer may be the name of one of these ways.
Task<std::optional<QString>> pickPriceItem(Caller from, std::optional<DeviceType> deviceType, Options<QString> others = {});
/// One of these items, which share a number.
Task<std::optional<QString>> pickItemOf(Caller from, QStringList itemIds);
/// Edits this item of the price list, or makes a new one; gives the id of what was saved.
/// Who opens it asks for the right to change prices.
Task<std::optional<QString>> showPriceItemDialog(Caller from, QString itemId = {}, ItemKind added = ItemKind::service);
Task<> importCustomers(Caller from);
Task<> importStock(Caller from);
Task<> backupNow(Caller from);  ///< into a file that the user chooses
/// Replaces everything by a backup, after keeping what is there. Asks for the backup when none is given.
Task<> restoreBackup(Caller from, QString file = {});

// The bench
Task<> showBench(Caller from, QString jobId);  ///< where the job's board is measured
/// Measures and photographs the point that is selected beside it. `next` moves on, to a point of this kind if the meter tells
/// one; `askName` asks the user for one, as no list tells it.
View benchBeside(const QString& jobId, const QString& deviceId, const QString& title, const BenchTarget& target,
                 std::function<void(std::optional<ReadingKind>)> next, std::function<void()> askName);
/// Offers a key that was pressed elsewhere on the page to that bench; false: it has no use for it.
bool benchTakesKey(QWidget* page, const QKeyEvent& key);
/// Before the program asks whether to end, or goes to the background. False when the user goes on with a drawing there.
Task<bool> closeBenchWindows();

// Of the screen of this computer, over all of it
/// Whether every zone answered to a touch; none when the test was left.
Task<std::optional<bool>> showTouchTest(Caller from);
Task<> showColorTest(Caller from);  ///< the user judges it afterwards

// The shop network
/// Shows the owner who wants to join the shop, for as long as the shell is there.
void watchJoinRequests(QWidget* shell);
/// From now on the screens learn what the network has for them, and the counter screen what is rung up here.
void followNetwork(ShopLink* link);
/// Asks whether this computer takes the place of the main computer whose backup gave this identity, and returns it then.
Task<QByteArray> askToReplaceMain(Caller from, QByteArray identity);

}  // namespace ui
