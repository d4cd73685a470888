/*
 * Turns the records of an AppStore into ten CSV texts and writes them as files into a folder of
 * their own. A list of columns, a title and a cell function each, goes with a list of rows to
 * tableOf, which makes the text; where a record's own fields are not enough, small row types pair
 * it with the job, sale or credit note it belongs to. These rows mostly hold pointers into the
 * store, so it must stay unchanged and alive until the text is made. buildSpreadsheets does this
 * on the calling thread, while writeSpreadsheets first copies the store and then does the building
 * and writing on a worker.
 */
#include "exchange/spreadsheets.h"

#include <QDir>
#include <QHash>

#include "exchange/csv.h"
#include "l10n/l10n.h"
#include "models/format.h"
#include "models/payment_note.h"
#include "models/record_lists.h"
#include "store/app_store.h"
#include "util/files.h"
#include "util/worker.h"

namespace {

// ---- cells -----------------------------------------------------------------------------------

QString dateText(std::optional<DateTime> moment) { return moment ? moment->toIso().left(10) : QString(); }
// The folder's name uses this as well, with the colon taken out, as Windows allows none in file
// names.
QString timeText(DateTime moment) { return two(moment.hour()) + ':' + two(moment.minute()); }
QString rateText(double rate) { return csvExact(rate, 1); }

// A quantity of 1 goes without saying: one cable reads "Cable", two read "2 × Cable".
QString lineText(const LineItem& line) {
    return line.qty == 1 ? line.description : csvQuantity(line.qty) + " × " + line.description;
}
// textOf may be a function such as lineText or a pointer to a member such as
// &CreditLine::description, since std::invoke calls both alike. No lines give an empty text.
template <class Line, class Text>
QString joined(const QList<Line>& lines, Text textOf) {
    QStringList texts;
    for (const Line& line : lines) texts << std::invoke(textOf, line);
    return texts.join(", ");
}

// ---- tables ----------------------------------------------------------------------------------

/// A title and what stands below it for each row.
template <class Row>
struct Column {
    QString title;
    // Takes a lambda, a pointer to a field or a pointer to a const method without arguments, as
    // std::function calls all of them with the row. That is why columns can simply name
    // &Customer::name or &Row::invoice.
    std::function<QString(const Row&)> cell;
};

// Row has to be named by the caller, because it can't be deduced from the braces around the
// columns; Rows is deduced. Titles and cells are both taken in the order of the columns, so a
// value can't slip under another title. Without rows the table still has its line of titles.
template <class Row, class Rows>
QString tableOf(const QList<Column<Row>>& columns, const Rows& rows) {
    QStringList titles;
    for (const auto& column : columns) titles << column.title;
    QList<QStringList> table{titles};
    // Asks the columns for their cells one by one. A cell function that computes totals therefore
    // runs again for each column that uses it.
    const auto add = [&](const Row& row) {
        QStringList cells;
        for (const auto& column : columns) cells << column.cell(row);
        table << cells;
    };
    for (const auto& row : rows) {
        // Rows may be records or pointers to them, as the sorted lists are. The choice has to be
        // made at compile time, since *row would not compile for a plain record.
        if constexpr (std::is_pointer_v<std::decay_t<decltype(row)>>)
            add(*row);
        else
            add(row);
    }
    return toCsv(table);
}

/// A job, or an earlier invoice of it that was credited in full.
struct JobEntry {
    // Held by value, because a row may show the state that asBilledOn gives for a credited invoice
    // instead of the job in the store.
    Job job;
    // Makes the "Payment" column say that the invoice was credited, in place of the pay state of
    // the job.
    bool isCredited = false;
};

// A payment doesn't know its job, so the two are kept together. Both pointers lead into the
// store's list of jobs.
struct JobPayment {
    const Job* job;
    const Payment* payment;

