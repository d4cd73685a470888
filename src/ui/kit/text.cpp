#include "ui/kit/text.h"

#include <QApplication>
#include <QBuffer>
#include <QClipboard>
#include <QFontMetricsF>
#include <QImageReader>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "ui/kit/contrast.h"
#include "ui/kit/hyphens.h"
#include "ui/kit/paint.h"
#include "util/handwriting.h"
#include "util/numbers.h"
#include "util/reading_order.h"

namespace ui {

void Text::update(TextWidget& w) const { w.show(*this); }

TextWidget::TextWidget() {
    m_layout.setCacheEnabled(true);
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void TextWidget::show(const Text& text) {
    const bool sameSize = m_text.text == text.text && m_text.type == text.type && m_text.maxLines == text.maxLines &&
                          m_text.textAlign == text.textAlign;
    const bool isNew = m_natural < 0;
    m_text = text;
    setFocusPolicy(text.selectable ? Qt::ClickFocus : Qt::NoFocus);
    if (text.selectable)
        setCursor(Qt::IBeamCursor);
    else
        unsetCursor();
    setAttribute(Qt::WA_TransparentForMouseEvents, !text.selectable);
    setAccessibleName(text.text);
    if (!sameSize || isNew) {
        m_width = m_natural = -1;
        m_from = m_to = 0;
        updateGeometry();
    }
    update();
}

namespace {
constexpr QChar kFirmHyphen(0x2011), kJoiner(0x2060);  // no line ends at them; the joiner has no width
}  // namespace

QString withFirmJoints(QString text) {
    const auto isLetter = [&](qsizetype at) { return at >= 0 && at < text.size() && text[at].isLetter(); };
    for (qsizetype at = text.indexOf(u'-'); at >= 0; at = text.indexOf(u'-', at + 1)) {
        if (!isLetter(at - 1) || !isLetter(at + 1)) continue;
        const bool isShortBefore = !isLetter(at - 2) || !isLetter(at - 3), isShortBehind = !isLetter(at + 2) || !isLetter(at + 3);
        if (isShortBefore || isShortBehind) text[at] = kFirmHyphen;
    }
    for (qsizetype at = text.indexOf(u' '); at >= 0; at = text.indexOf(u' ', at + 1))
        if (isBeforeUnit(text, at)) text[at] = QChar::Nbsp;
    return text;
}

namespace {
/// Gives how many lines there are. Each stands in the middle of its height.
int breakLines(QTextLayout& layout, const QString& text, int width, double lineHeight) {
    const double above = (lineHeight - QFontMetricsF(layout.font()).height()) / 2;
    layout.setText(withFirmJoints(text));
    layout.beginLayout();
    int lines = 0;
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        line.setPosition({0, lines++ * lineHeight + above});
    }
    layout.endLayout();
    return lines;
}
}  // namespace

void TextWidget::layOut(int width) const {
    if (m_width == width) return;
    m_width = width;
    QTextOption option(m_text.textAlign);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    m_layout.setFont(fontOf(m_text.type));
    m_layout.setTextOption(option);

    QString text = m_text.text;
    // Of a long one only what could be seen: each letter takes a pixel.
    if (m_text.maxLines > 0) text.truncate((m_text.maxLines + 1) * qsizetype(width + 1));
    text.replace(QLatin1Char('\n'), QChar::LineSeparator);
    text.replace(QStringLiteral(":\\"), QStringLiteral(":") + kJoiner + u'\\');  // else a path breaks behind its drive
    text = inReadingOrder(text);
    int lines = breakLines(m_layout, text, width, lineHeight());
    m_isCut = m_text.maxLines > 0 && lines > m_text.maxLines;
    if (m_isCut) {
        const int start = m_layout.lineAt(m_text.maxLines - 1).textStart();
        QString rest = text.mid(start);
        rest.replace(QChar::LineSeparator, QLatin1Char(' '));
        // A line has a little less room than the metrics say: what just fits would lose its last word without a mark.
        const QFontMetricsF metrics(m_layout.font());
        for (int room = width; room >= 0 && lines > m_text.maxLines;) {
            const QString shortened = metrics.elidedText(rest, Qt::ElideRight, room);
            lines = breakLines(m_layout, text.left(start) + shortened, width, lineHeight());
            room = qMin(room, int(std::ceil(metrics.horizontalAdvance(shortened)))) - 1;  // to the next shorter text
        }
    }
    m_height = int(lineHeight() * qMax(1, m_text.maxLines > 0 ? qMin(lines, m_text.maxLines) : lines));
}

/// Measuring needs no layout as long as the text fits in its natural width.
void TextWidget::measure() const {
    if (m_natural >= 0) return;
    const QFontMetricsF metrics(fontOf(m_text.type));
    const QStringList paragraphs = m_text.text.split(QLatin1Char('\n'));
    double widest = 0;
    constexpr qsizetype widerThanAnyWindow = 2000;
    for (const QString& line : paragraphs) widest = qMax(widest, metrics.horizontalAdvance(line.left(widerThanAnyWindow)));
    m_natural = int(std::ceil(widest)) + 1;
    m_paragraphs = int(paragraphs.size());
    // The font's own lines are 1.21 times its size apart.
    m_lineHeight = int(std::ceil(metrics.height() * qMax(1.0, m_text.type.lineHeight / 1.21)));
}

int TextWidget::lineHeight() const {
    measure();
    return m_lineHeight;
}

QSize TextWidget::sizeHint() const {
    measure();
    return {m_natural, heightForWidth(m_natural)};
}

QSize TextWidget::minimumSizeHint() const { return {qMin(sizeHint().width(), 32), sizeHint().height()}; }

int TextWidget::heightForWidth(int width) const {
    measure();
    if (width >= m_natural || m_text.maxLines == 1)
        return m_lineHeight * (m_text.maxLines > 0 ? qMin(m_paragraphs, m_text.maxLines) : m_paragraphs);
    layOut(width);
    return m_height;
}

void TextWidget::changeEvent(QEvent* event) {
    if (event->type() == QEvent::FontChange) {
        m_width = m_natural = -1;
        updateGeometry();
    }
    if (event->type() == QEvent::EnabledChange) update();
    QWidget::changeEvent(event);
}

void TextWidget::paintEvent(QPaintEvent*) {
    layOut(width());
    noteCut(*this, m_isCut ? m_text.text : QString());
    QPainter painter(this);
    painter.setPen(isEnabled() ? contrasted(m_text.color) : faded(m_text.color, 0.4));
    QList<QTextLayout::FormatRange> marked;
    if (m_from != m_to) {
        QTextLayout::FormatRange range{qMin(m_from, m_to), qAbs(m_to - m_from), {}};
        range.format.setBackground(color::selection);
        marked << range;
    }
    m_layout.draw(&painter, QPointF(0, qMax(0, (height() - m_height) / 2)), marked);
}

int TextWidget::positionAt(QPointF point) const {
    for (int i = 0; i < m_layout.lineCount(); ++i) {
        const QTextLine line = m_layout.lineAt(i);
        if (point.y() < line.rect().bottom() || i == m_layout.lineCount() - 1) return line.xToCursor(point.x());
    }
    return 0;
}

QString TextWidget::selectedText() const {
    QString text = m_layout.text().mid(qMin(m_from, m_to), qAbs(m_to - m_from));
    text.remove(kJoiner).remove(leftToRight);
    return text.replace(QChar::LineSeparator, u'\n').replace(kFirmHyphen, u'-').replace(QChar::Nbsp, u' ');
}

void TextWidget::select(int from, int to) {
    m_from = from;
    m_to = to;
    update();
}

void TextWidget::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !m_text.selectable) return event->ignore();
    const int at = positionAt(event->position());
    select(at, at);
}
void TextWidget::mouseMoveEvent(QMouseEvent* event) { select(m_from, positionAt(event->position())); }
void TextWidget::mouseDoubleClickEvent(QMouseEvent*) { select(0, int(m_layout.text().size())); }

