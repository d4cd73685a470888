#include "ui/counter/parts.h"

#include "models/format.h"
#include "ui/shared/shop.h"
#include "ui/shared/staff_lock.h"

namespace ui {

View titledPanel(const QString& title, View trailing, Views content, int gap) {
    const View body = Column{{SectionTitle{title, std::move(trailing)}, Column{std::move(content), gap}.shrink()}, 0};
    return Column{{Panel{body}.shrink()}};  // no higher than its content, whatever stands beside it
}

View methodPicker(const QString& method, const QStringList& methods, Handler<QString> onChanged) {
    Options<QString> options;
    for (const QString& each : methods) options.emplace_back(each, store().settings().methodName(each));
    return Picker<QString>{::tr("Paid by"), method, options, std::move(onChanged)};
}

View cashDifference(double counted, double expected, const CountTexts& texts) {
    const double difference = counted - expected;
    if (qAbs(difference) < 0.005) return Text{::tr(texts.right), type::small, color::dim};
    return Text{::tr(difference > 0 ? texts.over : texts.missing, {{"amount", fmtMoney(qAbs(difference))}}), type::small,
                color::warn};
}

bool maySell(QWidget* from, const LineItem& line) {
    const std::optional<Permission> right = store().rightToSell(line);
    return !right || allowed(from, *right);
}

}  // namespace ui