    /// The one that it paid, also once that was credited; what was kept then pays the next one, too.
    QString invoice() const {
        // The first credited invoice whose credit note is not older than the payment wins, so this
        // relies on the list running from the earliest credited to the latest. Say A was credited
        // on day 10, B on day 20, and C is the current invoice: a payment of day 8 belongs to A,
        // one of day 15 to B and one of day 25 to C. A payment at the very moment of the credit
        // note still counts for the credited invoice.
        for (const CreditedInvoice& credited : job->creditedInvoices) {
            const auto last = std::ranges::find(job->creditNotes, credited.creditNoteId, &CreditNote::id);
            // The test for end() has to come first, as there is nothing to dereference when the
            // credit note isn't found. The invoice at hand is then taken without comparing dates.
            if (last == job->creditNotes.end() || payment->at <= last->date) return credited.number;
        }
        return job->invoiceNumber;
    }
};

/// A sale, or its undoing as a whole.
struct SaleEntry {
    const Sale* sale;
    // Turns the amounts of an undoing negative, so that adding up a column takes them off again: a
    // sale of 100 that was voided gives 100 and -100.
    int sign = 1;
    const CreditNote* note = nullptr;  ///< the row is about this one

    // There are three kinds of entry: a sale has sign 1, a void has -1 and no note, a credit note
    // has -1 and a note. The sign alone doesn't tell the last two apart.
    bool isVoid() const { return sign < 0 && !note; }
    // A void needs voidedAt to hold a value, which is dereferenced unchecked here. sales() makes
    // such an entry only where it does.
    DateTime at() const { return note ? note->date : isVoid() ? *sale->voidedAt : sale->at; }
    Totals totals() const { return note ? note->totals() : sale->totals(); }
};

// One line of a sale with the quantity that still counts. The line points into the sale's own
// list.
struct SaleLine {
    const Sale* sale;
    const LineItem* line;
    double qty;  ///< less what was refunded since

    // Comparing with exactly 0 works because saleItems() rounds the quantity before. A line that
    // was sold with quantity 0 is not taken for a refunded one.
    bool isRefunded() const { return qty == 0 && line->qty != 0; }
};

// Jobs and sales are different types, so number and customer are copied out of them, and one kind
// of row serves for both.
struct CreditEntry {
    const CreditNote* note;
    QString document, customerId;  ///< of the job or sale that holds it
};

// ---- the files -------------------------------------------------------------------------------

class Sheets {
public:
    // The store is kept by reference and has to outlive this object. The tax name is put into
    // m_tax here for the titles that contain {tax}.
    explicit Sheets(const AppStore& store)
        : m_store(store), m_settings(store.settings()), m_taxName(m_settings.taxLabel()), m_tax{{"tax", m_taxName}} {}

    QString customers() const {
        // Counted once for all customers, so that the jobs needn't be searched again for each row.
        // Someone without jobs isn't in the hash, and value() then gives 0.
        QHash<QString, int> jobs;
        for (const Job& job : m_store.jobs()) ++jobs[job.customerId];
        return tableOf<Customer>({{tr("Name"), &Customer::name},
                                  {tr("Type"), [](const Customer& c) { return label(c.kind); }},
                                  {tr("Contact person"), &Customer::contactPerson},
                                  {m_settings.registrationTitle(), &Customer::registrationNo},
                                  {tr("Email"), &Customer::email},
                                  {tr("Phone"), &Customer::phone},
                                  {tr("Address"), &Customer::address},
                                  {tr("Notes"), &Customer::notes},
                                  {tr("Created"), [](const Customer& c) { return dateText(c.createdAt); }},
                                  {tr("Jobs"), [&](const Customer& c) { return QString::number(jobs.value(c.id)); }},
                                  {tr("EAN number"), &Customer::ean}},
                                 m_store.customersSorted());
    }

    // A device whose customer isn't found keeps its row, with that cell empty.
    QString devices() const {
        return tableOf<Device>({{tr("Customer"), [this](const Device& d) { return customer(d.customerId); }},
                                {tr("Type"), [](const Device& d) { return label(d.type); }},
                                {tr("Brand"), &Device::brand},
                                {tr("Model"), &Device::model},
                                {tr("Serial / IMEI"), &Device::serial},
                                {tr("Asset tag"), &Device::assetTag},
                                {tr("OS"), [](const Device& d) { return d.os == DeviceOs::none ? QString() : label(d.os); }},
                                {tr("OS version"), &Device::osVersion},
                                {tr("Notes"), &Device::notes},
                                {tr("Created"), [](const Device& d) { return dateText(d.createdAt); }}},
                               m_store.devices());
    }

