#include "ui/shared/invoice_address.h"

#include "ui/shared/shop.h"

namespace ui {

Task<bool> askForAddress(Caller from, QString customerId) {
    const auto lacksAddress = [&] {
        const Customer* customer = store().customer(customerId);
        return customer && customer->kind == CustomerKind::business && customer->address.trimmed().isEmpty();
    };
    if (!lacksAddress()) co_return true;
    const TextQuestion question{
        .title = ::tr("The invoice needs the address of {name}", {{"name", store().customer(customerId)->name}}),
        .label = ::tr("Address"),
        .lines = 2};
    const std::optional<QString> typed = co_await promptText(from, question);
    if (!typed) co_return false;
    if (lacksAddress()) {
        Customer customer = *store().customer(customerId);
        customer.address = typed->trimmed();
        store().upsertCustomer(customer);
    }
    co_return true;
}

}  // namespace ui
