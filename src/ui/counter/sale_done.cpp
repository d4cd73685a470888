#include "models/format.h"
#include "models/money.h"
#include "ui/counter/counter.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

class SaleDoneDialog : public ShopScreen {
public:
    explicit SaleDoneDialog(QString saleId) : m_saleId(std::move(saleId)) { focusIn("done"); }

protected:
    View build() override;

private:
    QString details(const Sale& sale) const;
    const QString m_saleId;
};

View SaleDoneDialog::build() {
    const Sale* sale = store().sales().find(m_saleId);
    if (!sale) return {};
    const auto centered = [](const QString& text, const Type& type, QColor ink = color::text) {
        return Text{.text = text, .type = type, .color = ink, .textAlign = Qt::AlignHCenter};
    };
    const QString paid = tr("Paid · {amount}", {{"amount", fmtMoney(store().payable(sale->amountPaid()))}});
    return DialogFrame{{},
                       Column{{Icon{"check_circle", 56, color::good}.align(Qt::AlignHCenter), centered(paid, type::title),
                               centered(details(*sale), type::body, color::dim)},
                              10},
                       {TextButton{tr("Share"), [this] { return shareSaleReceipt(this, m_saleId); }},
                        OutlinedButton{tr("Print receipt"), [this] { return printSaleReceipt(this, m_saleId); }, "print"},
                        Button{tr("Done"), [this] { close(); }}.key("done")},
                       400}
        .name(paid);
}

/// The number, how it was paid, and the change to give.
QString SaleDoneDialog::details(const Sale& sale) const {
    QString details = sale.number;
    if (!sale.method.isEmpty()) details += " · " + store().settings().methodLabel(sale.method);
    const double change = store().payable(sale.tendered.value_or(0)) - store().payable(sale.amountPaid());
    if (isOwed(change)) details += '\n' + tr("Change to give: {amount}", {{"amount", fmtMoney(change)}});
    return details;
}

}  // namespace

Task<> showSaleDone(QWidget* from, QString saleId) { co_await showDialog<SaleDoneDialog>(from, saleId); }

}  // namespace ui