    QString jobs() const {
        using Row = JobEntry;
        // Net, tax, total and rate all come from here, so they belong to the same rounded totals.
        const auto totals = [this](const Row& r) { return asPrinted(r.job.totals(m_settings)); };
        const auto device = [this](const Row& r) {
            // There may be no device for the job's ID; the cell then stays empty.
            const Device* device = m_store.device(r.job.deviceId);
            return device ? device->title() : QString();
        };
        // payState is asked only for the job as it stands now. A row for a credited invoice gets a
        // fixed text.
        const auto payment = [this](const Row& r) {
            return r.isCredited ? tr("Credited in full") : label(m_store.payState(r.job));
        };
        return tableOf<Row>({{tr("Job"), [](const Row& r) { return r.job.number; }},
                             {tr("Created"), [](const Row& r) { return dateText(r.job.createdAt); }},
                             {tr("Completed"), [](const Row& r) { return dateText(r.job.completedAt); }},
                             {tr("Status"), [](const Row& r) { return label(r.job.status); }},
                             {tr("Customer"), [this](const Row& r) { return customer(r.job.customerId); }},
                             {tr("Device"), device},
                             {tr("Technician"), [](const Row& r) { return r.job.technician; }},
                             {tr("Repair"), [](const Row& r) { return r.job.repairTitle; }},
                             {tr("Problem"), [](const Row& r) { return r.job.problem; }},
                             {tr("Net"), [=](const Row& r) { return csvNum(totals(r).net); }},
                             {m_taxName, [=](const Row& r) { return csvNum(totals(r).tax); }},
                             {tr("Total"), [=](const Row& r) { return csvNum(totals(r).gross); }},
                             {tr("{tax} rate %", m_tax), [=](const Row& r) { return rateText(totals(r).rate); }},
                             {tr("Paid"), [](const Row& r) { return csvNum(r.job.paid()); }},
                             {tr("Balance"), [this](const Row& r) { return csvNum(m_store.balance(r.job)); }},
                             {tr("Payment"), payment},
                             {tr("Invoice"), [](const Row& r) { return r.job.invoiceNumber; }},
                             {tr("Invoice date"), [](const Row& r) { return dateText(r.job.invoiceDate); }},
                             {tr("Due date"), [](const Row& r) { return dateText(r.job.dueDate()); }},
                             currency<Row>()},
                            withCreditedInvoices());
    }

    QString payments() const {
        // Payments are kept within their jobs, so they are gathered from all of them first and can
        // then be put into one order by time.
        QList<JobPayment> payments;
        for (const Job& job : m_store.jobs())
            for (const Payment& payment : job.payments) payments << JobPayment{&job, &payment};
        // The stable sort keeps payments of the same moment in the order in which they were
        // gathered: by job, and within a job as they stand there.
        std::ranges::stable_sort(payments, {}, [](const JobPayment& entry) { return entry.payment->at; });
        using Row = JobPayment;
        return tableOf<Row>({{tr("Date"), [](const Row& r) { return dateText(r.payment->at); }},
                             {tr("Job"), [](const Row& r) { return r.job->number; }},
                             {tr("Invoice"), &Row::invoice},
                             {tr("Customer"), [this](const Row& r) { return customer(r.job->customerId); }},
                             {tr("Amount"), [](const Row& r) { return csvNum(r.payment->amount); }},
                             {tr("Method"), [this](const Row& r) { return method(r.payment->method); }},
                             {tr("Note"), [this](const Row& r) { return shownNote(*r.payment, m_settings); }},
                             currency<Row>()},
                            payments);
    }

