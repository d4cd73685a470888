#include <QTimer>

#include "models/format.h"
#include "models/money.h"
#include "ui/counter/counter.h"
#include "ui/pages.h"
#include "ui/shared/item_search.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

class SaleDoneDialog : public ShopScreen {
public:
    /// Whoever scans the next article is done with this sale.
    explicit SaleDoneDialog(QString saleId) : m_saleId(std::move(saleId)) {
        onScan({.take =
                    [this](const QString& code) {
                        const QPointer<QWidget> window = this->window();
                        close();
                        handScan(window, code);
                    },
                .knows = isCounterCode});
        // Nor does anybody come back for the change the next morning.
        QTimer::singleShot(std::chrono::minutes(10), this, [this] {
            if (&Navigator::of(this).top() == this) close();
        });
    }

protected:
    View build() override;

private:
    QString details(const Sale& sale) const;
    Task<> print();
    const QString m_saleId;
};

View SaleDoneDialog::build() {
    const Sale* sale = store().sales().find(m_saleId);
    if (!sale) return {};
    const auto centered = [](const QString& text, const Type& type, QColor ink = color::text) {
        return Text{.text = text, .type = type, .color = ink, .textAlign = Qt::AlignHCenter};
    };
    const AppSettings& settings = store().settings();
    const double amount = sale->amountPaid(settings), change = CashTaken{amount, sale->tendered}.change();
    const auto back = [&] {
        return centered(tr("Change to give: {amount}", {{"amount", fmtMoney(change)}}), type::headline.bold(), color::good);
    };
    const TextValues values{{"amount", fmtMoney(qAbs(amount))}, {"method", settings.methodLabel(sale->method)}};
    const QString paid = isOwed(-amount) ? tr("Give back {amount} ({method}).", values) : tr("Paid · {amount}", values);
    return DialogFrame{{},
                       Column{{Icon{"check_circle", 56, color::good}.align(Qt::AlignHCenter), centered(paid, type::title),
                               when(isOwed(change), back), centered(details(*sale), type::body, color::dim)},
                              10},
                       {TextButton{tr("Share"), [this] { return shareSaleReceipt(this, m_saleId); }},
                        OutlinedButton{tr("Print receipt"), [this] { return print(); }, "print"},
                        Button{tr("Done"), [this] { close(); }}.key("done")},
                       400}
        .name(paid);
}

/// The next Enter means "Done", not another receipt.
Task<> SaleDoneDialog::print() {
    const Alive here(this);
    co_await printSaleReceipt(this, m_saleId);
    if (here) focusIn("done");
}

/// The number, and how it was paid.
QString SaleDoneDialog::details(const Sale& sale) const {
    return sale.method.isEmpty() ? sale.number : sale.number + " · " + store().settings().methodLabel(sale.method);
}

}  // namespace

Task<> showSaleDone(Caller from, QString saleId) { co_await showDialog<SaleDoneDialog>(from, saleId); }

}  // namespace ui
