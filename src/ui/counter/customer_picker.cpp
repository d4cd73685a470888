#include "ui/counter/panels.h"
#include "ui/customers/customer_dialog.h"
#include "ui/shared/customers_and_devices.h"

namespace ui {
namespace {

class CustomerPicker : public ShopScreenOf<ScreenWith<QString>> {
public:
    CustomerPicker() {
        connect(&m_query, &TextValue::changed, this, &Screen::rebuild);
        shortcut(Qt::Key_Down, [this] { enterList(); });  // from row to row they go by themselves
    }

protected:
    View build() override {
        constexpr int mostShown = 60;
        const QList<const Customer*> found =
            m_query.isBlank() ? store().customersSorted().mid(0, mostShown) : matchCustomers(m_query.text(), mostShown);
        const auto row = [this](const Customer* customer) {
            return customerRow(*customer, {}, [this, id = customer->id] { finish(id); });
        };
        return DialogFrame{tr("Customer"),
                           Column{{Field{.value = &m_query,
                                         .label = {},
                                         .hint = tr("Name, phone or email"),
                                         .icon = "search",
                                         .autofocus = true},
                                   Scroll{Column{each(found, row), 2}}.expand()},
                                  12}
                               .height(420),
                           {TextButton{tr("New customer"), [this] { addCustomer(); }, "add"},
                            TextButton{tr("Cancel"), [this] { close(); }}},
                           440};
    }

private:
    void enterList() {
        if (QWidget* row = nextTabStop(this, window()->focusWidget(), true))
            row->setFocus(Qt::TabFocusReason), ui::reveal(row);
    }
    Flow addCustomer() {
        const Alive here(this);
        const std::optional<QString> saved = co_await showCustomerDialog(this);
        if (saved && here) finish(*saved);
    }

    TextValue m_query;
};

}  // namespace

Flow BasketPanel::pickCustomer() {
    const Alive here(this);
    const std::optional<QString> customerId = co_await showDialog<CustomerPicker>(this);
    if (customerId && here) m_till->setCustomer(*customerId);
}

}  // namespace ui
