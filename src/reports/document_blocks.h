#pragma once
#include "l10n/l10n.h"
#include "models/customer.h"
#include "models/device.h"
#include "models/job.h"
#include "reports/page/picture.h"
#include "reports/page/table.h"
#include "reports/pdf_kit.h"

/// The blocks that the documents around a repair have in common.
namespace blocks {

page::Block heading(const QString& title);
/// A heading and what belongs to it; neither when there is nothing to show.
page::Block section(const QString& title, const page::Block& content);
page::Block textSection(const QString& title, const QString& text);

/// Columns of equal width. A blank one keeps its place.
page::Row columns(const page::Blocks& blocks, double gap = 10);
/// A panel with a small title.
page::Block box(const QString& title, const page::Blocks& content);
/// A label and its value; nothing for a blank value.
page::Block kv(const QString& key, const QString& value);
page::Block customerBox(const Customer* customer, const AppSettings& settings, const QString& title = tr("Customer"));
page::Block deviceBox(const Device* device);

/// "S/N …"; nothing for a device or part without a serial number.
QString serialText(const QString& serial);
/// With what the lines come to below them.
page::Block lineTable(const QList<LineItem>& lines, const page::Block& total);
page::Block sumRow(const QString& label, const QString& value, const page::TextStyle& style = {});
/// Sums at the right edge, below the amounts of a table.
page::Block sums(const page::Blocks& rows, double width = 230);
/// What the job's lines come to, with the tax, at the right edge.
page::Block totals(const Job& job, const AppSettings& settings);
/// The job's line table with its totals.
page::Block lines(const Job& job, const AppSettings& settings);
/// What printed lines lack to their sum, as a row; mostly nothing.
page::Block lineRounding(double rounding);

QString warrantyText(int days);
/// The warranty of a repair, if it has one, and the shop's terms, which may be longer than a page. Without `warrantyDays` the
/// periods stand elsewhere in the document.
page::Block warrantyAndTerms(const AppSettings& settings, std::optional<int> warrantyDays, bool onInvoice = false);

/// A picture of the records; a null image when there is none that can be read.
QImage media(const DocumentShop& shop, const QString& name, QSizeF frame);
/// What somebody signed, without the empty rest of the pad: on a large screen that is most of it.
QImage handwriting(const DocumentShop& shop, const QString& name);
/// A line to sign on. Without a picture it is signed by hand.
page::Block signature(const QString& caption, const QImage& picture = {}, std::optional<DateTime> at = {});
/// The line alone, where the room above it is given otherwise.
page::Block signatureLine(const QString& caption);
/// A ticked box and its text.
page::Block tick(const QString& text);

}  // namespace blocks
