#include "ui/pages.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/search_picker.h"

namespace ui {
namespace {

class CustomerPicker : public SearchPicker {
public:
    explicit CustomerPicker(QString title)
        : SearchPicker({.title = title.isEmpty() ? tr("Customer") : title, .hint = tr("Name, phone or email"), .height = 420}) {}

protected:
    QStringList found(const QString& query) override {
        constexpr int mostShown = 60;
        QStringList ids;
        for (const Customer* customer : m_customers.findOrList(query, mostShown)) ids << customer->id;
        return ids;
    }
    bool isSure(const QString& query) override { return !m_customers.findOrList(query, 1, Spelling::AsTyped).isEmpty(); }
    View row(const QString& id) override {
        const Customer* customer = store().customer(id);
        return customer ? customerRow(*customer, {}, [this, id] { finish(id); }) : Column{};
    }
    View otherWay() override { return TextButton{tr("New customer"), [this] { addCustomer(); }, "add"}; }

private:
    CustomerFinder m_customers;

    Flow addCustomer() {
        const std::optional<QString> saved = co_await showCustomerDialog(this);
        if (saved) finish(*saved);
    }
};

}  // namespace

Task<std::optional<QString>> pickCustomer(Caller from, QString title) { return showDialog<CustomerPicker>(from, title); }

}  // namespace ui