    // Gives a sale one row, one more if it was voided and one for each of its credit notes. These
    // follow straight after their sale, although they carry their own later moment, so the dates
    // of the table need not rise from row to row.
    QString sales() const {
        QList<SaleEntry> entries;
        for (const Sale* sale : salesInOrder()) {
            entries << SaleEntry{sale};
            if (sale->voidedAt) entries << SaleEntry{sale, -1};
            for (const CreditNote& note : sale->creditNotes) entries << SaleEntry{sale, -1, &note};
        }
        using Row = SaleEntry;
        // Makes a cell function for one part of the totals. The part is picked before the sign is
        // applied, as .* binds tighter than *, and rounding comes before both: a credit note over
        // 40 shows as -40.
        const auto amount = [this](double Totals::*part) {
            return [this, part](const Row& r) { return csvNum(r.sign * asPrinted(r.totals()).*part); };
        };
        // The margin scheme is a matter of the sale, so it is added to the rows of its void and
        // its credit notes, too.
        const auto type = [](const Row& r) {
            const QString type = r.note ? tr("Credit note") : r.isVoid() ? tr("Refund") : tr("Sale");
            return r.sale->marginScheme ? type + " · " + tr("Margin scheme - second-hand goods") : type;
        };
        // The lines of a credit note are listed by description alone, while those of a sale also
        // name quantities other than 1.
        const auto items = [](const Row& r) {
            return r.note ? joined(r.note->lines, &CreditLine::description) : joined(r.sale->lines, lineText);
        };
        // Without a sign here; the column "Paid" applies it, so money given back shows as
        // negative.
        const auto paid = [this](const Row& r) { return r.note ? r.note->refundAmount : r.sale->amountPaid(m_settings); };
        // What is paid is the total with it, to the cent.
        const auto rounding = [=, this](const Row& r) {
            // For a sale it is the difference: a total of 9.98 paid with 10.00 gives 0.02, and its
            // void -0.02. For a credit note the minus here and the sign of -1 in the column cancel
            // out, so a refundRounding of 0.02 shows as 0.02.
            return r.note ? -r.note->refundRounding : paid(r) - asPrinted(r.totals()).gross;
        };
        const auto reason = [](const Row& r) {
            return r.note ? r.note->reason : r.isVoid() ? r.sale->voidReason : QString();
        };
        // A void has no number of its own and repeats that of its sale; a credit note shows its
        // own. The customer's name as written on the sale stands in where no customer record is
        // found.
        return tableOf<Row>(
            {{tr("Date"), [](const Row& r) { return dateText(r.at()); }},
             {tr("Time"), [](const Row& r) { return timeText(r.at()); }},
             {tr("Receipt"), [](const Row& r) { return r.note ? r.note->number : r.sale->number; }},
             {tr("Type"), type},
             {tr("Items"), items},
             {tr("Net"), amount(&Totals::net)},
             {m_taxName, amount(&Totals::tax)},
             {tr("Total"), amount(&Totals::gross)},
             {tr("Cash rounding"), [=](const Row& r) { return csvNum(r.sign * rounding(r)); }},
             {tr("Paid"), [=](const Row& r) { return csvNum(r.sign * paid(r)); }},
             {tr("{tax} rate %", m_tax), [](const Row& r) { return rateText(r.totals().rate); }},
             {tr("Payment"), [this](const Row& r) { return method(r.note ? r.note->refundMethod : r.sale->method); }},
             {tr("Customer"), [this](const Row& r) { return customer(r.sale->customerId, r.sale->customerName); }},
             {tr("Refund reason"), reason},
             currency<Row>()},
            entries);
    }

