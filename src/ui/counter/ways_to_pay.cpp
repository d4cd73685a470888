#include <QFontMetrics>

#include "models/format.h"
#include "ui/counter/counter.h"
#include "ui/counter/panels.h"
#include "ui/shared/cash_field.h"
#include "ui/shared/common.h"
#include "ui/shared/figure_tile.h"

namespace ui {
namespace {

/// The ways to pay are one stop for Tab.
struct PayButton {
    ButtonOf<ButtonLook::Filled> first;
    ButtonOf<ButtonLook::Outlined> other;
    bool isFirst;
    using Widget = ButtonWidget;
    void update(ButtonWidget& w) const {
        w.inGroup = true;
        isFirst ? first.update(w) : other.update(w);
    }
    UI_MODIFIERS
};

}  // namespace

WaysToPay::WaysToPay(std::shared_ptr<Till> till, bool isBar) : m_till(std::move(till)), m_isBar(isBar) {
    followSize(Qt::Horizontal | Qt::Vertical);
    connect(m_till.get(), &Till::changed, this, &Screen::rebuild);
    connect(m_till.get(), &Till::paymentWanted, this, [this] { focusIn("payment"); });
}

View WaysToPay::build() {
    const bool isEmpty = m_till->isEmpty();
    if (isEmpty && m_isBar) return {};
    const QStringList methods = moneyMethods();
    const auto cash = std::ranges::find_if(methods, [](const QString& method) { return store().isCashMethod(method); });
    const QString prompt = isEmpty ? tr("Add something, then tap how they pay.") : tr("Tap how they pay:");
    const auto received = [&] {
        return cashField(&m_till->received, m_till->cash().due, tr("Cash received (optional)"),
                         [this, method = *cash] { return pay(method); });
    };
    const auto total = [&] { return Text{fmtMoney(m_till->totals().gross), type::headline.bold()}; };
    const View taken = when(!isEmpty && cash != methods.end(), received);
    const View payment = Column{{isLow() ? View(Row{{total(), View(taken).expand()}, 16}) : taken,
                                 when(!m_isBar && m_till->received.isBlank(), [&] { return dim(prompt); }), this->methods()},
                                12}
                             .key("payment");
    const int side = pagePadding(this).left();
    return m_isBar ? Bar{payment, false, {side, 13, side, 12}} : payment;
}

/// Little of the sale would be seen above the bar, which therefore tells the total once, not on each button.
bool WaysToPay::isLow() const { return m_isBar && window()->height() < 480 * textScale(); }

View WaysToPay::methods() {
    QFont smallest = fontOf(type::label);  // that a button sets its label in before it cuts it off
    smallest.setPixelSize(smallest.pixelSize() * 4 / 5);
    const QFontMetrics metrics(smallest);
    constexpr int gap = 12;
    const QString total = fmtMoney(m_till->totals().gross);
    const QStringList methods = moneyMethods();
    QStringList labels;
    const int half = (width() - gap) / 2;
    int widest = 0;
    const auto name = [&](bool withTotal) {
        labels.clear();
        widest = qMin(150, half);
        for (const QString& method : methods) {
            const QString amount = m_till->isEmpty() ? QString() : fmtMoney(m_till->due(method));
            const bool tells = !amount.isEmpty() && (withTotal || amount != total);
            labels << store().settings().methodLabel(method) + (tells ? "  " + amount : QString());
            widest = qMax(widest, metrics.horizontalAdvance(labels.last()) + 24);
        }
    };
    name(!isLow());
    // One below the other they would push out what is bought; the total stands above them.
    if (widest > half) name(false);
    Views buttons;
    for (qsizetype i = 0; i < methods.size(); ++i) {
        const Action choose = m_till->isEmpty() ? Action() : Action([this, method = methods[i]] { return pay(method); });
        buttons.push_back(PayButton{{labels[i], choose}, {labels[i], choose}, i == 0}.fill().height(56).key(methods[i]));
    }
    const auto columns = [widest, count = int(methods.size())](int width) {
        return evenColumns(count, (width + gap) / (widest + gap));
    };
    return ResponsiveGrid{.children = std::move(buttons), .spacing = gap, .columns = columns};
}

Task<> WaysToPay::pay(QString method) {
    m_till->choose(method);
    if (store().isCashMethod(method) && m_till->cash().isShort()) {
        snack(this, tr("The cash received is less than the total."));
        co_return;
    }
    if (!m_till->isEmpty()) co_await showSaleDone(this, m_till->sell());
}

}  // namespace ui
