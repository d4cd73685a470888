#pragma once
#include <QImage>
#include <functional>

#include "reports/page/block.h"

namespace page {

struct Paper {
    QSizeF size;
    QMarginsF margins;
    enum Flow {
        Pages,     ///< as many as the content needs
        Endless,   ///< one page that grows with its content, as on a roll
        OneLabel,  ///< one page; a content that is too high is painted smaller
    } flow = Pages;

    double innerWidth() const { return size.width() - margins.left() - margins.right(); }
    double innerHeight() const { return size.height() - margins.top() - margins.bottom(); }
    bool operator==(const Paper&) const = default;
};

Paper a4(const QMarginsF& margins);

struct PageNumber {
    int page = 1, pages = 1;
};

/// What runs over the pages of one kind of paper.
struct Section {
    Paper paper;
    Block header = {};  ///< at the head of every page
    Block body;
    std::function<Block(PageNumber)> footer = {};  ///< at the foot of every page, also of a label
};

struct Info {
    QString title, author = {};
};

/// A document broken into pages, to be painted on anything or written as PDF.
class Document {
public:
    explicit Document(const Info& info) : m_info(info) {}
    Document(const Info& info, const Section& section) : Document(info) { add(section); }
    void add(const Section& section);
    /// A label that is laid out each time it is painted: of thousands, few are seen.
    void addLabel(const Paper& paper, std::function<Section()> make);

    int pageCount() const { return int(m_pages.size()); }
    QSizeF pageSize(int page) const { return m_pages[page].size; }
    /// One unit of the painter is one point, whatever it paints on.
    void paint(int page, QPainter& painter) const;
    QImage toImage(int page, double dpi) const;
    QByteArray toPdf() const;
    /// The same on sheets of this height: a longer page, as of a receipt, goes on over several of them.
    Document onSheets(double height) const;

private:
    struct Placed {
        LaidPtr laid;
        QPointF at;
    };
    struct Page {
        QSizeF size;
        std::function<QList<Placed>()> parts;
    };
    static QList<Page> pagesOf(const Section& section);

    Info m_info;
    QList<Page> m_pages;
};

}  // namespace page