    QString creditNotes() const {
        QList<CreditEntry> entries;
        // Generic, since jobs and sales share no type here but both have creditNotes, number and
        // customerId. The records must be the store's own and no copies, as the entries keep
        // pointers to their notes.
        const auto add = [&](const auto& records) {
            for (const auto& record : records)
                for (const CreditNote& note : record.creditNotes)
                    entries << CreditEntry{&note, record.number, record.customerId};
        };
        // The order of these two calls is the order of the rows: all notes of jobs, then all notes
        // of sales. Nothing sorts them by date afterwards.
        add(m_store.jobs());
        add(m_store.sales());
        using Row = CreditEntry;
        // The parentheses are needed: a unary minus binds tighter than .* and would be applied to
        // the Totals as a whole. Net, tax and total become negative, while the refunded amount and
        // the customer credit further on keep their sign.
        const auto takenBack = [this](double Totals::*part) {
            return [this, part](const Row& r) { return csvNum(-(asPrinted(r.note->totals()).*part)); };
        };
        const auto money = [](const Row& r) {
            // Indexed by the number of the settlement, so the texts have to stay in the order of
            // its values 0, 1 and 2. A further value needs its text here as well, or the index
            // runs past the end.
            constexpr const char* texts[] = {TL_TEXT("Deducted from the amount owed."), TL_TEXT("Refunded"),
                                             TL_TEXT("Customer credit")};
            return tr(texts[int(r.note->settlement)]);
        };
        return tableOf<Row>({{tr("Date"), [](const Row& r) { return dateText(r.note->date); }},
                             {tr("Credit note"), [](const Row& r) { return r.note->number; }},
                             {tr("Credits"), [](const Row& r) { return r.note->originalNumber; }},
                             {tr("Job or receipt"), &Row::document},
                             {tr("Customer"), [this](const Row& r) { return customer(r.customerId); }},
                             {tr("Reason"), [](const Row& r) { return r.note->reason; }},
                             {tr("Net"), takenBack(&Totals::net)},
                             {m_taxName, takenBack(&Totals::tax)},
                             {tr("Total"), takenBack(&Totals::gross)},
                             {tr("{tax} rate %", m_tax), [](const Row& r) { return rateText(r.note->taxRate); }},
                             {tr("Money{#settlement}"), money},
                             {tr("Payment"), [this](const Row& r) { return method(r.note->refundMethod); }},
                             {tr("Refunded"), [](const Row& r) { return csvNum(r.note->refundAmount); }},
                             {tr("Customer credit"), [](const Row& r) { return csvNum(r.note->movedToCredit); }},
                             currency<Row>()},
                            entries);
    }

    // Lists what was sold line by line, with the quantity that is left after refunds. Of 3 pieces
    // with a unit cost of 5 and one refunded, 2 remain, with a cost of 10. A line that was
    // refunded entirely keeps its row, with quantity 0 and a note.
    QString saleItems() const {
        QList<SaleLine> lines;
        for (const Sale* sale : salesInOrder())
            for (int i = 0; i < sale->lines.size(); ++i)
                lines << SaleLine{sale, &sale->lines[i], sale->voidedAt ? 0 : roundTo(sale->creditableQty(i), 6)};
        using Row = SaleLine;
        const auto net = [](const Row& r) {
            // Whether the unit price contains tax is settled per sale, so the net can't simply be
            // quantity times price.
            return Totals::of(r.sale->pricesIncludeTax, r.qty * r.line->unitPrice, r.sale->taxRate).net;
        };
        return tableOf<Row>({{tr("Date"), [](const Row& r) { return dateText(r.sale->at); }},
                             {tr("Receipt"), [](const Row& r) { return r.sale->number; }},
                             {tr("Item"), [](const Row& r) { return r.line->description; }},
                             {tr("Qty"), [](const Row& r) { return csvQuantity(r.qty); }},
                             {tr("Net"), [=](const Row& r) { return csvNum(net(r)); }},
                             {tr("Cost"), [](const Row& r) { return csvNum(r.qty * r.line->unitCost); }},
                             {tr("Note"), [](const Row& r) { return r.isRefunded() ? tr("Refunded") : QString(); }},
                             currency<Row>()},
                            lines);
    }

    /// What they were sold for is money received, too.
    QString giftCards() const {
        // The list comes sorted by the moment of issue and consists of pointers, which tableOf
        // follows.
        return tableOf<GiftCard>({{tr("Date"), [](const GiftCard& card) { return dateText(card.issuedAt); }},
                                  {tr("Gift card"), [](const GiftCard& card) { return endOfCode(card.code); }},
                                  {tr("Amount"), [](const GiftCard& card) { return csvNum(card.amount); }},
                                  {tr("Paid with"), [this](const GiftCard& card) { return method(card.method); }},
                                  {tr("Balance"), [](const GiftCard& card) { return csvNum(card.balance); }},
                                  {tr("Valid until"), [](const GiftCard& card) { return dateText(card.expires); }},
                                  {tr("Entered by"), &GiftCard::seller},
                                  currency<GiftCard>()},
                                 sortedBy(allOf(m_store.giftCards()), &GiftCard::issuedAt));
    }

