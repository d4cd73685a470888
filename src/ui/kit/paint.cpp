#include "ui/kit/paint.h"

#include <QCache>
#include <QFontDatabase>
#include <QFontMetricsF>
#include <QRandomGenerator>
#include <array>
#include <cmath>
#include <unordered_map>

#include "ui/kit/contrast.h"
#include "ui/kit/theme.h"

namespace ui {
namespace {

QString iconFamily() {
    static const QString family = [] {
        const int id = QFontDatabase::addApplicationFont(QStringLiteral(":/fonts/MaterialIcons-Regular.ttf"));
        return id < 0 ? QString() : QFontDatabase::applicationFontFamilies(id).value(0);
    }();
    return family;
}

/// The font turns a name into its picture, so a name it doesn't know stays long.
QPixmap renderIcon(const QString& name, double size, const QColor& color, double dpr) {
    QPixmap pixmap(QSize(int(std::ceil(size * dpr)), int(std::ceil(size * dpr))));
    pixmap.setDevicePixelRatio(dpr);
    pixmap.fill(Qt::transparent);
    QFont face(iconFamily());
    face.setPixelSize(qMax(1, qRound(size)));
    if (QFontMetricsF(face).horizontalAdvance(name) > size * 1.5) {
        qWarning("No icon is called \"%s\"", qPrintable(name));
        return pixmap;
    }
    QPainter painter(&pixmap);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter.setFont(face);
    painter.setPen(color);
    painter.drawText(QRectF(0, 0, size, size), Qt::AlignCenter | Qt::TextDontClip, name);
    return pixmap;
}

using Light = std::array<float, 3>;  // red, green and blue from 0 to 255

/// A soft light that fades out with the distance from its place.
struct Glow {
    QPointF at;     // -1 is the left or upper edge, 1 the right or lower one
    double radius;  // in shorter sides
    QColor color;

    void shine(Light& on, QPointF point, QSizeF size) const {
        const QPointF middle((at.x() + 1) / 2 * size.width(), (at.y() + 1) / 2 * size.height());
        const double distance = std::hypot(point.x() - middle.x(), point.y() - middle.y());
        const auto part = float(qMax(0.0, 1 - distance / (radius * qMin(size.width(), size.height()))) * color.alphaF());
        const Light own{float(color.red()), float(color.green()), float(color.blue())};
        for (size_t i = 0; i < 3; ++i) on[i] += (own[i] - on[i]) * part;
    }
};

constexpr int lightStep = 16;  // the light itself is worked out at every 16th pixel only

std::vector<Light> lightsOf(QSize size, int y) {
    static const Glow glows[] = {{{0.9, -1.1}, 1.2, argb(0x33494FDF)}, {{-1.0, 0.7}, 1.0, argb(0x1200A87E)}};
    std::vector<Light> lights(size_t(size.width() / lightStep + 2), Light{10, 10, 10});
    for (size_t i = 0; i < lights.size(); ++i)
        for (const Glow& glow : glows) glow.shine(lights[i], QPointF(double(i) * lightStep, y), size);
    return lights;
}

/// So dark a gradient shows its steps, so each pixel is rounded by chance: the eye sees it smooth.
void paintLine(QRgb* line, int width, const std::vector<Light>& above, const std::vector<Light>& below, float down,
               const float* luck) {
    for (int cell = 0; cell * lightStep < width; ++cell) {
        Light now, slope;
        for (size_t i = 0; i < 3; ++i) {
            const auto at = [&](size_t c) { return above[c][i] + (below[c][i] - above[c][i]) * down; };
            now[i] = at(size_t(cell));
            slope[i] = (at(size_t(cell) + 1) - now[i]) / lightStep;
        }
        for (int x = cell * lightStep; x < qMin(width, (cell + 1) * lightStep); ++x) {
            const float round = luck[x % 256];
            line[x] = qRgb(int(now[0] + round), int(now[1] + round), int(now[2] + round));
            for (size_t i = 0; i < 3; ++i) now[i] += slope[i];
        }
    }
}

QPixmap renderGlassWorld(QSize size, double dpr) {
    static const std::vector<float> chance = [] {
        std::vector<float> values(4096 + 256);
        QRandomGenerator random(1);
        for (float& value : values) value = float(random.generateDouble());
        return values;
    }();
    QImage image(size * dpr, QImage::Format_RGB32);
    std::vector<Light> above, below = lightsOf(image.size(), 0);
    for (int y = 0; y < image.height(); ++y) {
        if (y % lightStep == 0) above = std::exchange(below, lightsOf(image.size(), y + lightStep));
        paintLine(reinterpret_cast<QRgb*>(image.scanLine(y)), image.width(), above, below, float(y % lightStep) / lightStep,
                  &chance[size_t(y) * 2654435761u % 4096]);
    }
    QPixmap pixmap = QPixmap::fromImage(std::move(image));
    pixmap.setDevicePixelRatio(dpr);
    return pixmap;
}

/// What can't be pressed stays faint.
QColor inkOn(const QPainter& painter, const QColor& color) {
    const auto* widget = dynamic_cast<const QWidget*>(painter.device());
    return widget && !widget->isEnabled() ? color : contrasted(color);
}

}  // namespace

void drawIcon(QPainter& painter, const QRectF& area, const QString& name, const QColor& color) {
    if (name.isEmpty()) return;
    static QCache<QString, QPixmap> cache(2000);
    const double size = qMin(area.width(), area.height());
    const double dpr = painter.device()->devicePixelRatioF();
    const QColor ink = inkOn(painter, color);
    const QString key = name + QLatin1Char('|') + QString::number(size) + QLatin1Char('|') + QString::number(ink.rgba(), 16) +
                        QLatin1Char('|') + QString::number(dpr);
    const QPixmap* kept = cache.object(key);
    const QPixmap pixmap = kept ? *kept : renderIcon(name, size, ink, dpr);
    if (!kept) cache.insert(key, new QPixmap(pixmap));
    const QPointF corner = area.center() - QPointF(size / 2, size / 2);
    painter.drawPixmap(QPointF(qRound(corner.x()), qRound(corner.y())), pixmap);
}

void drawSurface(QPainter& painter, const QRectF& area, double radius, const QBrush& fill, const QColor& border) {
    painter.setRenderHint(QPainter::Antialiasing);
    const bool lined = border.isValid() && border.alpha() > 0;
    painter.setPen(lined ? QPen(contrasted(border), 1) : QPen(Qt::NoPen));
    painter.setBrush(fill);
    const QRectF box = lined ? area.adjusted(0.5, 0.5, -0.5, -0.5) : area;
    const double round = qMin(radius, qMin(box.width(), box.height()) / 2);
    painter.drawRoundedRect(box, round, round);
}

void drawFocusRing(QPainter& painter, const QRectF& area, double radius) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color::focus, 2));
    painter.setBrush(Qt::NoBrush);
    const QRectF box = area.adjusted(1, 1, -1, -1);
    const double round = qMin(radius, qMin(box.width(), box.height()) / 2);
    painter.drawRoundedRect(box, round, round);
}

