#include "ui/job/status_toggle.h"

#include <QFontMetrics>

namespace ui {
namespace {

struct ResultWidget : Control {
    ResultWidget() { inGroup = true; }
    QColor tint;
    bool chosen = false;
    QFont face() const { return fontOf(chosen ? type::small.bold() : type::small); }
    QSize sizeHint() const override {
        const QFontMetrics widest(fontOf(type::small.bold()));  // so that choosing moves nothing
        return {widest.horizontalAdvance(text()) + 26, widest.height() + 2 * (isWide(this) ? 6 : 14)};
    }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawSurface(painter, rect(), 10, chosen ? faded(tint, 0.2) : faded(color::hover, hover), chosen ? tint : color::line);
        if (showsFocus()) drawFocusRing(painter, rect(), 10);
        painter.setFont(face());
        painter.setPen(chosen ? tint : color::dim);
        painter.drawText(rect(), Qt::AlignCenter, text());
    }
};
struct ResultButton {
    QString text, tooltip;
    QColor tint;
    bool chosen;
    Action onClick;
    using Widget = ResultWidget;
    void update(ResultWidget& w) const {
        w.setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
        w.tint = tint;
        w.chosen = chosen;
        w.setText(text);
        w.setAccessibleName(text);
        w.setToolTip(tooltip);
        w.setProperty("on", chosen);
        w.setAction(onClick);
        w.QWidget::update();
    }
};

}  // namespace

void StatusToggle::update(WrapWidget& w) const {
    struct Choice {
        CheckStatus status;
        const char* text;
        QColor tint;
    };
    static const Choice choices[] = {{CheckStatus::pass, TL_TEXT("Pass"), color::good},
                                     {CheckStatus::warn, TL_TEXT("Warn"), color::warn},
                                     {CheckStatus::fail, TL_TEXT("Fail"), color::error},
                                     {CheckStatus::notTested, TL_TEXT("N/T"), color::dim}};
    Views buttons;
    for (const Choice& choice : choices) {
        const auto choose = [&w, run = onChanged, status = choice.status] { run(&w, status); };
        buttons.push_back(ResultButton{::tr(choice.text), label(choice.status), choice.tint, choice.status == status,
                                       onChanged ? Action(choose) : Action()});
    }
    Wrap{std::move(buttons), 6, 6}.update(w);
}

}  // namespace ui
