#include "models/format.h"
#include "models/money.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/record_form.h"
#include "ui/shared/staff_lock.h"

namespace ui {
namespace {

constexpr int sheetWidth = 572;

/// The invoice or the counter sale that is credited, as it stands now.
struct Original {
    QString number, customerId;
    QList<LineItem> lines;
    QList<double> left;    ///< what can still be credited of each line
    double remaining = 0;  ///< and in money
    double owed = 0;       ///< by the customer, for it
    Totals basis;          ///< its tax and price mode
    bool isUsedDevice = false;

    bool isStock(int line) const { return lines[line].isPart && (isUsedDevice || !lines[line].itemId.isEmpty()); }
    double grossOf(double sum) const { return Totals::of(basis.inclusive, sum, basis.rate).gross; }
};

/// None when it is gone, or was credited in full.
std::optional<Original> originalOf(const Credited& of) {
    const AppSettings& settings = store().settings();
    if (const Job* job = store().job(of.jobId); job && !job->invoiceNumber.isEmpty()) {
        Original original{.number = job->invoiceNumber,
                          .customerId = job->customerId,
                          .lines = job->lineItems,
                          .remaining = store().creditableAmount(*job),
                          .owed = job->balance(settings),
                          .basis = job->totals(settings)};
        for (int i = 0; i < job->lineItems.size(); ++i) original.left << store().creditableQty(*job, i);
        return original;
    }
    if (const Sale* sale = store().sales().find(of.saleId); sale && !sale->fullyCredited(settings)) {
        Original original{.number = sale->number,
                          .customerId = sale->customerId,
                          .lines = sale->lines,
                          .remaining = sale->creditable(settings),
                          .basis = sale->totals(),
                          .isUsedDevice = sale->marginScheme};
        for (int i = 0; i < sale->lines.size(); ++i) original.left << sale->creditableQty(i);
        return original;
    }
    return {};
}

/// How the customer paid.
QString methodOf(const Credited& of) {
    if (const Sale* sale = store().sales().find(of.saleId)) return sale->method;
    const Job* job = store().job(of.jobId);
    return job ? lastMoneyMethod(*job) : QString();
}

/// Puts a credit note together; nothing is booked before it is issued.
class CreditSheet : public ShopScreenOf<ScreenWith<CreditNote>> {
public:
    explicit CreditSheet(Credited of)
        : m_of(std::move(of)),
          m_settlement(m_of.saleId.isEmpty() ? Settlement::none : Settlement::refund),
          m_method(methodOf(m_of)) {
        for (TextValue* text : {&m_reason, &m_amount}) connect(text, &TextValue::changed, this, &Screen::rebuild);
        onScan({.take = [this](const QString& code) { scan(code); },
                .knows = [](const QString& code) { return store().itemByCode(code) != nullptr; }});
    }

protected:
    View build() override;

private:
    enum class Mode { whole, lines, goodwill };
    /// What the user chose of a line. At first all that is left of it, and parts go back on the shelf.
    struct Choice {
        bool credited = true;
        bool onShelf = true;
        std::optional<double> qty = {};  ///< none: all that is left
    };
    /// What the note comes to.
    struct Credit {
        double gross = 0;
        double back = 0;      ///< of it, to the customer
        bool isRest = false;  ///< earlier notes credited amounts, so the lines tell no longer what is left
        bool isTooMuch = false;
    };

    double qtyOf(const Original& original, int line) const;
    Credit creditOf(const Original& original) const;
    CreditRequest requestFor(const Original& original) const;
    QString missing(const Credit& credit) const;
    bool isComplete(const Credit& credit) const {
        return isOwed(credit.gross) && !credit.isTooMuch && missing(credit).isEmpty();
    }

    View modes();
    View lineRow(const Original& original, int line);
    View reasons();
    View wayBack(const Original& original, const Credit& credit);

    void choose(Mode mode);
    void scan(const QString& code);
    void change(int line, const std::function<void(Choice&)>& edit);
    void issue();

