#pragma once
#include <QTextLayout>

#include "ui/kit/theme.h"
#include "ui/kit/view.h"

namespace ui {

class TextWidget;

/// A text in one type and colour; wraps where its width ends.
struct Text {
    QString text;
    Type type = type::body;
    QColor color = color::text;
    int maxLines = 0;  // 0: as many as it takes; more text ends in "…"
    Qt::Alignment textAlign = Qt::AlignLeft;
    bool selectable = false;
    UI_ELEMENT(TextWidget)
    bool operator==(const Text&) const = default;
};

/// One line that ends in "…" when its width is short.
inline Text oneLine(QString text, Type type = type::body, QColor color = color::text) {
    return {std::move(text), type, color, 1};
}
/// What stands beside or below the main text.
inline Text dim(QString text, int maxLines = 0) { return {std::move(text), type::small, color::dim, maxLines}; }
/// A text to be selected and copied.
inline Text selectable(QString text, Type type = type::body, QColor color = color::text) {
    return {std::move(text), type, color, 0, Qt::AlignLeft, true};
}

class TextWidget : public QWidget {
public:
    TextWidget();
    void show(const Text& text);
    const QString& text() const { return m_text.text; }
    QString selectedText() const;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void changeEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void measure() const;
    int lineHeight() const;
    void layOut(int width) const;
    int positionAt(QPointF point) const;
    void select(int from, int to);

    Text m_text;
    mutable QTextLayout m_layout;
    mutable int m_width = -1;  // the width that m_layout was made for
    mutable int m_height = 0;
    mutable int m_natural = -1;  // its width without a break; -1: not measured
    mutable int m_paragraphs = 1, m_lineHeight = 0;
    mutable bool m_isCut = false;
    int m_from = 0, m_to = 0;  // selection
};

struct IconWidget : QWidget {
    IconWidget() { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }
    QString icon;
    int size = 20;
    QColor color;
    QSize sizeHint() const override { return {size, size}; }
    void paintEvent(QPaintEvent*) override;
};
/// A picture of the Material icon set by its name: Icon{"check_circle"}.
struct Icon {
    QString icon;
    int size = 20;
    QColor color = color::text;
    UI_ELEMENT(IconWidget)
    bool operator==(const Icon&) const = default;
};

enum class Fit { Contain, Cover };

class ImageWidget;
/// A picture from a file or from bytes. Without a given size it is as large as
/// the picture, at most as wide as its container.
struct Image {
    QString file;
    QByteArray bytes;
    Fit fit = Fit::Contain;
    int radius = 0;
    bool isHandwriting = false;  // it is shown without the empty margin around it
    UI_ELEMENT(ImageWidget)
    bool operator==(const Image&) const = default;
};

class ImageWidget : public QWidget {
public:
    void show(const Image& image);
    bool isNull() const { return m_picture.isNull(); }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {1, 1}; }
    bool hasHeightForWidth() const override { return !m_picture.isNull(); }
    int heightForWidth(int width) const override;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Image m_image;
    QImage m_picture;
    QPixmap m_scaled;  // for the size last painted
};

}  // namespace ui
