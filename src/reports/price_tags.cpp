#include <algorithm>

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/stock.h"
#include "reports/page/picture.h"
#include "reports/page/text.h"
#include "reports/papers.h"
#include "reports/sale_documents.h"
#include "store/app_store.h"

using namespace page;

namespace {

/// Label printers set eight dots a millimetre: bars that are whole dots wide come out even. Of one dot
/// alone they are too fine for many scanners.
constexpr double kDot = mm(0.125);
constexpr int kLeastDots = 2;

QString codeOf(const PriceItem& item) {
    const QString barcode = item.barcode.trimmed();
    return barcode.isEmpty() ? item.sku.trimmed() : barcode;
}

Block barsOf(const QString& code, double height) {
    // Only a whole EAN: to one of 12 digits the bars would add another, and of one that begins with 0
    // many scanners read 12 digits. No item has such a code.
    const Block ean = when(code.size() == 13 && code[0] != u'0', Barcode(code, height, Barcode::Ean13));
    return ean.isNothing() ? Barcode(code, height) : ean;
}

/// The price, and beside it the code by which the scanner finds the item; a long code gets a line of its own.
Block foot(const PriceItem& item, double width, double scale) {
    constexpr double gap = 6;
    const Text price(fmtUnitPrice(item.price), {.size = 12 * scale, .bold = true});
    const QString code = codeOf(item);
    if (code.isEmpty()) return price.atRight();

    const Block bars = barsOf(code, 16 * scale);
    const double modules = std::max(1.0, bars.naturalWidth()), beside = width - price.naturalWidth() - gap;
    const auto dotsIn = [&](double room) { return int(room / modules / kDot); };
    const bool fits = bars.isNothing() || dotsIn(beside) >= kLeastDots;
    const double room = fits ? beside : width;
    const double barsWidth = dotsIn(room) >= kLeastDots ? dotsIn(room) * kDot * modules : room;
    const Block label = Column{bars, Text(code, {.size = 4.5 * scale, .align = Align::Center, .maxLines = 1})}.wide(
        bars.isNothing() ? room : barsWidth);
    if (fits) return Row{Row{label}.stretch(), price}.gap(gap).bottom();
    return Column{price.atRight(), label};
}

Section tag(const PriceItem& item, LabelSize size) {
    const Paper paper = labelPaper(size);
    const double scale = labelScale(size);
    const Block texts = Column{
        Text(item.name, {.size = 7.5 * scale, .bold = true, .maxLines = 2}),
        when(!item.location.isEmpty(), Text(item.location, {.size = 5.5 * scale, .color = color::muted})),
    };
    const Block bottom = foot(item, paper.innerWidth(), scale);

    const auto heightOf = [&](const Block& block) { return block.lay(paper.innerWidth())->height(); };
    const double free = paper.innerHeight() - heightOf(texts) - heightOf(bottom);
    return {.paper = paper, .body = Column{texts, Space(std::max(0.0, free)), bottom}};
}

}  // namespace

FinishedDocument priceTags(const AppStore& store, const QList<PriceItem>& items) {
    const auto settings = std::make_shared<const AppSettings>(store.settings());
    const Paper paper = labelPaper(settings->labelSize);
    Document document({.title = tr("Price tags")});
    for (const PriceItem& item : items)
        document.addLabel(paper, [item, settings] {
            const Fmt::Scope formats(*settings);
            return tag(item, settings->labelSize);
        });
    return {.pages = document, .fileName = documentFileName(tr("Price tags")), .paper = paper};
}
