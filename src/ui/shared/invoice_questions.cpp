#include "ui/shared/invoice_questions.h"

#include "rules/payment_details.h"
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

Task<bool> askHowToBePaid(Caller from) {
    if (saysHowToPay(store().settings())) co_return true;
    const QString trouble = ::tr("The invoice doesn't say yet how to pay it");
    if (!store().can(Permission::prices)) {  // who may not change settings
        snack(from, trouble);
        co_return true;
    }
    const TextQuestion question{.title = trouble,
                                .label = ::tr("Bank details"),
                                .lines = 3,
                                .help = ::tr("Printed on every invoice. You can change them in Settings, under Money.")};
    const std::optional<QString> typed = co_await promptText(from, question);
    if (!typed) co_return false;
    if (!typed->trimmed().isEmpty())
        store().changeSettings([&](AppSettings& settings) { settings.paymentInfo = typed->trimmed(); });
    co_return true;
}

}  // namespace ui
