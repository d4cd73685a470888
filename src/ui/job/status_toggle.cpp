#include "ui/job/status_toggle.h"

#include <QFontMetrics>

namespace ui {

void StatusToggle::update(WrapWidget& w) const {
    struct Result {
        CheckStatus status;
        const char* text;
        QColor tint;
    };
    static const Result results[] = {{CheckStatus::pass, TL_TEXT("Pass"), color::good},
                                     {CheckStatus::warn, TL_TEXT("Warn"), color::warn},
                                     {CheckStatus::fail, TL_TEXT("Fail"), color::error},
                                     {CheckStatus::notTested, TL_TEXT("N/T"), color::dim}};
    const QFontMetrics widest(fontOf(type::small.bold()));  // so that choosing moves nothing
    const auto button = [&](const Result& result) {
        const bool isChosen = result.status == status;
        const QString text = ::tr(result.text);
        const auto choose = [&w, run = onChanged, status = result.status] { run(&w, status); };
        const View face = Text{text, isChosen ? type::small.bold() : type::small, isChosen ? result.tint : color::dim, 1};
        return Choice{View(face).align(Qt::AlignCenter), text, isChosen, onChanged ? Action(choose) : Action(),
                          isChosen ? faded(result.tint, 0.2) : color::none, isChosen ? result.tint : color::line, 10}
            .width(widest.horizontalAdvance(text) + 26)
            .height(widest.height() + 2 * (isWide(&w) ? 6 : 14))
            .tooltip(label(result.status));
    };
    Wrap{each(results, button), 6, 6}.update(w);
}

}  // namespace ui