void drawGlassWorld(QPainter& painter, const QWidget& widget) {
    static QList<QPixmap> worlds;  // a bench's own window is painted by turns with the main one
    const QSize size = widget.window()->size();
    const double dpr = painter.device()->devicePixelRatioF();
    const auto fits = [&](const QPixmap& world) { return world.size() == size * dpr && world.devicePixelRatio() == dpr; };
    auto world = std::ranges::find_if(worlds, fits);
    if (world == worlds.end()) {
        if (worlds.size() == 3) worlds.removeFirst();
        world = worlds.insert(worlds.size(), renderGlassWorld(size, dpr));
    }
    painter.drawPixmap(-widget.mapTo(widget.window(), QPoint()), *world);
}

// ---- texts that are cut ----------------------------------------------------------------

namespace {
constexpr char cut[] = "cut";
}

void drawLine(QPainter& painter, QWidget& widget, const QRectF& room, const QString& text, const Type& type, const QColor& color,
              Qt::Alignment align, double smallest) {
    QFont face = fontOf(type);
    const double fit = room.width() / qMax(1, QFontMetrics(face).horizontalAdvance(text));
    if (fit < 1) face.setPixelSize(qMax(1, int(face.pixelSize() * qMax(fit, smallest))));
    painter.setFont(face);
    painter.setPen(inkOn(painter, color));
    const QString shown = painter.fontMetrics().elidedText(text, Qt::ElideRight, int(room.width()) + 1);
    noteCut(widget, shown == text ? QString() : text);
    painter.drawText(room, int(align) | Qt::TextDontClip, shown);
}

void noteCut(QWidget& widget, const QString& whole) {
    if (cutText(widget) != whole) widget.setProperty(cut, whole);
}

QString cutText(const QWidget& widget) { return widget.property(cut).toString(); }

// ---- shadow ---------------------------------------------------------------------------