    QString priceList() const {
        // Leaves the cell empty for items that aren't stocked, such that a 0 always means a
        // stocked item with none there.
        const auto ifStocked = [](int PriceItem::*count) {
            return [count](const PriceItem& item) { return item.stocked() ? QString::number(item.*count) : QString(); };
        };
        return tableOf<PriceItem>({{tr("Type"), [](const PriceItem& i) { return label(i.kind); }},
                                   {tr("Name"), &PriceItem::name},
                                   {tr("SKU"), &PriceItem::sku},
                                   {tr("Price"), [](const PriceItem& i) { return csvExact(i.price, 2); }},
                                   {tr("Cost"), [](const PriceItem& i) { return csvExact(i.cost, 2); }},
                                   {tr("In stock"), ifStocked(&PriceItem::stock)},
                                   {tr("Minimum stock"), ifStocked(&PriceItem::minStock)},
                                   {tr("Supplier"), &PriceItem::supplier},
                                   {tr("Notes"), &PriceItem::notes},
                                   {tr("Barcode"), &PriceItem::barcode},
                                   {tr("Location"), &PriceItem::location}},
                                  m_store.itemsSorted());
    }

    // Shows the amounts twice: in the currency of the receipt and converted to that of the shop.
    QString purchases() const {
        // Amounts of the receipt are rounded to 2 places, as currencyDecimals describes only the
        // shop's currency. The converted ones go by that setting.
        const auto own = [](double Totals::*part) {
            return [part](const Purchase& p) { return csvNum(p.totals().rounded(2).*part); };
        };
        const auto local = [this](double Totals::*part) {
            return [this, part](const Purchase& p) { return csvNum(asPrinted(p.local()).*part); };
        };
        // An empty currency stands for the shop's own.
        const auto currencyOf = [this](const Purchase& p) {
            return p.currency.isEmpty() ? m_settings.currency : p.currency;
        };
        // Puts the shop's currency into the titles of the converted amounts, for instance "Net
        // (EUR)", so they differ from the plain "Net" of the receipt.
        const TextValues values{{"tax", m_taxName}, {"currency", m_settings.currency}};
        return tableOf<Purchase>({{tr("Date"), [](const Purchase& p) { return dateText(p.date); }},
                                  {tr("Supplier"), &Purchase::supplier},
                                  {tr("Receipt no."), &Purchase::reference},
                                  {tr("Category"), [](const Purchase& p) { return label(p.category); }},
                                  {tr("Items"), [](const Purchase& p) { return joined(p.lines, lineText); }},
                                  {tr("Net"), own(&Totals::net)},
                                  {m_taxName, own(&Totals::tax)},
                                  {tr("Total"), own(&Totals::gross)},
                                  {tr("{tax} rate %", m_tax), [](const Purchase& p) { return rateText(p.taxRate); }},
                                  {tr("Receipt currency"), currencyOf},
                                  {tr("Exchange rate"), [](const Purchase& p) { return csvExact(p.rate, 4); }},
                                  {tr("Net ({currency})", values), local(&Totals::net)},
                                  {tr("{tax} ({currency})", values), local(&Totals::tax)},
                                  {tr("Total ({currency})", values), local(&Totals::gross)},
                                  {tr("Paid with"), [this](const Purchase& p) { return method(p.method); }},
                                  {tr("Entered by"), &Purchase::by},
                                  {tr("Notes"), &Purchase::notes}},
                                 sortedBy(allOf(m_store.purchases()), &Purchase::date));
    }

private:
    // An unknown ID gives the second text, which is empty unless the caller has something better,
    // as sales() does.
    QString customer(const QString& id, const QString& otherwise = {}) const {
        const Customer* customer = m_store.customer(id);
        return customer ? customer->name : otherwise;
    }
    /// One name for each way to pay, in whatever language it was written down.
    QString method(const QString& written) const { return written.isEmpty() ? QString() : m_settings.methodName(written); }
    // Rounds to the decimals of the shop's currency. Sums that are shown should pass through here
    // before a sign or a difference is applied, as the cash rounding is measured against this very
    // total.
    Totals asPrinted(const Totals& exact) const { return exact.rounded(m_settings.currencyDecimals); }
    // A template because a Column is bound to its type of row, though the value is the same in all
    // of them. The function keeps this object's address, so the column must not outlive it.
    template <class Row>
    Column<Row> currency() const {
        return {tr("Currency"), [this](const Row&) { return m_settings.currency; }};
    }
    /// The jobs in order. An invoice that was credited in full since has a row of its own, as its credit note has. Where
    /// nobody will bill the job again, that tells all of it.
    QList<JobEntry> withCreditedInvoices() const {
        // A job with one credited invoice gives two rows, or just the one of the invoice if it is
        // written off. The number of rows is therefore not the number of jobs.
        QList<JobEntry> rows;
        for (const Job* job : sortedBy(allOf(m_store.jobs()), &Job::createdAt)) {
            // The earlier invoices come before the job as it is now, so the rows of one job stay
            // together.
            for (const CreditedInvoice& invoice : job->creditedInvoices)
                rows << JobEntry{job->asBilledOn(invoice, m_settings), true};
            if (!job->isWrittenOff()) rows << JobEntry{*job};
        }
        return rows;
    }
    // Used by sales() and saleItems() alike, so both files list the sales in the same order.
    QList<const Sale*> salesInOrder() const { return sortedBy(allOf(m_store.sales()), &Sale::at); }

