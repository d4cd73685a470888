#pragma once
#include "ui/kit/kit.h"

namespace ui {

class FittedTextWidget;

/// One line, such as a sum, that is set smaller before any of it is cut.
struct FittedText {
    QString text;
    Type type = type::body;
    QColor color = color::text;
    Qt::Alignment textAlign = Qt::AlignLeft;
    UI_ELEMENT(FittedTextWidget)
    bool operator==(const FittedText&) const = default;
};

class FittedTextWidget : public QWidget {
public:
    FittedTextWidget() { setAttribute(Qt::WA_TransparentForMouseEvents); }
    void show(const FittedText& text);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {24, sizeHint().height()}; }

protected:
    void paintEvent(QPaintEvent*) override;
    void changeEvent(QEvent* event) override;

private:
    FittedText m_text;
};

}  // namespace ui
