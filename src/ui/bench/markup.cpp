#include "ui/bench/markup.h"

#include <QPainterPath>
#include <QTextLayout>

#include "ui/bench/bench_camera.h"
#include "ui/kit/kit.h"

namespace ui {

namespace {

constexpr QColor ground = argb(0xCC000000);

/// White with a dark edge: it is seen on any board.
void paintArrow(QPainter& painter, QPointF from, QPointF to, double k) {
    const QLineF line(from, to);
    if (line.length() < 1) return;
    const double head = std::min(8 * k, 0.6 * line.length());
    const QPointF along = (to - from) / line.length(), across(-along.y(), along.x());
    QPainterPath path(from);
    path.lineTo(to);
    path.moveTo(to - head * along + head / 2 * across);
    path.lineTo(to);
    path.lineTo(to - head * along - head / 2 * across);
    painter.strokePath(path, QPen(ground, 3.2 * k, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.strokePath(path, QPen(Qt::white, 1.6 * k, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}

/// At most two lines, within the picture.
void paintLabel(QPainter& painter, QPointF at, const QString& text, double k, QSizeF picture) {
    QFont font = fontOf(type::label);
    font.setPixelSize(std::max(1, qRound(7 * k)));  // by the picture alone, whatever size texts on screen have
    const QFontMetricsF metrics(font);
    const double width = std::max(0.6 * picture.width(), 20 * k);
    QTextLayout layout(text, font);
    QTextOption breaks;
    breaks.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(breaks);
    layout.beginLayout();
    QTextLine first = layout.createLine();
    first.setLineWidth(width);
    layout.endLayout();
    const int end = first.textLength();
    QStringList lines{text.left(end).trimmed()};
    if (end < text.size()) lines << metrics.elidedText(text.mid(end), Qt::ElideRight, width);

    double used = 0;
    for (const QString& line : lines) used = std::max(used, metrics.horizontalAdvance(line));
    QRectF label(at, QSizeF(used + 4 * k, metrics.height() * double(lines.size()) + 2 * k));
    label.moveLeft(std::max(0.0, std::min(label.left(), picture.width() - label.width())));
    label.moveTop(std::max(0.0, std::min(label.top(), picture.height() - label.height())));
    drawSurface(painter, label, 1.5 * k, ground);
    painter.setPen(Qt::white);
    painter.setFont(font);
    painter.drawText(label.adjusted(2 * k, k, 0, 0), Qt::AlignLeft, lines.join('\n'));
}

}  // namespace

void paintMarks(QPainter& painter, QSizeF size, const QList<Markup>& marks) {
    const double k = std::max(1.0, std::min(size.width(), size.height()) / 200);
    const auto place = [&](QPointF part) { return QPointF(part.x() * size.width(), part.y() * size.height()); };
    painter.setRenderHint(QPainter::Antialiasing);
    for (const Markup& mark : marks)
        mark.text.isEmpty() ? paintArrow(painter, place(mark.from), place(mark.to), k)
                            : paintLabel(painter, place(mark.from), mark.text, k, size);
}

QByteArray drawnOn(const QImage& picture, const QList<Markup>& marks) {
    constexpr int longest = 2560;
    const double scale = std::min(1.0, double(longest) / std::max(picture.width(), picture.height()));
    const QSize size(std::max(1, qRound(picture.width() * scale)), std::max(1, qRound(picture.height() * scale)));
    QImage drawn = picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
    QPainter painter(&drawn);
    paintMarks(painter, size, marks);
    painter.end();
    return encoded(drawn, "PNG");
}

// ---- drawing --------------------------------------------------------------------------------------------

namespace {

/// A drag makes an arrow, a click asks for a text.
class MarkupPage : public ScreenWith<QList<Markup>> {
public:
    explicit MarkupPage(QImage picture) : m_picture(std::move(picture)) {
        shortcut(QKeySequence::Undo, [this] { undo(); });
    }

protected:
    View build() override {
        const auto paint = [this](QPainter& painter, QSizeF size) {
            m_area = QRectF({}, QSizeF(m_picture.size()).scaled(size, Qt::KeepAspectRatio));
            m_area.moveCenter(QRectF({}, size).center());
            painter.setRenderHint(QPainter::SmoothPixmapTransform);
            painter.drawImage(m_area, m_picture);
            painter.translate(m_area.topLeft());
            paintMarks(painter, m_area.size(), m_draft ? m_marks + QList<Markup>{*m_draft} : m_marks);
        };
        const auto press = [this](QPointF at) { m_draft = Markup{.from = part(at), .to = part(at)}; };
        const auto move = [this](QPointF at) {
            if (!m_draft) return;
            m_draft->to = part(at);
            rebuild();
        };
        const Action undone = m_marks.isEmpty() ? Action() : Action([this] { undo(); });
        const Action done = m_marks.isEmpty() ? Action() : Action([this] { finish(m_marks); });
        return PageFrame{.title = tr("Draw on it"),
                         .body = Canvas{.size = {600, 400},
                                        .paint = paint,
                                        .onPress = press,
                                        .onMove = move,
                                        .onRelease = [this](QPointF at) { release(at); }}
                                     .name(tr("Picture")),
                         .actions = {TextButton{tr("Undo"), undone, "undo"}, Button{tr("Save"), done, "check"}},
                         .leaveIcon = "close",
                         .picture = true,
                         .subtitle = tr("Drag for an arrow, click for a text.")};
    }
    Task<bool> mayLeave() override {
        if (m_marks.isEmpty()) co_return true;
        co_return co_await confirm(this, {.title = tr("Discard the drawing?"),
                                          .message = tr("Nothing has been saved yet."),
                                          .confirmLabel = tr("Discard"),
                                          .destructive = true});
    }

private:
    QPointF part(QPointF at) const {
        return {std::clamp((at.x() - m_area.x()) / m_area.width(), 0.0, 1.0),
                std::clamp((at.y() - m_area.y()) / m_area.height(), 0.0, 1.0)};
    }
    void undo() {
        if (!m_marks.isEmpty()) m_marks.removeLast();
        rebuild();
    }
    Flow release(QPointF at) {
        if (!m_draft) co_return;
        Markup mark = *std::exchange(m_draft, std::nullopt);
        mark.to = part(at);
        if (QLineF(mark.from, mark.to).length() <= 0.02) {
            const auto text =
                co_await promptText(this, {.title = tr("Text on the picture"), .label = tr("Text"), .confirmLabel = tr("Add")});
            rebuild();
            if (!text || text->trimmed().isEmpty()) co_return;
            mark.text = text->trimmed();
        }
        m_marks << mark;
        rebuild();
    }

    const QImage m_picture;
    QRectF m_area;
    QList<Markup> m_marks;
    std::optional<Markup> m_draft;
};

}  // namespace

Task<std::optional<QList<Markup>>> showMarkup(Caller from, QImage picture) {
    co_return co_await pushPage<MarkupPage>(from, picture);
}

}  // namespace ui