    // Members are initialised in the order in which they stand here, not in that of the
    // constructor's list. m_settings reads m_store, m_taxName reads m_settings and m_tax reads
    // m_taxName, so this order has to stay.
    const AppStore& m_store;
    const AppSettings& m_settings;
    const QString m_taxName;
    const TextValues m_tax;
};

}  // namespace

QList<Spreadsheet> buildSpreadsheets(const AppStore& store) {
    // Comes before any table is built, so a missing permission ends the call by exception with
    // nothing read. writeSpreadsheets gets the same check by calling this.
    store.require(Permission::reports);
    const Sheets sheets(store);
    // The names become paths within one folder, so no two may be the same.
    return {{"customers.csv", sheets.customers()},
            {"devices.csv", sheets.devices()},
            {"jobs.csv", sheets.jobs()},
            {"payments.csv", sheets.payments()},
            {"counter-sales.csv", sheets.sales()},
            {"credit-notes.csv", sheets.creditNotes()},
            {"counter-sale-items.csv", sheets.saleItems()},
            {"gift-cards.csv", sheets.giftCards()},
            {"price-list.csv", sheets.priceList()},
            {"purchases.csv", sheets.purchases()}};
}

// The directory is taken by value, as a coroutine may go on after the caller's string is gone. The
// store is a reference and is therefore used only before the first co_await.
QCoro::Task<QStringList> writeSpreadsheets(const AppStore& store, QString directory) {
    const DateTime now = DateTime::now();
    // The name goes down to the minute, with 14:05 written as 1405. A second export within that
    // minute gets the same folder, as mkpath also succeeds where it already exists.
    const QDir folder(QDir(directory).filePath("Export " + dateText(now) + ' ' + timeText(now).remove(':')));
    // The worker reads this copy, so the shop can be changed meanwhile, and all files show the
    // same state.
    const auto shop = store.copy();
    // Capturing by reference works because the coroutine waits here for the worker, and its frame
    // keeps shop and folder until then.
    co_return co_await onWorker([&] {
        const Fmt::Scope formats(shop->settings());  // all files in one style, whatever is set meanwhile
        // All texts are made before the folder is, so a failure in building them leaves no empty
        // folder behind.
        const QList<Spreadsheet> sheets = buildSpreadsheets(*shop);
        if (!QDir().mkpath(folder.path())) throw FileError(folder.path(), qt_error_string());
        QStringList paths;
        // Written one after the other: if one fails by exception, the files before it stay, and
        // the caller gets no list of paths.
        for (const auto& [name, csv] : sheets) {
            paths << folder.filePath(name);
            writeFile(paths.last(), csv.toUtf8());
        }
        return paths;
    });
}
