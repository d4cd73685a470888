#include "ui/counter/panels.h"
#include "ui/pages.h"
#include "ui/shared/customers_and_devices.h"

namespace ui {
namespace {

class CustomerPicker : public ShopScreenOf<ScreenWith<QString>> {
public:
    explicit CustomerPicker(QString title) : m_title(title.isEmpty() ? tr("Customer") : title) {
        connect(&m_query, &TextValue::changed, this, &Screen::rebuild);
        shortcut(Qt::Key_Down, [this] { enterList(); });  // from row to row they go by themselves
    }

protected:
    View build() override {
        const auto row = [this](const Customer* customer) {
            return customerRow(*customer, {}, [this, id = customer->id] { finish(id); });
        };
        return DialogFrame{
            m_title,
            Column{{Field{.value = &m_query,
                          .label = {},
                          .hint = tr("Name, phone or email"),
                          .icon = "search",
                          .onSubmit = [this] { takeOnlyMatch(); },
                          .autofocus = true},
                    Scroll{Column{each(found(), row), 2}}.expand()},
                   12}
                .height(qBound(200, window()->height() - 240, 420)),
            {TextButton{tr("New customer"), [this] { addCustomer(); }, "add"}, TextButton{tr("Cancel"), [this] { close(); }}},
            440};
    }

private:
    QList<const Customer*> found() const {
        constexpr int mostShown = 60;
        return m_query.isBlank() ? store().customersSorted().mid(0, mostShown) : matchCustomers(m_query.text(), mostShown);
    }
    void takeOnlyMatch() {
        const QList<const Customer*> matches = found();
        if (matches.size() == 1) finish(matches.first()->id);
    }
    void enterList() {
        if (QWidget* row = nextTabStop(this, window()->focusWidget(), true)) row->setFocus(Qt::TabFocusReason), ui::reveal(row);
    }
    Flow addCustomer() {
        const Alive here(this);
        const std::optional<QString> saved = co_await showCustomerDialog(this);
        if (saved && here) finish(*saved);
    }

    const QString m_title;
    TextValue m_query;
};

}  // namespace

Task<std::optional<QString>> pickCustomer(QWidget* from, QString title) { return showDialog<CustomerPicker>(from, title); }

Flow BasketPanel::pickCustomer() {
    const Alive here(this);
    const std::optional<QString> customerId = co_await ui::pickCustomer(this);
    if (customerId && here) m_till->setCustomer(*customerId);
}

}  // namespace ui
