#include "ui/shared/cash_field.h"

#include "models/format.h"
#include "ui/shared/shop.h"

namespace ui {

double typedAmount(const TextValue& field) { return store().payable(parseNum(field.text())); }

CashTaken cashTaken(const TextValue& received, double due) {
    if (received.isBlank()) return {.due = due};
    return {due, typedAmount(received)};
}

View cashField(TextValue* received, double due, const QString& label, Action onSubmit) {
    const CashTaken cash = cashTaken(*received, due);
    const auto change = [&] {
        return cash.isShort()
                   ? Text{::tr("{amount} short", {{"amount", fmtMoney(-cash.change())}}), type::title.bold(), color::error}
                   : Text{::tr("Change: {amount}", {{"amount", fmtMoney(cash.change())}}), type::title.bold(), color::good};
    };
    return Column{
        {Field{.value = received, .label = label, .input = Input::Number, .onSubmit = std::move(onSubmit), .isLast = true},
         when(cash.received.has_value(), change)}};
}

}  // namespace ui
