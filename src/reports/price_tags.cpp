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

/// The code by which the scanner finds the item, in bars with the characters below.
Block barcodeOf(const PriceItem& item, double scale) {
    const QString barcode = item.barcode.trimmed(), code = barcode.isEmpty() ? item.sku.trimmed() : barcode;
    if (code.isEmpty()) return Space(0);
    // Only a whole EAN: to one of 12 digits the bars would add another, and no item has that code.
    const Block ean = when(code.size() == 13, Barcode(code, 16 * scale, Barcode::Ean13));
    return Column{ean.isNothing() ? Barcode(code, 16 * scale) : ean,
                  Text(code, {.size = 4.5 * scale, .align = Align::Center, .maxLines = 1})};
}

Section tag(const PriceItem& item, LabelSize size) {
    const Paper paper = labelPaper(size);
    const double scale = labelScale(size);
    const Block texts = Column{
        Text(item.name, {.size = 7.5 * scale, .bold = true, .maxLines = 2}),
        when(!item.location.isEmpty(), Text(item.location, {.size = 5.5 * scale, .color = color::muted})),
    };
    const Text price(fmtMoney(item.price), {.size = 12 * scale, .bold = true});
    const Block foot = Row{barcodeOf(item, scale).stretch(), price}.gap(6).bottom();

    const auto heightOf = [&](const Block& block) { return block.lay(paper.innerWidth())->height(); };
    const double free = paper.innerHeight() - heightOf(texts) - heightOf(foot);
    return {.paper = paper, .body = Column{texts, Space(std::max(0.0, free)), foot}};
}

}  // namespace

FinishedDocument priceTags(const AppStore& store, const QList<PriceItem>& items) {
    const AppSettings& settings = store.settings();
    const Fmt::Scope formats(settings);
    Document document({.title = tr("Price tags")});
    for (const PriceItem& item : items) document.add(tag(item, settings.labelSize));
    return {.pdf = document.toPdf(), .fileName = "Price-tags.pdf", .paper = labelPaper(settings.labelSize)};
}
