#include "reports/page/text.h"

#include <QTextLayout>

#include "reports/page/fonts.h"
#include "reports/page/laid.h"
#include "util/numbers.h"
#include "util/reading_order.h"

namespace page {
namespace {

/// Fewer lines of a broken paragraph than this look lost on a page.
constexpr int kLeastLines = 2;

QTextCharFormat formatFor(const TextStyle& style) {
    QTextCharFormat format;
    format.setFont(fontFor(style));
    format.setForeground(style.color);
    if (!style.link.isEmpty()) {
        format.setAnchor(true);
        format.setAnchorHref(style.link);
    }
    return format;
}

Qt::Alignment alignment(Align align) {
    if (align == Align::Center) return Qt::AlignHCenter;
    return align == Align::Right ? Qt::AlignRight | Qt::AlignAbsolute : Qt::AlignLeft | Qt::AlignAbsolute;
}

/// For a line that ends within "149 €", "S/N" or a mail address. They stay whole as long as the line has a blank to end at; an
/// address that is too long for a line goes on after its "@". 0: it ends well.
int betterLength(const QString& text, const QTextLine& line) {
    const int start = line.textStart(), end = start + line.textLength();
    if (end < text.size() && isBeforeUnit(text, end - 1)) return std::max(0, int(text.lastIndexOf(u' ', end - 2)) + 1 - start);
    if (end == text.size() || text[end - 1].isSpace()) return 0;
    const qsizetype blank = text.lastIndexOf(u' ', end - 1), at = text.lastIndexOf(u'@', end - 1);
    if (text[end - 1] != u'/' && at < blank) return 0;
    return std::max(0, int(blank > start ? blank : at) + 1 - start);
}

/// Some lines of a paragraph that has been broken into lines.
class TextLaid : public Laid {
public:
    TextLaid(std::shared_ptr<const QTextLayout> layout, int first, int end)
        : Laid((bottom(*layout, end) - bottom(*layout, first)) / kTextUnits),
          m_layout(std::move(layout)),
          m_first(first),
          m_end(end) {}

    void paint(QPainter& painter, QPointF at) const override {
        painter.save();
        painter.translate(at);
        painter.scale(1 / kTextUnits, 1 / kTextUnits);
        const QPointF origin(0, -bottom(*m_layout, m_first));
        for (int i = m_first; i < m_end; ++i) m_layout->lineAt(i).draw(&painter, origin);
        painter.restore();
    }

    Split split(double room, bool must) const override {
        int cut = m_first;
        while (cut < m_end && bottom(*m_layout, cut + 1) - bottom(*m_layout, m_first) <= (room + kTolerance) * kTextUnits) ++cut;
        if (cut == m_end) return {shared_from_this(), nullptr};
        if (!must) {
            cut = std::min(cut, m_end - kLeastLines);
            if (cut < m_first + kLeastLines) return {};
        }
        cut = std::max(cut, m_first + 1);
        return {std::make_shared<TextLaid>(m_layout, m_first, cut),
                cut < m_end ? std::make_shared<TextLaid>(m_layout, cut, m_end) : nullptr};
    }

private:
    /// Where the line before this one ends.
    static double bottom(const QTextLayout& layout, int line) {
        return line == 0 ? 0 : layout.lineAt(line - 1).y() + layout.lineAt(line - 1).height();
    }

    std::shared_ptr<const QTextLayout> m_layout;
    int m_first, m_end;
};

class TextNode : public Node {
public:
    explicit TextNode(const QList<Run>& runs) {
        if (!runs.isEmpty()) m_paragraph = runs.first().style;
        for (const Run& run : runs) {
            const QString text = printable(run.text);
            m_formats.append({int(m_text.size()), int(text.size()), formatFor(run.style)});
            m_text += text;
        }
    }

    LaidPtr lay(double width) const override {
        std::shared_ptr<const QTextLayout> layout = breakLines(m_text, width);
        for (int end = int(m_text.size()); tooLong(*layout) && end > 0;) {
            const QTextLine last = layout->lineAt(m_paragraph.maxLines - 1);
            end = std::min(layout->previousCursorPosition(end), last.textStart() + last.textLength());
            layout = breakLines(m_text.left(end).trimmed() + u'…', width);
        }
        const int lines = layout->lineCount();
        return std::make_shared<TextLaid>(std::move(layout), 0, lines);
    }

    double naturalWidth() const override {
        const auto layout = breakLines(m_text, 1e5);
        double widest = 0;
        for (int i = 0; i < layout->lineCount(); ++i) widest = std::max(widest, layout->lineAt(i).naturalTextWidth());
        return (std::ceil(widest) + 1) / kTextUnits;
    }

private:
    bool tooLong(const QTextLayout& layout) const {
        return m_paragraph.maxLines > 0 && layout.lineCount() > m_paragraph.maxLines;
    }

    std::shared_ptr<const QTextLayout> breakLines(const QString& text, double width) const {
        auto layout = std::make_shared<QTextLayout>(text, fontFor(m_paragraph));
        QTextOption option(alignment(m_paragraph.align));
        // A single line is cut where it ends, not at the word before.
        option.setWrapMode(m_paragraph.maxLines == 1 ? QTextOption::WrapAnywhere : QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout->setTextOption(option);
        layout->setFormats(m_formats);
        layout->beginLayout();
        double y = 0;
        for (QTextLine line = layout->createLine(); line.isValid(); line = layout->createLine()) {
            line.setLineWidth(width * kTextUnits);
            if (const int length = betterLength(text, line); length > 0) line.setNumColumns(length, width * kTextUnits);
            line.setPosition({0, y});
            y += line.height();
        }
        layout->endLayout();
        return layout;
    }

    QString m_text;
    QList<QTextLayout::FormatRange> m_formats;
    TextStyle m_paragraph;
};

}  // namespace

QString printable(QString text) {
    text.replace(u'→', "->").replace(u'✓', "OK").replace(u'฿', "THB").replace("\r\n", "\n");
    for (QChar& c : text) {
        if (c == u'\n' || c == u'\r' || c == QChar::ParagraphSeparator)
            c = QChar::LineSeparator;
        else if (c.category() == QChar::Other_Control)
            c = u' ';
    }
    return inReadingOrder(text);
}

Text::Text(const QString& text, const TextStyle& style) : Text(QList<Run>{{text, style}}) {}
Text::Text(const QList<Run>& runs) : Block(std::make_shared<TextNode>(runs)) {}

}  // namespace page