namespace {

constexpr double shadowSigma = 28;

/// How much of a soft edge lies left of x: the blur of a straight edge.
double softEdge(double x) { return 0.5 * (1 + std::erf(x / (shadowSigma * std::sqrt(2.0)))); }

/// Darkness of the shadow of a rectangle from 0 to `length` at a place along one axis.
double softSpan(double at, double length) { return softEdge(at) - softEdge(at - length); }

/// The blur of a rectangle is the product of two soft spans. It is so smooth
/// that a picture of an eighth of the size, scaled up, shows no difference.
constexpr int shadowStep = 8;
QPixmap renderShadow(QSize panel) {
    const QSize whole = panel + QSize(2 * shadowReach, 2 * shadowReach);
    QImage image(whole / shadowStep + QSize(1, 1), QImage::Format_ARGB32_Premultiplied);
    std::vector<double> across(static_cast<size_t>(image.width()));
    for (int x = 0; x < image.width(); ++x)
        across[size_t(x)] = softSpan((x + 0.5) * shadowStep - shadowReach - 32, panel.width() - 64);
    for (int y = 0; y < image.height(); ++y) {
        const double down = softSpan((y + 0.5) * shadowStep - shadowReach - 32 - 28, panel.height() - 64);
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) line[x] = qRgba(0, 0, 0, int(0xF2 * down * across[size_t(x)]));
    }
    return QPixmap::fromImage(image);
}

}  // namespace

void drawPanelShadow(QPainter& painter, const QRect& panel) {
    if (qMin(panel.width(), panel.height()) <= 64) return;
    static QCache<quint64, QPixmap> cache(400);
    const quint64 key = quint64(panel.width()) << 32 | quint64(panel.height());
    const QPixmap* kept = cache.object(key);
    const QPixmap shadow = kept ? *kept : renderShadow(panel.size());
    // The cache deletes at once what costs more than all that it may hold.
    if (!kept) cache.insert(key, new QPixmap(shadow), qMax(1, shadow.width() * shadow.height() / 2000));
    const QRect around = panel.adjusted(-shadowReach, -shadowReach, shadowReach, shadowReach);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawPixmap(QRectF(around.topLeft(), QSizeF(shadow.size() * shadowStep)), shadow, shadow.rect());
}

QRegion roundedRegion(const QRect& area, int radius) {
    static QHash<int, QList<int>> insets;  // by radius: how far each line of a corner is cut
    QList<int>& cut = insets[radius];
    for (int line = int(cut.size()); line < radius; ++line) {
        const double down = radius - line - 0.5;
        cut << int(std::ceil(radius - std::sqrt(radius * radius - down * down)));
    }
    QRegion region(area.adjusted(0, radius, 0, -radius));
    for (int line = 0; line < radius; ++line) {
        const int x = area.left() + cut[line], width = area.width() - 2 * cut[line];
        region += QRect(x, area.top() + line, width, 1);
        region += QRect(x, area.bottom() - line, width, 1);
    }
    return region;
}

void drawCached(QPainter& painter, QSize size, quint64 key, const std::function<void(QPainter&)>& paint) {
    struct Key {
        QSize size;
        quint64 what;
        double dpr;
        bool operator==(const Key&) const = default;
    };
    static const auto hash = [](const Key& k) { return qHashMulti(0, k.size.width(), k.size.height(), k.what, k.dpr); };
    static std::unordered_map<Key, QPixmap, decltype(hash)> cache(64, hash);
    static qint64 held = 0;
    constexpr qint64 most = 16'000'000;  // pixels

    const double dpr = painter.device()->devicePixelRatioF();
    const qint64 pixels = qint64(size.width() * size.height() * dpr * dpr);
    if (pixels > most / 4) return paint(painter);
    QPixmap& pixmap = cache[{size, key << 8 | quint64(contrasted(color::line).alpha()), dpr}];
    if (pixmap.isNull()) {
        if ((held += pixels) > most) {
            cache.clear();
            held = 0;
            return paint(painter);
        }
        pixmap = QPixmap(size * dpr);
        pixmap.setDevicePixelRatio(dpr);
        pixmap.fill(Qt::transparent);
        QPainter inner(&pixmap);
        paint(inner);
    }
    painter.drawPixmap(0, 0, pixmap);
}

// ---- motion -----------------------------------------------------------------------------

void Glide::to(double target) {
    if (m_target == target) return;
    m_target = target;
    if (!animated() || !m_widget.isVisible()) return jump(target);
    if (!m_animation) {
        m_animation = new QVariantAnimation(&m_widget);
        m_animation->setEasingCurve(QEasingCurve::OutCubic);
        QObject::connect(m_animation, &QVariantAnimation::valueChanged, &m_widget, [this](const QVariant& value) {
            m_value = value.toDouble();
            m_widget.update();
        });
    }
    m_animation->stop();
    m_animation->setDuration(m_ms);
    m_animation->setStartValue(m_value);
    m_animation->setEndValue(target);
    m_animation->start();
}

void Glide::jump(double target) {
    if (m_animation) m_animation->stop();
    m_target = m_value = target;
    m_widget.update();
}

}  // namespace ui