void TextWidget::keyPressEvent(QKeyEvent* event) {
    if (event->matches(QKeySequence::Copy) && m_from != m_to) return QApplication::clipboard()->setText(selectedText());
    if (event->matches(QKeySequence::SelectAll)) return select(0, int(m_layout.text().size()));
    QWidget::keyPressEvent(event);
}
void TextWidget::focusOutEvent(QFocusEvent* event) {
    if (event->reason() != Qt::ActiveWindowFocusReason) select(0, 0);
}

// ---- icon -----------------------------------------------------------------------------

void Icon::update(IconWidget& w) const {
    if (std::exchange(w.size, size) != size) w.updateGeometry();
    w.icon = icon;
    w.color = color;
    w.setAttribute(Qt::WA_TransparentForMouseEvents);
    w.QWidget::update();
}
void IconWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    drawIcon(painter, rect(), icon, isEnabled() ? color : faded(color, 0.4));
}

// ---- image ----------------------------------------------------------------------------

void Image::update(ImageWidget& w) const { w.show(*this); }

void ImageWidget::show(const Image& image) {
    if (image.file != m_image.file || image.bytes != m_image.bytes || m_picture.isNull()) {
        QBuffer buffer(const_cast<QByteArray*>(&image.bytes));
        QImageReader reader;
        if (image.file.isEmpty())
            reader.setDevice(&buffer);
        else
            reader.setFileName(image.file);
        reader.setAutoTransform(true);
        reader.setDecideFormatFromContent(true);
        m_picture = image.isHandwriting ? handwritingOn(reader.read()) : reader.read();
        if (m_picture.depth() == 1) m_picture.convertTo(QImage::Format_ARGB32);  // else Qt scales it to black and white dots
        updateGeometry();
    }
    m_image = image;
    m_scaled = {};
    update();
}

QSize ImageWidget::sizeHint() const { return m_picture.size().expandedTo({1, 1}); }

int ImageWidget::heightForWidth(int width) const {
    return width >= m_picture.width() ? m_picture.height() : width * m_picture.height() / qMax(1, m_picture.width());
}

void ImageWidget::paintEvent(QPaintEvent*) {
    if (m_picture.isNull()) return;
    QPainter painter(this);
    const double dpr = devicePixelRatioF();
    const auto mode = m_image.fit == Fit::Cover ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio;
    const QSize size = m_picture.size().scaled(this->size() * dpr, mode).expandedTo({1, 1});
    if (m_scaled.size() != size) {
        m_scaled = QPixmap::fromImage(m_picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
        m_scaled.setDevicePixelRatio(dpr);
    }
    QRectF area({}, QSizeF(size) / dpr);
    area.moveCenter(QRectF(rect()).center());
    if (m_image.radius > 0) {
        QPainterPath outline;
        outline.addRoundedRect(area.intersected(rect()), m_image.radius, m_image.radius);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setClipPath(outline);
    }
    painter.drawPixmap(area.topLeft(), m_scaled);
}

}  // namespace ui