    const Credited m_of;
    const QString m_noteId = newId();  // a second click credits nothing more
    Mode m_mode = Mode::whole;
    QHash<int, Choice> m_choices;
    bool m_isScanned = false;  ///< the chosen lines are those that were scanned
    TextValue m_reason, m_amount;
    Settlement m_settlement;
    QString m_method;
    QString m_error;
};

// ---- what it comes to ------------------------------------------------------------------------

double CreditSheet::qtyOf(const Original& original, int line) const {
    const double left = original.left[line];
    return qMin(left, m_choices.value(line).qty.value_or(left));
}

CreditSheet::Credit CreditSheet::creditOf(const Original& original) const {
    Credit credit;
    if (m_mode == Mode::goodwill) {
        credit.gross = store().payable(parseNum(m_amount.text()));
    } else {
        double sum = 0;
        bool isAll = true;
        for (int i = 0; i < original.lines.size(); ++i) {
            const double qty = m_choices.value(i).credited ? qtyOf(original, i) : 0;
            if (original.left[i] > 0) sum += qty * original.lines[i].unitPrice;
            isAll &= original.left[i] <= qty;
        }
        credit.gross = store().payable(original.grossOf(sum));
        credit.isRest = isAll && isOwed(credit.gross - original.remaining);
        if (isAll) credit.gross = original.remaining;
    }
    credit.isTooMuch = isOwed(credit.gross - original.remaining);
    credit.back = credit.gross - qMax(0.0, original.owed);
    return credit;
}

CreditRequest CreditSheet::requestFor(const Original& original) const {
    CreditRequest request{.id = m_noteId, .reason = m_reason.text(), .settlement = m_settlement, .refundMethod = m_method};
    if (m_mode == Mode::goodwill) {
        request.amount = creditOf(original).gross;
        return request;
    }
    for (int i = 0; i < original.lines.size(); ++i) {
        const Choice choice = m_choices.value(i);
        if (original.left[i] <= 0 || !choice.credited) continue;
        request.quantities[i] = qtyOf(original, i);
        if (choice.onShelf && original.isStock(i)) request.restock << i;
    }
    return request;
}

QString CreditSheet::missing(const Credit& credit) const {
    if (!isOwed(credit.gross) || credit.isTooMuch) return {};
    if (m_reason.isBlank()) return tr("Choose or write a reason.");
    if (isOwed(credit.back) && m_settlement == Settlement::none) return tr("Choose how the money goes back.");
    return {};
}

// ---- what it shows ---------------------------------------------------------------------------

View CreditSheet::build() {
    const std::optional<Original> original = originalOf(m_of);
    const TextButton cancel{tr("Cancel"), [this] { close(); }};
    if (!original) return DialogFrame{tr("Credit note"), Text{ChangedMeanwhile().message}, {cancel}, sheetWidth};

    const Credit credit = creditOf(*original);
    const TextValues left{{"amount", fmtMoney(original->remaining)}};
    const auto alert = [](const QString& text) { return Text{text, type::small, color::error}; };
    const auto amount = [&] {
        return Field{.value = &m_amount,
                     .label = tr("Amount incl. {tax}", {{"tax", store().settings().taxLabel()}}),
                     .input = Input::Number,
                     .autofocus = true};
    };
    Views lines;
    for (int i = 0; i < original->lines.size() && m_mode != Mode::goodwill; ++i)
        if (original->left[i] > 0) lines.push_back(lineRow(*original, i));

    return DialogFrame{
        tr("Credit note"),
        Column{{
                   dim(tr("Corrects {number}. The original stays as it is.", {{"number", original->number}})),
                   modes(),
                   when(credit.isRest,
                        [&] {
                            return dim(
                                tr("Earlier credit notes already cover part of this. Credits the {amount} that is left.",
                                   left));
                        }),
                   when(credit.isTooMuch, [&] { return alert(tr("Up to {amount} is left to credit.", left)); }),
                   when(m_mode == Mode::goodwill, amount),
                   Column{std::move(lines), 10},
                   reasons(),
                   wayBack(*original, credit),
                   when(!m_error.isEmpty(), [&] { return alert(m_error); }),
                   when(!missing(credit).isEmpty(), [&] { return dim(missing(credit)); }),
               },
               14},
        {Text{tr("Credit {amount}", {{"amount", fmtMoney(credit.gross)}}), type::section}.minHeight(40), cancel,
         Button{tr("Issue credit note"), isComplete(credit) ? Action([this] { issue(); }) : Action()}},
        sheetWidth};
}

View CreditSheet::modes() {
    return Segmented<Mode>{m_mode,
                           {{Mode::whole, m_of.saleId.isEmpty() ? tr("Whole invoice") : tr("Whole sale")},
                            {Mode::lines, tr("Choose lines")},
                            {Mode::goodwill, tr("Goodwill amount")}},
                           [this](Mode mode) { choose(mode); }};
}

View CreditSheet::lineRow(const Original& original, int line) {
    const LineItem& item = original.lines[line];
    const Choice choice = m_choices.value(line);
    const double left = original.left[line], qty = qtyOf(original, line);
    const bool isChosen = m_mode == Mode::lines;

    const auto tick = [this, line](bool on) { change(line, [on](Choice& c) { c.credited = on; }); };
    const auto shelve = [this, line] { change(line, [](Choice& c) { c.onShelf = !c.onShelf; }); };
    const auto setQty = [this, line](double to) { return [=, this] { change(line, [to](Choice& c) { c.qty = to; }); }; };
    const auto steps = [&] {
        return Row{{IconButton{"remove", tr("Fewer"), qty > 1 ? Action(setQty(qty - 1)) : Action()},
                    IconButton{"add", tr("More"), qty < left ? Action(setQty(qMin(left, qty + 1))) : Action()}},
                   0};
    };
    const auto shelf = [&] { return Chip{tr("Back on the shelf"), choice.onShelf, shelve}; };
    return Row{{CheckBox{item.description, choice.credited, isChosen ? Handler<bool>(tick) : Handler<bool>(),
                         fmtNum(qty) + " × " + fmtUnitPrice(item.unitPrice)}
                    .expand(),
                when(original.isStock(line) && choice.credited, shelf),
                when(isChosen && choice.credited && left > 1, steps)},
               8}
        .key(QString::number(line));
}

View CreditSheet::reasons() {
    const auto chip = [this](const char* text) {
        const QString reason = tr(text);
        return Chip{reason, m_reason.text() == reason, [this, reason] { m_reason.setText(reason); }};
    };
    static constexpr const char* usual[] = {TL_TEXT("Wrong price"), TL_TEXT("Part returned"), TL_TEXT("Goodwill"),
                                            TL_TEXT("Repair not done")};
    return Column{{Text{tr("Reason"), type::section}, Wrap{each(usual, chip)},
                   Field{.value = &m_reason, .label = {}, .hint = tr("Or write the reason")}},
                  10};
}

/// How the customer gets the money that the credit gives back.
View CreditSheet::wayBack(const Original& original, const Credit& credit) {
    const Customer* customer = store().customer(original.customerId);
    if (!isOwed(credit.gross)) return {};
    if (!isOwed(credit.back)) {
        const QString name = customer ? customer->name : tr("the customer");
        return dim(tr("{amount} comes off what {name} owes.", {{"amount", fmtMoney(credit.gross)}, {"name", name}}));
    }
    const AppSettings& settings = store().settings();
    const auto settle = [this](Settlement way) {
        return [this, way] {
            m_settlement = way;
            rebuild();
        };
    };
    const auto keep = [&] {
        return Chip{tr("Keep as credit for {name}", {{"name", customer->name}}), m_settlement == Settlement::credit,
                    settle(Settlement::credit)};
    };
    const auto method = [&](const QString& name) {
        return Chip{settings.methodLabel(name), settings.methodName(name) == settings.methodName(m_method), [this, name] {
                        m_method = name;
                        rebuild();
                    }};
    };
    return Column{{Text{tr("{amount} to give back", {{"amount", fmtMoney(credit.back)}}), type::section},
                   Wrap{{Chip{tr("Refund now"), m_settlement == Settlement::refund, settle(Settlement::refund)},
                         when(customer, keep)}},
                   when(m_settlement == Settlement::refund, [&] { return Wrap{each(settings.paymentMethods, method)}; })},
                  10};
}

// ---- what the user does ----------------------------------------------------------------------

void CreditSheet::choose(Mode mode) {
    m_mode = mode;
    if (mode == Mode::whole) {
        m_isScanned = false;
        for (Choice& choice : m_choices) choice = {.onShelf = choice.onShelf};
    }
    rebuild();
}

/// An article that came back: one more of its line, and at first nothing else.
void CreditSheet::scan(const QString& code) {
    const std::optional<Original> original = originalOf(m_of);
    const PriceItem* item = store().itemByCode(code);
    const auto scanned = [&](int line) { return m_isScanned && m_choices.value(line).credited ? qtyOf(*original, line) : 0; };
    int line = original && item ? int(original->lines.size()) - 1 : -1;
    while (line >= 0 && (original->lines[line].itemId != item->id || original->left[line] <= scanned(line))) --line;
    if (line < 0) return snack(this, code + ": " + tr("No matches."));

    if (!std::exchange(m_isScanned, true))
        for (int i = 0; i < original->lines.size(); ++i) m_choices[i].credited = false;
    m_mode = Mode::lines;
    change(line, [&](Choice& choice) {
        choice.qty = scanned(line) + 1;
        choice.credited = true;
    });
}

void CreditSheet::change(int line, const std::function<void(Choice&)>& edit) {
    edit(m_choices[line]);
    rebuild();
}

void CreditSheet::issue() {
    const std::optional<Original> original = originalOf(m_of);
    if (!original || !isOpen()) return;
    const CreditRequest request = requestFor(*original);
    try {
        const std::optional<CreditNote> note = guardMain(this, [&] {
            return m_of.saleId.isEmpty() ? store().creditJob(m_of.jobId, request) : store().creditSale(m_of.saleId, request);
        });
        if (note) return finish(*note);
        m_error = needsMainText();
    } catch (const std::invalid_argument&) {
        m_error = tr("This credit note can't be issued. Check the amount and how the money goes back.");
    }
    rebuild();
}

void tellIssued(Caller from, const Credited& of, const CreditNote& note) {
    const bool givesMoney = isOwed(note.refundAmount);
    const TextValues values{{"number", note.number},
                            {"amount", fmtMoney(note.refundAmount)},
                            {"method", store().settings().methodLabel(note.refundMethod)}};
    snack(from, {.text = givesMoney ? ::tr("Credit note {number} issued. Give back {amount} ({method}).", values)
                                    : ::tr("Credit note {number} issued", values),
                 .actionLabel = ::tr("Print"),
                 .action = [from, of, id = note.id] { return printCreditNote(from, of, id); },
                 .seconds = givesMoney ? 12 : 4});
}

}  // namespace

Task<std::optional<CreditNote>> showCreditNoteSheet(Caller from, Credited of) {
    if (!allowed(from, Permission::refunds)) co_return {};
    if (!store().canUseMain()) {
        sayNeedsMain(from);
        co_return {};
    }
    std::optional<CreditNote> note;
    if (isWide(from))
        note = co_await showDialog<CreditSheet>(from, of);
    else
        note = co_await showSheet<CreditSheet>(from, of);
    if (!note) co_return note;
    if (const auto numbered = co_await creditNoteWithRealNumber(from, of.jobId, of.saleId, note->id)) note = numbered;
    tellIssued(from, of, *note);
    co_return note;
}

}  // namespace ui
