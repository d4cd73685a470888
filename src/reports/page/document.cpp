/*
 * Turns sections into finished pages and puts these on a painter, an image or a PDF. A section is
 * measured for the paper's inner width, its body is cut according to the paper's flow, and each
 * page keeps its size with a function that returns the placed parts. Painting calls that function,
 * so an ordinary page hands out parts that are already measured, while a label is laid out anew.
 * Positions and sizes are in points, and each output sets the painter's scale before the common
 * paint method runs.
 */
#include "reports/page/document.h"

#include <QBuffer>
#include <QPageSize>
#include <QPdfWriter>
#include <QXmlStreamWriter>

namespace page {
namespace {

constexpr int kPdfUnitsPerPoint = 20;

// Ends because a split that must begin gives a top and a null rest once nothing is left. A null
// body gives no pages.
QList<LaidPtr> broken(const LaidPtr& body, double room) {
    QList<LaidPtr> pages;
    for (LaidPtr rest = body; rest;) {
        const Split cut = rest->height() <= room ? Split{rest, nullptr} : rest->split(room, true);
        pages.append(cut.top);
        rest = cut.rest;
    }
    return pages;
}

QList<LaidPtr> breakPages(const LaidPtr& body, const Paper& paper, double room) {
    if (paper.flow == Paper::Endless) return {body};
    if (paper.flow == Paper::OneLabel) return {shrunk(body, room)};
    return broken(body, room);
}

/// The writer knows no author of its own; XMP metadata does.
QByteArray authorMetadata(const QString& author) {
    const QString rdf = "http://www.w3.org/1999/02/22-rdf-syntax-ns#", dublinCore = "http://purl.org/dc/elements/1.1/";
    QByteArray bytes("<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d'?>\n");
    // A namespace declared before any element is written lands on the next one, here the root. The
    // writer also escapes the author's name, and ending the document closes all the elements still
    // open.
    QXmlStreamWriter xml(&bytes);
    xml.writeNamespace("adobe:ns:meta/", "x");
    xml.writeNamespace(rdf, "rdf");
    xml.writeNamespace(dublinCore, "dc");
    xml.writeStartElement("adobe:ns:meta/", "xmpmeta");
    xml.writeStartElement(rdf, "RDF");
    xml.writeStartElement(rdf, "Description");
    xml.writeAttribute(rdf, "about", "");
    xml.writeStartElement(dublinCore, "creator");
    xml.writeStartElement(rdf, "Seq");
    xml.writeTextElement(rdf, "li", author);
    xml.writeEndDocument();
    return bytes + "\n<?xpacket end='w'?>";
}

}  // namespace

Paper a4(const QMarginsF& margins) { return {.size = {mm(210), mm(297)}, .margins = margins}; }

void Document::add(const Section& section) { m_pages << pagesOf(section); }

void Document::addLabel(const Paper& paper, std::function<Section()> make) {
    // The page size is taken from the paper now, so counting pages never calls the maker. Only the
    // first page of what it makes is painted.
    m_pages.append({paper.size, [make] { return pagesOf(make()).first().parts(); }});
}

QList<Document::Page> Document::pagesOf(const Section& section) {
    const Paper& paper = section.paper;
    const double width = paper.innerWidth(), left = paper.margins.left(), top = paper.margins.top();
    const auto footer = [&](PageNumber number) { return section.footer ? section.footer(number) : Block(); };

    const LaidPtr header = section.header.lay(width);
    // The count is known only once the pages are broken: keep room for a long one.
    const double footerHeight = footer({999, 999}).lay(width)->height();
    const double edges = header->height() + footerHeight;
    const QList<LaidPtr> bodies = breakPages(section.body.lay(width), paper, paper.innerHeight() - edges);

    QList<Page> pages;
    for (int i = 0; i < bodies.size(); ++i) {
        QSizeF size = paper.size;
        // A body of 300 with a header of 40, a footer of 20 and margins of 10 above and below
        // gives a page 380 high.
        if (paper.flow == Paper::Endless) size.setHeight(bodies[i]->height() + edges + top + paper.margins.bottom());
        const LaidPtr foot = footer({i + 1, int(bodies.size())}).lay(width);
        // Placed by its real height, not the reserved one, so that a lower footer still ends at
        // the bottom margin.
        const double footTop = size.height() - paper.margins.bottom() - foot->height();
        const QList<Placed> parts{{header, {left, top}}, {bodies[i], {left, top + header->height()}}, {foot, {left, footTop}}};
        pages.append({size, [parts] { return parts; }});
    }
    return pages;
}

Document Document::onSheets(double height) const {
    constexpr double rounding = 2;  // of paper sizes: no reason for one more sheet
    Document cut(m_info);
    for (const Page& page : m_pages) {
        if (page.size.height() <= height + rounding) {
            cut.m_pages << page;
            continue;
        }
        for (const Placed& part : page.parts()) {
            if (part.laid->height() == 0) continue;  // a roll has neither header nor footer
            // The space above the part is kept below it as well. On sheets of 800, a part at 10 is
            // broken to a room of 780, and a last piece of 200 gives a sheet of only 220.
            const double edges = 2 * part.at.y();
            for (const LaidPtr& piece : broken(part.laid, height - edges))
                cut.m_pages.append({{page.size.width(), piece->height() + edges}, [at = part.at, piece] {
                                        return QList<Placed>{{piece, at}};
                                    }});
        }
    }
    return cut;
}

void Document::paint(int page, QPainter& painter) const {
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    for (const Placed& part : m_pages[page].parts()) part.laid->paint(painter, part.at);
}

QImage Document::toImage(int page, double dpi) const {
    const double scale = dpi / 72;
    QImage image((pageSize(page) * scale).toSize(), QImage::Format_RGB32);
    // A new image holds undefined pixels, and the pages paint no ground of their own.
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.scale(scale, scale);
    paint(page, painter);
    return image;
}

QByteArray Document::toPdf() const {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QPdfWriter writer(&buffer);
    writer.setTitle(m_info.title);
    writer.setCreator("Tinkerloft Technician Console");
    if (!m_info.author.isEmpty()) writer.setDocumentXmpMetadata(authorMetadata(m_info.author));
    writer.setResolution(72 * kPdfUnitsPerPoint);
    writer.setPageMargins({});

    QPainter painter;
    for (int page = 0; page < pageCount(); ++page) {
        // The size must be set before the page starts: before the painter begins for the first
        // one, before newPage for the others. An exact match keeps Qt from taking a similar
        // standard size instead.
        writer.setPageSize(QPageSize(pageSize(page), QPageSize::Point, {}, QPageSize::ExactMatch));
        if (page == 0) {
            painter.begin(&writer);
            // Needed once only, since the painter keeps its scale over new pages. At 1440 units to
            // the inch, 20 of them make one point.
            painter.scale(kPdfUnitsPerPoint, kPdfUnitsPerPoint);
        } else {
            writer.newPage();
        }
        paint(page, painter);
    }
    painter.end();
    return buffer.data();
}

}  // namespace page
